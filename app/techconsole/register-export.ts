import { dayAfter } from '../ground/clock';
import { element, field } from '../ground/page';
import { whileButtonWorks } from '../shell/busy-button';
import { reasonOf } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';
import { saveFile } from '../shell/save-file';
import { HEADER, lineOf } from './csv';
import { readRegisterDay } from './register-dump-record';
import { ALL_STORES, chosenTarget } from './target';

/**
 * The format of a month, such as "2026-03". Some browsers have no input field for months, so the user may type any
 * text.
 */
const MONTH = /^\d{4}-(0[1-9]|1[0-2])$/;

/** Saves a month of the company's register as a CSV file, for one store or for all. */
export async function executeCSVExport() {
  const target = chosenTarget();
  const month = field('export-month').value;
  if (!target)
    return alert(
      spoken(
        'Seleziona un Target (Locale o ALL) dal menu in alto.',
        'Choose a target (a store or all) at the top.',
      ),
    );
  if (!MONTH.test(month)) return alert(spoken('Seleziona il mese di riferimento.', 'Choose a month.'));
  const button = element<HTMLButtonElement>('tech-export')!;
  await whileButtonWorks(button, '⏳ EXPORTING...', async (progress) => {
    try {
      const table = await tableOf(month, target, progress);
      if (!table)
        return alert(`${spoken('Nessun dato trovato per il mese di', 'Nothing was recorded in')} ${month}.`);
      await saveFile(table, `DUMP_HACCP_${target === ALL_STORES ? 'GLOBALE' : target}_${month}.csv`);
      alert(spoken('✅ Dump CSV scaricato con successo!', '✅ CSV file downloaded!'));
    } catch (error) {
      alert(
        `${spoken("Errore nell'estrazione dei dati", 'The data could not be exported')}: ${reasonOf(error as Error)}`,
      );
    }
  });
}

/**
 * Returns the records of a month as CSV, or `null` if no store has any. Reads them day by day: a large company has
 * hundreds of thousands in a month.
 */
async function tableOf(month: string, target: string, progress: (share: number) => void) {
  const days = daysOf(month);
  const lines: string[] = [];
  let isEmpty = true;
  for (const [index, day] of days.entries()) {
    const records = await readRegisterDay(day);
    if (records.length) isEmpty = false;
    const wanted = target === ALL_STORES ? records : records.filter(({ data }) => data.locale === target);
    lines.push(wanted.map(lineOf).join(''));
    progress((index + 1) / days.length);
  }
  // The byte order mark tells spreadsheets that the file is UTF-8.
  return isEmpty ? null : new Blob(['\uFEFF', HEADER, ...lines], { type: 'text/csv;charset=utf-8' });
}

/** Returns all days of a month, in the form `2026-03-01`. */
function daysOf(month: string) {
  const days = [`${month}-01`];
  for (let day = dayAfter(days[0]!); day.startsWith(month); day = dayAfter(day)) days.push(day);
  return days;
}
