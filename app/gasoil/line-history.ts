import { html, nothing, render } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { element, field, refill } from '../ground/page';
import { may } from '../ground/rights';
import { holds } from '../ground/search';
import { perStore } from '../ground/state';
import { dayFilter, filters } from '../register/filters';
import { dateText, dayAndMonthText, timeText } from '../shell/dates';
import { showCustomAlert, showCustomPrompt, showFailure, showPassingAlert } from '../shell/dialogs';
import { label, spoken, text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { serial } from './cylinder-texts';
import { isBetween } from './days';
import { gasStore } from './gas-store';
import { cancelOperation, type LineOperation, type ListedOperation, replacementBefore } from './line-record';
import { saveFromDialog } from './save-from-dialog';

/** The latest operations on the store's gases, such as a replaced cylinder, newest first. */
export const GAS_HISTORY_DATA = perStore<ListedOperation[]>(() => []);

/** The operations on the store's gases, with filters. */
export const lineHistory = html`
  <section class="stack gas-operations">
    <h2>${label('gas_filtra_storico_testo')}</h2>
    ${filters({
      atHand: html`
        <input
          id="gas-filter-text"
          type="search"
          autocomplete="off"
          data-i18n-placeholder="gas_ph_cerca_postazione"
          data-i18n-label="gas_ph_cerca_postazione"
          @input=${applyGasFilters}
        />
      `,
      rest: html`
        <select id="gas-filter-tipo" data-i18n-label="gas_lbl_tipo" @change=${applyGasFilters}></select>
        ${dayFilter('gas-filter-start', label('gas_lbl_da_data'), applyGasFilters)}
        ${dayFilter('gas-filter-end', label('gas_lbl_a_data'), applyGasFilters)}
      `,
    })}
    <div id="gas-history"></div>
  </section>
`;

/** Redraws the operations, and offers their gases in the filter. */
export function showOperations() {
  const gases = [...new Set(GAS_HISTORY_DATA.value.map(({ tipo_gas }) => tipo_gas).filter(Boolean))].sort();
  refill('gas-filter-tipo', [['ALL', text('js_gas_tutti_gas')], ...gases.map((gas) => [gas, gas] as const)]);
  applyGasFilters();
}

interface OperationFilter {
  from: string;
  to: string;
  gas: string;
  words: string;
}

/**
 * Whether an operation matches the filters. The typed text may be part of the dispensing point's name, or of the
 * cylinder's lot number.
 */
const matches = (operation: LineOperation, { from, to, gas, words }: OperationFilter) =>
  isBetween(operation.timestamp, from, to) &&
  (gas === 'ALL' || operation.tipo_gas === gas) &&
  [operation.impianto, operation.lotto].some((place) => holds(place, words));

/** Shows the operations that match the filters. */
export function applyGasFilters() {
  const filter = {
    from: field('gas-filter-start').value,
    to: field('gas-filter-end').value,
    gas: field('gas-filter-tipo').value || 'ALL',
    words: field('gas-filter-text').value,
  };
  const place = element('gas-history')!;
  if (GAS_HISTORY_DATA.value.length)
    renderGasStoricoList(
      GAS_HISTORY_DATA.value.filter((operation) => matches(operation, filter)),
      place,
    );
  else render(html`<p class="empty">${text('js_gas_nessuna_op_storico')}</p>`, place);
}

export const renderGasStoricoList = (operations: ListedOperation[], place: HTMLElement) =>
  render(listed(operations, row, text('js_nessun_risultato_filtri')), place);

const signOf = ({ is_bulk, is_lettura }: LineOperation) => (is_lettura ? '📉' : is_bulk ? '📥' : '🔌');

function row(operation: ListedOperation) {
  const { id, impianto, tipo_gas, timestamp, operatore, is_lettura } = operation;
  const isCancelled = operation.stato === 'ANNULLATO';
  return html`
    <li class="gas-operation with-buttons ${classMap({ cancelled: isCancelled })}">
      <div class="line-text">
        <strong>${signOf(operation)} ${impianto}</strong>
        <p>${tipo_gas}</p>
        <p>${detail(operation)}</p>
        <p class="muted small">${dayAndMonthText(timestamp)} ${timeText(timestamp)} - 👤 ${operatore}</p>
      </div>
      ${
        may('cancelGas') && !isCancelled && !is_lettura
          ? html`<button type="button" class="btn btn-quiet" @click=${() => annullaGasSostituzione(id)}>🗑️ ${spoken('Annulla', 'Cancel Record')}</button>`
          : nothing
      }
      ${isCancelled ? cancellation(operation) : nothing}
    </li>
  `;
}

function detail({
  is_bulk,
  is_lettura,
  quantita_kg = 0,
  consumo_rilevato = 0,
  lotto,
  scadenza,
  matricola,
}: LineOperation) {
  if (is_lettura)
    return `${text('js_gas_rilevati')} ${quantita_kg} Kg (${text('js_gas_consumo')} ${consumo_rilevato} Kg)`;
  const lot = `${text('js_gas_lotto')} ${lotto || 'N/D'}`;
  if (is_bulk) return `${text('js_gas_carico_lbl')} +${quantita_kg} Kg | ${lot}`;
  const expiry = scadenza ? ` (${text('js_gas_scad')} ${dateText(scadenza)})` : '';
  return lot + expiry + (matricola ? ` | ${serial()}: ${matricola}` : '');
}

const cancellation = ({ cancellato_da, cancellato_il, nota_cancellazione }: LineOperation) => html`
  <p class="notice bad small">
    🚫 ${text('js_gas_reg_annullata')} ${spoken('da', 'by')} ${cancellato_da} ${text('js_il')}
    ${cancellato_il ? dateText(cancellato_il) : 'N/D'}<br />
    💬 ${text('js_motivo')} ${nota_cancellazione}
  </p>
`;

/** Cancels a replacement or a refill, with a reason for the inspectors. */
export async function annullaGasSostituzione(id: string) {
  const store = gasStore.value;
  if (!store || !may('cancelGas')) return;
  const reason = await showCustomPrompt(
    text('js_gas_prompt_annullo_msg'),
    text('js_gas_prompt_annullo_ph'),
    text('js_gas_prompt_annullo_titolo'),
  );
  if (!reason) return showCustomAlert(text('js_gas_err_annullo_motiv'), text('js_gas_dato_obbl'), '⚠️');
  const cancelled = await saveFromDialog({
    write: () => cancelOperation(store, id, reason, replacementBefore(GAS_HISTORY_DATA.value, id)),
    failed: (error) =>
      showFailure(
        spoken("Errore durante l'operazione di storno: ", 'Error while cancelling: '),
        error,
        text('js_errore'),
      ),
  });
  if (cancelled) await showPassingAlert(text('js_gas_annullato_ok'), text('js_gas_reg_aggiornato'), '🚫');
}
