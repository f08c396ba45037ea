import { html } from 'lit-html';
import { typedNumber } from '../ground/numbers';
import { emptyFields, field } from '../ground/page';
import { perStore } from '../ground/state';
import { LAST_DAY, OLDEST_DAY } from '../register/period';
import { calendarDay } from '../shell/dates';
import { showCustomAlert } from '../shell/dialogs';
import { filledText, label, text } from '../shell/dictionary';
import { isMistypedCount } from '../shell/mistyped';
import { saveForm } from '../shell/saving';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';
import { focusNextOnEnter } from '../shell/typing';
import { noonOf } from './cylinder-texts';
import { loadCylinders, type NewLoad } from './delivery-record';
import { gasStore } from './gas-store';
import { openGasAnagraficaModal } from './stock-corrections';

/** The form for a delivery of full cylinders. */
export const loadForm = html`
  <form id="gas-load-form" class="card stack" novalidate @keydown=${focusNextOnEnter} @submit=${saveGasCarico}>
    <h2>📥 ${label('gas_titolo_carico_testo')}</h2>
    <label class="field">
      ${label('gas_lbl_tipo')}
      <select id="gas-mag-tipo"></select>
    </label>
    <button type="button" class="btn btn-quiet" @click=${openGasAnagraficaModal}>⚙️ ${label('gas_btn_configura_testo')}</button>
    <div class="pair">
      <label class="field">
        ${label('gas_lbl_quantita')}
        <input id="gas-mag-qty" type="text" autocomplete="off" inputmode="numeric" value="1" />
      </label>
      <label class="field">
        ${label('gas_lbl_lotto')}
        <input id="gas-mag-lotto" type="text" autocomplete="off" data-i18n-placeholder="gas_ph_lotto" />
      </label>
    </div>
    <div class="pair">
      <label class="field">
        ${label('gas_lbl_scadenza')}
        <input id="gas-mag-scadenza" type="date" min=${OLDEST_DAY} max=${LAST_DAY} />
      </label>
      <label class="field" title="Utile per tracciare i vuoti a cauzione" data-english-title="Useful to trace the empties on deposit">
        ${label('gas_lbl_matricola')}
        <input id="gas-mag-matricola" type="text" autocomplete="off" data-i18n-placeholder="gas_ph_matricola" />
      </label>
    </div>
    <button id="btn-save-gas-carico" type="submit" class="btn">💾 ${label('gas_btn_registra_carico_testo')}</button>
  </form>
`;

/** Asks for the delivery day: from then on, the supplier charges rent. */
export const deliveryDay: Sheet = {
  id: 'gas-delivery',
  heading: html`📅 ${label('js_gas_data_ric')}`,
  content: html`
    <form id="gas-delivery-form" class="stack" novalidate @submit=${confirmLoad}>
      <p>${label('js_gas_data_ric_desc')}</p>
      <input id="gas-delivery-day" type="date" data-past min=${OLDEST_DAY} max=${LAST_DAY} data-i18n-label="js_gas_data_ric" />
    </form>
    <footer class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${() => closeSheet('gas-delivery')}>${label('sys_modal_annulla')}</button>
      <button type="submit" form="gas-delivery-form" class="btn">${label('js_gas_conferma_carico')}</button>
    </footer>
  `,
};

/** The highest number of cylinders in one delivery. A larger number is probably a lot number in the wrong field. */
const MAX_QUANTITY = 500;

/** A copy of the typed delivery while a dialog asks for its day, since the form may change meanwhile. */
const entered = perStore<Omit<NewLoad, 'data_consegna_reale'> | null>(() => null);

/** Checks the form, and asks for the delivery day. */
export function saveGasCarico() {
  if (isMistypedCount('gas-mag-qty')) return;
  const load = {
    tipo_gas: field('gas-mag-tipo').value,
    quantita: Math.trunc(typedNumber(field('gas-mag-qty').value) ?? 0) || 1,
    lotto: field('gas-mag-lotto').value.trim(),
    scadenza: field('gas-mag-scadenza').value || null,
    matricola: field('gas-mag-matricola').value.trim() || null,
  };
  if (!load.tipo_gas) return showCustomAlert(text('js_gas_err_sel_tipo'), text('js_attenzione'));
  if (!load.lotto) return showCustomAlert(text('js_gas_err_lotto'), text('js_dati_mancanti'));
  if (load.quantita < 0 || load.quantita > MAX_QUANTITY)
    return showCustomAlert(text('js_gas_err_num_valido'), text('js_errore'));
  if (!field('gas-mag-scadenza').reportValidity()) return;
  entered.value = load;
  field('gas-delivery-day').value = calendarDay();
  openSheet('gas-delivery');
}

async function confirmLoad() {
  const store = gasStore.value;
  const { value: day } = field('gas-delivery-day');
  if (!field('gas-delivery-day').reportValidity()) return;
  closeSheet('gas-delivery');
  if (!store || !day || !entered.value) return;
  const load = { ...entered.value, data_consegna_reale: noonOf(day) };
  const saved = await saveForm('btn-save-gas-carico', {
    says: '⏳...',
    write: () => loadCylinders(store.name, load),
    empty: (form) => emptyFields(form, ['gas-mag-tipo']),
  });
  if (!saved) return;
  await showCustomAlert(
    html`✅ ${filledText('js_gas_caricate_ok', { qty: load.quantita, tipo: load.tipo_gas })}`,
    text('js_gas_carico_comp'),
  );
}
