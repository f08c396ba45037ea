/*
 * Fills the fixed parts around the menu: the table badge, the button for calling staff, the link
 * to the store's website and the footer. Each function reads the current options from `page`, so
 * it has to run again after they change.
 */
import { html, nothing } from 'lit-html';
import { field, show, write } from '../ground/page';
import { isUnknown } from '../ground/stored';
import { coverCharge, takesGuestOrders } from '../ordering/service-options';
import { euro } from '../shell/prices';
import { isModalitaTavoloQR, SALA_QR, TAVOLO_QR } from './address';
import { draw, drawWith } from './drawing';
import { page } from './state';

/**
 * The button for calling staff needs more than a table: the options must also accept guest orders.
 */
export function aggiornaBadgeTavoloUI() {
  const isAtTable = isModalitaTavoloQR();
  write('md-badge-tavolo', `🍽️ ${SALA_QR ? `${SALA_QR} • ` : ''}Tavolo ${TAVOLO_QR}`);
  show('md-badge-tavolo', isAtTable);
  show('md-btn-chiama-servizio', isAtTable && takesGuestOrders(page.MD_PREFS));
}

export function aggiornaBottoneTornaSitoUI() {
  // Without a usable address, the link falls back to `#` and is hidden.
  const address = page.MD_PREFS.torna_sito_attivo ? siteAddress(page.MD_PREFS.torna_sito_url) : undefined;
  field<HTMLAnchorElement>('md-btn-torna-sito').href = address ?? '#';
  show('md-btn-torna-sito', Boolean(address));
}

/** The address of the store's website. `javascript:` addresses are rejected. */
export function siteAddress(stored = ''): string | undefined {
  // Spaces alone count as no address.
  const address = stored.trim();
  if (!address) return undefined;
  const site = /^https?:\/\//i.test(address) ? address : `https://${address}`;
  // Tests `address`, because `site` has its `https` prefix by now and could never match.
  return /^javascript:/i.test(address) ? undefined : site;
}

/** Shows the cover charge, and where the allergen data comes from. */
export function aggiornaFooterInfo() {
  // Read without an order, so the footer depends on the options alone. A known charge of 0 shows
  // neither line.
  const charge = coverCharge(page.MD_PREFS);
  draw(
    html`
      ${isUnknown(page.MD_PREFS.costo_coperto) ? html`<p><strong>🍽️ Coperto: chiedi il prezzo al personale</strong></p>` : nothing}
      ${charge > 0 ? html`<p><strong>🍽️ Coperto: ${euro(charge)} a persona</strong></p>` : nothing}
      <p>Le informazioni circa la presenza di sostanze o prodotti che provocano allergie o intolleranze sono aggiornate in tempo reale dal nostro Catalogo HACCP (Reg. UE 1169/2011). In caso di allergie gravi, informa sempre anche il personale di sala.</p>
    `,
    field('md-footer'),
  );
}
// Runs on import and registers the footer's drawing function by name.
drawWith('footer', aggiornaFooterInfo);
