import { html, nothing, render } from 'lit-html';
import type { RegisterView } from '../frame/subsystem';
import { element, field, refill } from '../ground/page';
import { openStore, perStore, stay } from '../ground/state';
import { registerPeriod } from '../register/period';
import { recordOrigin } from '../register/record-origin';
import { operatorName } from '../register/register-record';
import { recordedAt } from '../shell/dates';
import { text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { followReceipts, type ListedReceipt, type ReceiptLine, type VehicleCheck } from './receipt-record';
import { CONFIG_MERCI } from './receipt-settings-record';
import { offerNames } from './supplier-selects';

/** The deliveries of the days that the register shows, newest first. */
export const LOCAL_MERCI_DATA = perStore<ListedReceipt[]>(() => []);

const FILTER = 'filter-merci-supplier';

/**
 * Value of `stay` when the filter was last used. If `stay` has changed, the user has entered or left a store, and the
 * filter shows all suppliers again.
 */
let filterOf = stay;

/** Listens to the open store's deliveries in the period that the user has chosen. */
export function loadRegistroMerci() {
  const store = openStore();
  if (!store) return;
  if (filterOf !== stay) refill(FILTER, [['ALL', text('js_tutti_fornitori')]], 'ALL');
  filterOf = stay;
  show(html`<p class="empty">📡 ${text('js_sincro_merci')}</p>`);
  followReceipts(
    store,
    registerPeriod(),
    (receipts) => {
      LOCAL_MERCI_DATA.value = receipts;
      updateMerciFilterOptions();
      applyMerciFilters();
    },
    () => show(html`<p class="notice bad">${text('js_err_sincro_riprova')}</p>`),
  );
}

const show = (content: unknown) => {
  render(content, element('merci-records')!);
};

/** Offers the open store's suppliers in the filter. */
export const updateMerciFilterOptions = () =>
  offerNames(FILTER, ['ALL', text('js_tutti_fornitori')], CONFIG_MERCI.value.suppliers.filter(Boolean));

/** Shows the deliveries of the chosen supplier, or of all. */
export function applyMerciFilters() {
  const loaded = LOCAL_MERCI_DATA.value;
  const supplier = field(FILTER).value;
  const passing = loaded.filter(({ fornitore }) => supplier === 'ALL' || fornitore === supplier);
  const none = text(loaded.length ? 'js_nessun_ris_fornitore' : 'js_nessun_arrivo_periodo');
  show(listed(passing, receiptRow, none, 'records'));
}

const receiptRow = (receipt: ListedReceipt) => html`
  <li class="info">
    <p class="record-name"><strong>📦 ${receipt.fornitore || text('js_ignoto')}</strong></p>
    <p class="record-outcome"><span class="chip">DDT: ${receipt.ddt || 'N/A'}</span></p>
    ${recordOrigin(
      `📅 ${recordedAt(receipt.timestamp, receipt.data_stringa)}`,
      operatorName(receipt.email) || text('js_operatore'),
    )}
    ${vehicleLine(receipt.info_mezzo)}
    ${
      receipt.prodotti.length
        ? html`<ul class="record-more received">${receipt.prodotti.map(productLine)}</ul>`
        : nothing
    }
  </li>
`;

function vehicleLine({ temp_gelo, temp_fresco }: VehicleCheck) {
  const cells = [
    [text('js_cella_gelo'), temp_gelo],
    [text('js_cella_fresco'), temp_fresco],
  ].filter(([, temperature]) => temperature !== null && temperature !== undefined);
  if (!cells.length) return nothing;
  return html`
    <p class="record-more">
      🚚 ${text('js_temp_camion')} ${cells.map(([cell, temperature]) => html`${cell} <b>${temperature}°C</b> `)}
    </p>
  `;
}

const productLine = ({ typeName, temp, compliant, lotto }: ReceiptLine) => html`
  <li>
    ${typeName}: ${temp === null ? text('js_no_temp') : html`<b class=${compliant ? 'ok' : 'bad'}>${temp}°C</b>`}
    ${lotto ? `(${text('js_lotto')}: ${lotto})` : nothing}
  </li>
`;

/** The tab of the store's register that shows its deliveries. */
export const receiptsView: RegisterView = {
  id: 'merci',
  tab: { id: 'btn-reg-merci', icon: '📦', name: 'reg_tab_ricevimenti' },
  content: html`<div id="merci-records"></div>`,
  filters: html`
    <select id="filter-merci-supplier" data-i18n-label="reg_tab_fornitori" @change=${applyMerciFilters}>
      <option value="ALL" data-i18n="js_tutti_fornitori"></option>
    </select>
  `,
  ofPeriod: true,
  load: loadRegistroMerci,
};
