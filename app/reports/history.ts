import type { QueryDocumentSnapshot, QuerySnapshot } from 'firebase/firestore';
import { html, render } from 'lit-html';
import { latestOnly } from '../ground/latest';
import { element, field } from '../ground/page';
import { isInsideOperationalUnit, openStore } from '../ground/state';
import { findPrintLogs, type PrintLog, readPrintLogs } from '../register/print-log-record';
import { legalDateText } from '../shell/dates';
import { label, text } from '../shell/dictionary';

/** The list of printed reports. Searching for the number on a printout shows who printed it, and when. */
export const reportHistory = html`
  <section class="card stack">
    <h2>📜 ${label('report_storico_testo')}</h2>
    <form class="toolbar report-search" @submit=${searchReportById}>
      <input id="search-report-id" type="search" autocomplete="off" autocapitalize="characters"
        data-i18n-placeholder="report_ph_cerca" data-i18n-label="report_ph_cerca" />
      <button class="btn">🔍 ${label('report_cerca_testo')}</button>
      <button type="button" class="btn btn-quiet" @click=${loadGlobalPrintHistory}>🔄 ${label('report_reset_testo')}</button>
    </form>
    <div id="sa-history-list"></div>
  </section>
`;

type PrintLogs = QuerySnapshot<PrintLog> | QueryDocumentSnapshot<PrintLog>[];

const MAX_SHOWN = 50;
/** How many reports are read inside a store, to find enough of its own: those of other stores are not shown. */
const MAX_READ = 150;

/** Shows the latest reports. */
export function loadGlobalPrintHistory() {
  field('search-report-id').value = '';
  const isInside = isInsideOperationalUnit();
  return list(text('js_caricamento_storico'), text('js_archivio_vuoto_msg'), async () =>
    ofStore(await readPrintLogs(isInside ? MAX_READ : MAX_SHOWN)).slice(0, MAX_SHOWN),
  );
}

/** Finds the report with the typed number. */
export function searchReportById() {
  const number = field('search-report-id').value.trim().toUpperCase();
  if (!number) return loadGlobalPrintHistory();
  return list(`🔍 ${text('js_ricerca_id')}`, text('js_nessun_report_trovato'), async () =>
    ofStore(await findPrintLogs(number)),
  );
}

/** A slow answer to an earlier search must not replace the result of a later one. */
const nextList = latestOnly();

async function list(says: string, none: string, read: () => Promise<QueryDocumentSnapshot<PrintLog>[]>) {
  const isLatest = nextList();
  const area = element('sa-history-list')!;
  render(html`<p class="empty">${says}</p>`, area);
  try {
    const found = await read();
    if (isLatest()) renderHistoryList(found, area, none);
  } catch (error) {
    console.warn('Report archive:', error);
    if (isLatest()) render(html`<p class="notice bad">${text('js_errore_caricamento_dati')}</p>`, area);
  }
}

/** Inside a store, returns only that store's reports. */
function ofStore({ docs }: QuerySnapshot<PrintLog>) {
  const store = openStore()?.trim().toLowerCase();
  if (!isInsideOperationalUnit()) return docs;
  return docs.filter((trace) => trace.data().locale_riferimento.trim().toLowerCase() === store);
}

export function renderHistoryList(
  traces: PrintLogs,
  area: HTMLElement,
  none: string = text('js_archivio_vuoto_msg'),
) {
  const logs = ('docs' in traces ? traces.docs : traces).map((trace) => trace.data());
  render(
    logs.length ? html`<ul class="list">${logs.map(row)}</ul>` : html`<p class="empty">${none}</p>`,
    area,
  );
}

const row = (log: PrintLog) => html`
  <li class="printed">
    <span class="chip ${log.contesto === 'SUPERADMIN' ? 'warn' : 'info'}">${log.report_id}</span>
    <span class="push"><b>${log.tipo_report}</b> • <b>${log.locale_riferimento}</b></span>
    <small class="muted">${log.timestamp ? legalDateText(log.timestamp) : log.data_stringa}</small>
    <small class="muted printed-by">👤 ${log.operatore}</small>
  </li>
`;
