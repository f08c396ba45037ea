import { html, nothing, render } from 'lit-html';
import { fileAddress } from '../ground/files';
import { element, field } from '../ground/page';
import { openStore } from '../ground/state';
import { lastMonthFilter } from '../register/period';
import { recordOrigin } from '../register/record-origin';
import { paddedDateText } from '../shell/dates';
import { text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { openPicker } from '../shell/typing';
import { followSwabs, type ListedSwab, takenDuring } from './swab-record';

const FILTER = ['tamp-filter-start', 'tamp-filter-end'] as const;
const chosenDays = lastMonthFilter(...FILTER);

/** Shows the results of the swab tests of the last month, or of the dates chosen earlier. */
export function initTamponiUI() {
  if (!openStore()) return;
  for (const id of ['tamp-data', ...FILTER]) field(id).onclick = forceDatePicker;
  if (FILTER.some((id) => !field(id).value)) for (const id of FILTER) field(id).value = '';
  chosenDays(true);
  loadTamponiHistory();
}

/** Opens the calendar of a field at the first tap. */
export const forceDatePicker = ({ currentTarget }: Event) => openPicker(currentTarget as HTMLInputElement);

const show = (content: unknown) => render(content, element('tamp-list')!);

/** Listens to the open store's laboratory results, and shows those of the chosen days. */
export function loadTamponiHistory() {
  const store = openStore();
  if (!store) return show(html`<p class="empty">${text('js_tamp_sel_locale')}</p>`);
  show(html`<p class="empty">${text('lab_caricamento_storico')}</p>`);
  followSwabs(
    store,
    (found) =>
      show(listed(takenDuring(found, ...chosenDays()), row, text('js_tamp_nessun_referto'), 'records')),
    (error) => show(html`<p class="notice bad">${text('js_tamp_err_caricamento')}${error.message}</p>`),
  );
}

function row({
  data_prelievo,
  tipo_analisi,
  punto_prelievo,
  esito,
  azione_correttiva,
  operatore,
  file_url,
}: ListedSwab) {
  const isCompliant = esito === 'CONFORME';
  const tone = isCompliant ? 'ok' : 'bad';
  const report = fileAddress(file_url);
  return html`
    <li class=${tone}>
      <p class="record-name"><strong>${punto_prelievo}</strong></p>
      <p class="record-value"><span class="chip ${tone}">${isCompliant ? '✅' : '🚨'} ${esito}</span></p>
      <div class="record-more">
        ${recordOrigin([`📅 ${paddedDateText(data_prelievo, 'it')}`, tipo_analisi].filter(Boolean).join(' - '), operatore)}
      </div>
      ${
        azione_correttiva && !isCompliant
          ? html`<p class="record-more"><b>${text('js_tamp_azione_correttiva')}</b> ${azione_correttiva}</p>`
          : nothing
      }
      ${
        report
          ? html`<a class="record-action" href=${report} target="_blank" rel="noopener">📄 ${text('js_tamp_vedi_referto')}</a>`
          : html`<p class="record-action muted small">${text('js_tamp_nessun_allegato')}</p>`
      }
    </li>
  `;
}
