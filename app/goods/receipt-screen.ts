import { Timestamp } from 'firebase/firestore';
import { html } from 'lit-html';
import { storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { field } from '../ground/page';
import { openStore } from '../ground/state';
import { operatorName } from '../register/register-record';
import { showCustomAlert } from '../shell/dialogs';
import { label, text } from '../shell/dictionary';
import { isMistypedTemperature } from '../shell/mistyped';
import { addPressed, addToCart, CART_ITEMS, isProductBegun, typeChosen } from './cart';
import { outcomeOf } from './compliance';
import { CELLS, resetMerciForm, toggleVehicleUI, vehicleCheck, visualChecks } from './receipt-form';
import type { GoodsReceipt } from './receipt-record';
import { executeFinalCartSave } from './receipt-saving';
import { askForHandling } from './return-dialog';
import { loadMerciToday } from './todays-receipts';
import './receipts.css';

const vehicle = html`
  <section class="stack">
    <header class="toolbar">
      <h3 class="push">🌡️ ${label('merci_temp_camion_testo')}</h3>
      <label class="switch">
        ${label('merci_abilita')}
        <input id="vehicle-check" type="checkbox" checked @change=${toggleVehicleUI} />
      </label>
    </header>
    <div class="pair">
      <label class="field">
        ${label('merci_cella_gelo')}
        <input id="vehicle-temp-frozen" type="text" inputmode="decimal" autocomplete="off" data-i18n-placeholder="merci_ph_gradi" />
      </label>
      <label class="field">
        ${label('merci_cella_fresco')}
        <input id="vehicle-temp-fresh" type="text" inputmode="decimal" autocomplete="off" data-i18n-placeholder="merci_ph_gradi" />
      </label>
    </div>
    <p class="muted small">${label('merci_nota_temp')}</p>
  </section>
`;

const products = html`
  <form class="stack" novalidate @submit=${addPressed}>
    <h3>${label('merci_aggiungi_prodotto')}</h3>
    <div class="cart-entry" data-seen-while-typing>
      <select id="cart-type" data-i18n-label="js_tipologia" @change=${typeChosen}></select>
      <input id="cart-add-temp" type="text" inputmode="decimal" autocomplete="off" data-i18n-label="js_temperatura" />
      <input id="cart-add-lot" type="text" autocomplete="off" data-i18n-placeholder="merci_ph_lotto" data-i18n-label="js_lotto" />
    </div>
    <button type="submit" class="btn btn-quiet">⬇️ ${label('merci_btn_aggiungi_testo')}</button>
  </form>
`;

/** The screen on which a delivery is recorded while the driver waits. */
export const receiptScreen = html`
  <div class="receiving">
    <form class="card stack">
      <header class="toolbar">
        <h2 class="push">📦 ${label('merci_titolo_testo')}</h2>
        <button type="button" class="btn btn-quiet" @click=${resetMerciForm}>${label('merci_pulisci')}</button>
      </header>
      <label class="field">
        ${label('merci_label_fornitore')}
        <select id="cart-supplier" data-kept></select>
      </label>
      <div class="pair">
        <label class="field">
          ${label('merci_label_ddt')}
          <input id="merci-ddt" type="text" autocomplete="off" data-i18n-placeholder="merci_ph_ddt" />
        </label>
        <label class="field">
          ${label('merci_label_rif')}
          <input id="merci-bi" type="text" autocomplete="off" data-i18n-placeholder="merci_ph_rif" />
        </label>
      </div>
      <div id="merci-checks"></div>
      ${vehicle}
    </form>
    <section class="card stack">
      ${products}
      <h3>${label('merci_riepilogo')}</h3>
      <div id="cart-list"></div>
      <button id="btn-save-merci" type="button" class="btn" @click=${saveCartTotal}>
        ✅ ${label('merci_registra_testo')}
      </button>
    </section>
    <section class="stack">
      <header class="toolbar">
        <h2 class="push">${label('merci_storico')}</h2>
        <button type="button" class="btn btn-quiet" @click=${loadMerciToday}>🔄 ${label('merci_aggiorna')}</button>
      </header>
      <div id="merci-list-today"></div>
    </section>
  </div>
`;

/** Saves the delivery. If it is not compliant, a dialog first asks what happens to the goods. */
export async function saveCartTotal() {
  const store = openStore();
  const user = auth.currentUser;
  const fornitore = field('cart-supplier').value;
  if (!store) return showCustomAlert(text('js_err_no_locale_ext'), text('js_errore'));
  if (!user) return showCustomAlert(text('js_err_no_utente'), text('js_errore'));
  if (!fornitore) return showCustomAlert(text('js_sel_fornitore'), text('js_dati_mancanti'));
  // Users forget to add the last product, which may be the one that is too warm: add it for them.
  if (isProductBegun() && !addToCart()) return;
  const prodotti = CART_ITEMS.value;
  if (!prodotti.length) return showCustomAlert(text('js_carrello_vuoto'), text('js_attenzione'));
  if (isMistypedTemperature(...CELLS)) return;

  const moment = storeNow();
  const controlli_visivi = visualChecks();
  const esito = outcomeOf(prodotti, controlli_visivi);
  const receipt: GoodsReceipt = {
    type: 'merci',
    locale: store,
    timestamp: Timestamp.fromDate(moment),
    data_stringa: moment.toLocaleString(),
    uid: user.uid,
    email: user.email ?? '',
    operatore: operatorName(),
    fornitore,
    ddt: field('merci-ddt').value.trim(),
    bi: field('merci-bi').value.trim(),
    prodotti,
    controlli_visivi,
    info_mezzo: vehicleCheck(),
    esito,
    esito_globale: esito,
  };
  if (esito === 'CONFORME') await executeFinalCartSave(receipt);
  else askForHandling(receipt);
}
