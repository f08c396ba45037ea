import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { serverNow } from '../../ground/clock';
import { auth } from '../../ground/cloud';
import { element, keepFresh, refill } from '../../ground/page';
import { may } from '../../ground/rights';
import { pause } from '../../ground/timeouts';
import { whileButtonWorks } from '../../shell/busy-button';
import { showCustomConfirm, showFailure, showPassingAlert } from '../../shell/dialogs';
import { save } from '../../shell/saving';
import { chooseDays, chooseKind } from '../chosen';
import { printReport } from '../run';
import { markArchived, readArchivedMonths, readBeginning } from './archived-record';
import { countForMenu } from './counters';
import { readLastClosing, recordLastMissed, requireMonthOver } from './last-day';
import {
  type ArchivedMonths,
  daysOfMonth,
  type Month,
  monthBefore,
  monthName,
  monthsDue,
  wasAtWork,
} from './months';

/* By law, the registers of each month have to be archived after its end. The texts about this are always Italian. */

/** The archived months, as this page last read or changed them. */
export let GLOBAL_REPORTS_STATUS: ArchivedMonths = {};

/** Time of the company's first store or record, in epoch ms. */
let began = 0;

/** From this time on, in epoch ms, stores can no longer sign phases of last month's last day. */
let closed = 0;

/** Key of the last full month when the data was read. Once another month is over, the data is read again. */
let lastReadMonth: string | undefined;

async function readDuty() {
  const last = monthBefore(serverNow());
  [GLOBAL_REPORTS_STATUS, began, closed] = await Promise.all([
    readArchivedMonths(),
    readBeginning(),
    readLastClosing(last),
  ]);
  lastReadMonth = last.key;
}

const dueNow = () => monthsDue(GLOBAL_REPORTS_STATUS, began, serverNow(), closed);

/** Key in `sessionStorage`: the user wants no more reminders in this tab. */
const POSTPONED_KEY = 'zelu_skip_report_alert';

/** After sign-in, shows the head office which months have to be archived, and offers to print the oldest. */
export async function checkMonthlyReportsBacklog() {
  if (!auth.currentUser || !may('archiveMonths')) return;
  try {
    await readDuty();
  } catch (error) {
    console.warn('Archived months:', error);
    return;
  }
  const due = dueNow();
  refreshSuperadminWelcomeZone(due);
  const [oldest] = due;
  if (!oldest || sessionStorage.getItem(POSTPONED_KEY) === 'true') return;
  if (await isDownloadWanted(oldest)) executeForcedMonthlyDownload(oldest.key, oldest.year, oldest.month);
  else sessionStorage.setItem(POSTPONED_KEY, 'true');
}

const isDownloadWanted = (month: Month) =>
  showCustomConfirm(
    html`
      <p>⚠️ <b>ARCHIVIAZIONE REGISTRI SCADUTA</b></p>
      <p>Non hai ancora scaricato il <b>Report Generale Totale</b> del mese di <b>${monthName(month).toUpperCase()}</b>.</p>
      <p class="archive-law"><i>La legge prevede l'archiviazione tempestiva dei registri HACCP al termine di ogni mese.</i></p>
      <p>Vuoi generare e scaricare il PDF adesso?</p>
    `,
    'Promemoria Archiviazione',
    '📋',
  );

/**
 * Adds a month to the list of months to archive, as soon as no store can sign a phase of that month any more. Runs
 * while the main menu is open.
 */
export const keepMonthsCurrent = () =>
  keepFresh(
    'superadmin-menu-card',
    async () => {
      if (!lastReadMonth) return;
      if (lastReadMonth !== monthBefore(serverNow()).key) await readDuty().catch(console.warn);
      if (dueNow().length !== shownCount) refreshSuperadminWelcomeZone();
    },
    2000,
  );

/** How many months the list of months to archive shows. */
let shownCount = 0;

/** Shows the months that have to be archived, and updates the counters of the main menu. */
export function refreshSuperadminWelcomeZone(due = dueNow()) {
  shownCount = due.length;
  const zone = element('sa-welcome-message-zone');
  if (!zone) return;
  const lastMonth = monthBefore(serverNow());
  render(
    due.length
      ? html`
          <section class="notice warn stack">
            <h2>⚠️ REGISTRI DA SCARICARE:</h2>
            <ul class="list">${repeat(due, ({ key }) => key, row)}</ul>
          </section>
        `
      : wasAtWork(lastMonth, began) && GLOBAL_REPORTS_STATUS[lastMonth.key] === true
        ? html`<p class="notice ok">✅ Report di <b>${monthName(lastMonth)}</b> archiviato regolarmente.</p>`
        : nothing,
    zone,
  );
  countForMenu();
}

const row = (month: Month) => html`
  <li>
    <span class="push">Report Generale di <b>${monthName(month)}</b></span>
    <button type="button" class="btn btn-quiet" title="Segna come già scaricato in passato"
      @click=${({ currentTarget }: Event) => markReportAsDownloaded(month.key, currentTarget as HTMLButtonElement)}>
      ✔️ Già Fatto
    </button>
    <button type="button" class="btn"
      @click=${({ currentTarget }: Event) =>
        whileButtonWorks(currentTarget as HTMLButtonElement, 'Generazione...', () =>
          executeForcedMonthlyDownload(month.key, month.year, month.month),
        )}>
      📥 Scarica Ora
    </button>
  </li>
`;

/** Marks a month as archived without printing it: the user already has it. */
export async function markReportAsDownloaded(key: string, button?: HTMLButtonElement) {
  const [year, month] = key.split('_').map(Number) as [number, number];
  const prepare = async () => requireMonthOver({ year, month: month - 1 });
  if (await save({ button, prepare, write: () => markArchived(key) })) noteArchived(key);
}

function noteArchived(key: string) {
  GLOBAL_REPORTS_STATUS = { ...GLOBAL_REPORTS_STATUS, [key]: true };
  refreshSuperadminWelcomeZone();
}

/** Delay before a printed month leaves the list, in ms: the print dialog has to open first. */
const PRINT_DELAY = 500;

/**
 * Prints all records of a month. The month is archived once the browser has received the report, or if there are no
 * records.
 */
export async function executeForcedMonthlyDownload(key: string, year: number, month: number) {
  chooseDays(daysOfMonth({ year, month }));
  chooseKind('all');
  const stores = element<HTMLSelectElement>('print-sa-locale')!;
  if (!stores.querySelector('[value=ALL]'))
    refill('print-sa-locale', [['ALL', '📍 TUTTI GLI STORE (Globale)']]);
  stores.value = 'ALL';
  const report = printReport(() => recordLastMissed({ year, month }));
  showPassingAlert(
    html`⏳ Generazione del maxi-report mensile in corso... Verrà avviata la stampa di sistema.`,
    'Elaborazione',
    '⏳',
    report,
  );
  if ((await report) === 'stopped') return;
  const failed = (error: Error) => showFailure("Impossibile convalidare l'archiviazione: ", error, 'Errore');
  if (!(await save({ write: () => markArchived(key), failed }))) return;
  await pause(PRINT_DELAY);
  noteArchived(key);
}
