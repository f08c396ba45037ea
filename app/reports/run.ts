import { html, type TemplateResult } from 'lit-html';
import { type CompanyData, companyData } from '../company/company-record';
import { generateSAAlboFornitoriPDF } from '../goods/rating-print';
import { serverNow } from '../ground/clock';
import { field } from '../ground/page';
import { readSoon } from '../ground/reading';
import { isInsideOperationalUnit } from '../ground/state';
import { saveGlobalPrintLog } from '../register/print-log-record';
import { whileButtonWorks } from '../shell/busy-button';
import { daysBetween, endOfDay, startOfDay } from '../shell/dates';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { beginPrint, type Printer, reportId } from '../shell/print';
import type { Choice } from './choices';
import { chosenReport } from './chosen';
import { loadGlobalPrintHistory } from './history';
import { reportPaper } from './paper';
import { showProgress } from './progress';
import { type Progress, type ReportData, type ReportRequest, readReportData } from './report-data';
import { drawSection } from './section';
import { allSections } from './sections/all';

/** The result of printing a report. 'stopped': it was not printed, for example because the user cancelled it. */
type Outcome = 'handed over' | 'empty' | 'stopped';

const BUTTON = 'btn-sa-print';

/** Longer periods need a confirmation: they are meant for inspections, and take some minutes. */
const USUAL_DAYS = 60;

/** The page has only one print area, so it can prepare only one report at a time. */
let isRunning = false;

/** Prints the report that the user has chosen. */
export const generateSuperadminReport = () => printReport();

/** Prints the chosen report. `prepare` runs first, to add missing records to the register. */
export async function printReport(prepare?: () => Promise<void>): Promise<Outcome> {
  if (isRunning) {
    await showCustomAlert(
      spoken(
        html`Un altro report è in preparazione. Attendi che sia pronto.`,
        html`Another report is being prepared. Wait until it is ready.`,
      ),
      text('js_attenzione'),
    );
    return 'stopped';
  }
  isRunning = true;
  try {
    return await printChosen(prepare);
  } finally {
    isRunning = false;
  }
}

async function printChosen(prepare?: () => Promise<void>): Promise<Outcome> {
  const { choice, store, first, last } = chosenReport();
  const stop = async (...said: Parameters<typeof showCustomAlert>) => {
    await showCustomAlert(...said);
    return 'stopped' as const;
  };
  if (!first || !last) return stop(text('js_sel_date'), text('js_dati_mancanti'));
  const wanted: ReportRequest = { choice, store, from: startOfDay(first), to: endOfDay(last) };
  if (wanted.from > wanted.to) return stop(text('js_err_date_incongruenti'), text('js_err_date'));
  const days = daysBetween(wanted.from, wanted.to);
  const isLong = days > USUAL_DAYS;
  if (isLong && !(await confirmLargeExport(days))) return 'stopped';

  if (choice === 'fornitori') {
    if (store === 'ALL') return stop(html`⚠️ ${text('js_sel_locale_albo')}`, text('js_attenzione'));
    await generateSAAlboFornitoriPDF(store, store, wanted.from, wanted.to, field<HTMLButtonElement>(BUTTON));
    return 'handed over';
  }
  const printer = beginPrint();
  const says = isLong
    ? spoken('⏳ Elaborazione Massiva in corso...', '⏳ Large Export in Progress...')
    : `⏳ ${text('js_recupero_dati')}`;
  let outcome: Outcome = 'stopped';
  await whileButtonWorks(BUTTON, says, async () => {
    try {
      await prepare?.();
      outcome = await print(wanted, printer);
    } catch (error) {
      console.warn(error);
      await showFailure(
        spoken('Errore generazione: ', 'Could not create the report: '),
        error,
        text('js_err_critico'),
      );
    } finally {
      showProgress(null);
      if (outcome !== 'handed over') printer.cancel();
    }
  });
  return outcome;
}

const confirmLargeExport = (days: number) =>
  showCustomConfirm(
    spoken(
      html`
        <p>⚠️ <b>ESPORTAZIONE MASSIVA (${days} giorni)</b></p>
        <p>Stai per estrarre una grande quantità di dati. Questa operazione è riservata alle ispezioni ufficiali delle autorità (ASL / NAS).</p>
        <p class="bad"><i>L'operazione richiede molta memoria e alcuni minuti di calcolo. NON chiudere l'app durante la generazione.</i></p>
        <p>Sei sicuro di voler procedere?</p>
      `,
      html`
        <p>⚠️ <b>LARGE EXPORT (${days} days)</b></p>
        <p>You are about to export a large amount of data. This is reserved for official inspections by the authorities.</p>
        <p class="bad"><i>It takes a lot of memory and some minutes. Do NOT close the app meanwhile.</i></p>
        <p>Are you sure that you want to go on?</p>
      `,
    ),
    spoken('Controllo Autorità', 'Official Inspection'),
    '🚨',
  );

async function print(wanted: ReportRequest, printer: Printer): Promise<Outcome> {
  const { choice, store } = wanted;
  const number = reportId('SA-');
  const moment = serverNow();
  // Find out now whether a store is open: the user may open or leave one while the report is being prepared.
  const context = isInsideOperationalUnit() ? 'LOCALE' : 'SUPERADMIN';
  const [company, gathered] = await Promise.all([
    readCompany(),
    readReportData(wanted, (share) => {
      showProgress(share * 0.6);
      if (share === 1)
        field(BUTTON).textContent = spoken('⏳ Analisi Configurazione...', '⏳ Analysing Configuration...');
    }),
  ]);
  field(BUTTON).textContent = `🖨️ ${text('js_gen_pdf')}`;
  const sections = await drawSections(choice, gathered, (share) => showProgress(0.6 + share * 0.4));
  if (!sections) {
    printer.cancel();
    await (choice === 'ticket'
      ? showCustomAlert(text('js_nessun_ticket_per'), text('js_nessun_risultato'))
      : showCustomAlert(text('js_nessun_dato_criteri'), text('js_report_vuoto')));
    return 'empty';
  }
  const address = gathered.stores.find(({ name }) => name === store)?.record.indirizzo;
  saveGlobalPrintLog(
    number,
    context,
    choice === 'ticket' ? 'TICKET NC' : choice.toUpperCase(),
    store === 'ALL' ? 'GLOBALE' : store,
  );
  const isShown = printer.print(reportPaper({ wanted, number, moment, company, address }, sections));
  // Show the new report in the history, too.
  loadGlobalPrintHistory();
  return isShown ? 'handed over' : 'stopped';
}

const readCompany = (): Promise<CompanyData> =>
  readSoon(companyData()).then(
    (found) => found.data() ?? {},
    (error) => {
      console.warn('Company data:', error);
      return {};
    },
  );

/** Returns the sections that have rows, or `undefined` if there is nothing to report. */
async function drawSections(choice: Choice, gathered: ReportData, progress: Progress) {
  const parts = allSections()
    .filter((section) => choice === 'all' || section.choice === choice)
    .map((section) => ({ section, rows: section.rows(gathered) }))
    .filter(({ rows }) => rows.length);
  const isInStock = choice === 'gas' && gathered.stores.some(({ stock }) => Object.keys(stock).length);
  if (!isInStock && parts.every(({ section }) => section.isOfNow)) return undefined;

  const all = parts.reduce((sum, { rows }) => sum + rows.length, 0);
  const drawn: TemplateResult[] = [];
  let done = 0;
  for (const { section, rows } of parts) {
    const further = (share: number) => progress((done + share * rows.length) / all);
    // A report that contains only fault tickets already has this title as its heading: do not print it twice.
    const shown = choice === 'ticket' ? { ...section, title: '' } : section;
    drawn.push(await drawSection(shown, rows, gathered.isOfGroup, further));
    done += rows.length;
  }
  return drawn;
}
