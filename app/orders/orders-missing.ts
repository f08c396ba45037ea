import { html, nothing } from 'lit-html';
import { spoken } from '../shell/dictionary';
import { ordersTrouble } from './order-record';

const MESSAGES = {
  refused: () =>
    spoken(
      html`<strong>🔴 Le comande non si caricano.</strong> Qui possono mancare tavoli e ordini aperti. Nuovo tentativo ogni pochi secondi: se resta rosso, scrivi gli ordini su carta e avvisa il responsabile.`,
      html`<strong>🔴 The orders cannot be loaded.</strong> Open tables and orders may be missing here. This device tries again every few seconds: if this stays red, write the orders on paper and tell the manager.`,
    ),
  unheard: () =>
    spoken(
      html`<strong>🔴 Comande non ancora ricevute.</strong> Senza rete questo dispositivo non sa quali ordini sono aperti. Controlla il Wi-Fi: appena torna la rete arrivano da sole.`,
      html`<strong>🔴 No orders received yet.</strong> Without a network this device does not know which orders are open. Check the Wi-Fi: they come by themselves once it is back.`,
    ),
};

/** Warning above the orders while some may be missing: an empty screen would look like a quiet evening. */
export const missingOrders = () =>
  ordersTrouble.value
    ? html`<p class="notice bad" role="alert">${MESSAGES[ordersTrouble.value]()}</p>`
    : nothing;
