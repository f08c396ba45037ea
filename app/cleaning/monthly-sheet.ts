import { html } from 'lit-html';
import { openStore } from '../ground/state';
import { showCustomAlert } from '../shell/dialogs';
import { richText, text } from '../shell/dictionary';
import { beginPrint } from '../shell/print';
import { byFrequency, type CleaningTask, DEFAULT_DAY } from './plan-record';

const DAYS = Array.from({ length: 31 }, (_, day) => day + 1);

/**
 * For each cleaning frequency, its name and the days to tick on the printed sheet. The sheet fits any month: users
 * write the month on it by hand.
 */
const ON_SHEET = {
  giornaliera: { name: () => text('js_mcs_freq_giorno'), days: () => DAYS },
  settimanale: { name: () => text('js_mcs_freq_settim'), days: () => [1, 8, 15, 22, 29] },
  quindicinale: { name: () => text('js_mcs_freq_15gg'), days: () => [1, 15] },
  mensile: {
    name: ({ dettaglioGiorno }: CleaningTask) =>
      `${text('js_mcs_freq_mens')} (G.${dettaglioGiorno ?? DEFAULT_DAY})`,
    days: ({ dettaglioGiorno }: CleaningTask) =>
      dettaglioGiorno === 'L' ? [31] : [Number(dettaglioGiorno ?? DEFAULT_DAY)],
  },
};

export const daysOnSheet = (task: CleaningTask): number[] => byFrequency(ON_SHEET, task)?.days(task) ?? [];

/** Prints a plan as a table of one month, to be ticked by hand on the notice board. */
export async function printMcsBlankSchedule(tasks: CleaningTask[]) {
  const store = openStore();
  if (!store) return;
  if (!tasks.length) return showCustomAlert(text('js_mcs_err_no_mansioni_stampa'));
  const title = `${text('js_mcs_stampa_titolo_doc')} - ${store}`;
  beginPrint().print({
    title,
    onEachPage: title,
    pageStyle: PAGE,
    refused: text('js_mcs_err_popup'),
    content: sheet(store, tasks),
  });
}

const byZoneAndName = (one: CleaningTask, other: CleaningTask) =>
  one.zona.localeCompare(other.zona) || one.nome.localeCompare(other.nome);

const sheet = (store: string, tasks: CleaningTask[]) => html`
  <h1>🧹 ${text('js_mcs_stampa_titolo')}</h1>
  <p>
    ${text('js_mcs_stampa_uo')} <b>${store}</b> | ${text('js_mcs_stampa_mese_anno')} ${'.'.repeat(39)}
  </p>
  <table class="month">
    <thead>
      <tr>
        <th>${text('js_mcs_stampa_zona')}</th>
        <th>${text('js_mcs_stampa_mansione')}</th>
        <th>${text('js_mcs_stampa_freq')}</th>
        ${DAYS.map((day) => html`<th>${day}</th>`)}
      </tr>
    </thead>
    <tbody>
      ${tasks.toSorted(byZoneAndName).map(row)}
    </tbody>
  </table>
  <p class="month-notes">
    ${richText('js_mcs_stampa_nota_1')}<br />
    <i>${text('js_mcs_stampa_nota_2')}</i>
  </p>
`;

function row(task: CleaningTask) {
  const days = daysOnSheet(task);
  return html`
    <tr>
      <td><b>${task.zona.toUpperCase()}</b></td>
      <td>${task.nome}</td>
      <td>${byFrequency(ON_SHEET, task)?.name(task)}</td>
      ${DAYS.map((day) => html`<td>${days.includes(day) ? html`<i></i>` : ''}</td>`)}
    </tr>
  `;
}

const PAGE = `
  @page { size: A4 landscape; margin: 10mm; }
  .month { table-layout: fixed; width: 100%; border-collapse: collapse; font-size: 8px; }
  .month :is(th, td) { padding: 3px 1px; border: 1px solid #000; text-align: center; overflow-wrap: anywhere; }
  .month th { background: #e5e7eb; print-color-adjust: exact; }
  .month th { width: 2%; }
  .month th:nth-child(1) { width: 12%; }
  .month th:nth-child(2) { width: 18%; }
  .month th:nth-child(3) { width: 8%; }
  .month tr > :is(:nth-child(1), :nth-child(2)) { padding-inline: 4px; text-align: left; }
  .month td > i { display: inline-block; width: 8px; height: 8px; border: 1px solid #9ca3af; border-radius: 50%; }
  .month-notes { margin-top: 8px; color: #4b5563; font-size: 9px; }
`;
