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
import { makeSureIsOver, readLastClosing, recordLastMissed } from './last-day';
import {
  type ArchivedMonths,
  daysOfMonth,
  type Month,
  monthBefore,
  monthName,
  monthsDue,
  wasAtWork,
} from './months';

/*
 * The law wants the registers of each month kept once it is over. What is said here of that duty is Italian in every
 * language of the screen.
 */

/** The months that are archived, as this page knows. */
export let GLOBAL_REPORTS_STATUS: ArchivedMonths = {};

/** When the company began, in epoch milliseconds. */
let began = 0;

/** Until when the stores can still sign for the last day of last month, in epoch milliseconds. */
let closed = 0;

/** The month that was over when this was read, by its key. */
let readAfter: string | undefined;

async function readDuty() {
  const last = monthBefore(serverNow());
  [GLOBAL_REPORTS_STATUS, began, closed] = await Promise.all([
    readArchivedMonths(),
    readBeginning(),
    readLastClosing(last),
  ]);
  readAfter = last.key;
}

const dueNow = () => monthsDue(GLOBAL_REPORTS_STATUS, began, serverNow(), closed);

/** For as long as the tab is open, nobody is reminded again. */
const POSTPONED = 'zelu_skip_report_alert';

/** Shows the head office, after signing in, which months are still to be archived, and reminds of the oldest. */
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
  if (!oldest || sessionStorage.getItem(POSTPONED) === 'true') return;
  if (await isWanted(oldest)) executeForcedMonthlyDownload(oldest.key, oldest.year, oldest.month);
  else sessionStorage.setItem(POSTPONED, 'true');
}

const isWanted = (month: Month) =>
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

/** Whoever leaves the menu open over the end of a month finds that month there, once its closings are over. */
export const keepMonthsTrue = () =>
  keepFresh(
    'superadmin-menu-card',
    async () => {
      if (!readAfter) return;
      if (readAfter !== monthBefore(serverNow()).key) await readDuty().catch(console.warn);
      if (dueNow().length !== shown) refreshSuperadminWelcomeZone();
    },
    2000,
  );

/** How many months are shown. */
let shown = 0;

/** Shows which months are still to be archived, and begins to count for the menu. */
export function refreshSuperadminWelcomeZone(due = dueNow()) {
  shown = due.length;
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

/** Notes that a month was archived before. */
export async function markReportAsDownloaded(key: string, button?: HTMLButtonElement) {
  const [year, month] = key.split('_').map(Number) as [number, number];
  const prepare = async () => makeSureIsOver({ year, month: month - 1 });
  if (await save({ button, prepare, write: () => markArchived(key) })) noteArchived(key);
}

function noteArchived(key: string) {
  GLOBAL_REPORTS_STATUS = { ...GLOBAL_REPORTS_STATUS, [key]: true };
  refreshSuperadminWelcomeZone();
}

/** The page is printed first. */
const TIME_TO_PRINT = 500;

/** Prints all that the company has recorded in a month. Only what was handed over, or was empty, is archived. */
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
  await pause(TIME_TO_PRINT);
  noteArchived(key);
}
