/*
 * Builds two report sections from records of the types `checklist` and `audit`. The flag `isRoom`
 * sends a record either to the table of hotel rooms or to the other one, so none is printed in
 * both. Each section turns the checks of a record into list items and its result into an
 * `Outcome`, which `outcomeColumn` splits into words and alarm style. Both outcomes go through
 * `judged`, but differ in which failed rows count and in the words they print. In the second
 * section, a phase with `is_lost` leaves this path: its outcome, operations and signature come
 * from the justification fields instead.
 */
import { html, nothing } from 'lit-html';
import { asRecords } from '../../ground/stored';
import type { CheckRow, Lot } from '../../headoffice/register/group-record';
import { saysAnyOf } from '../../headoffice/register/row-facts';
import { isFryer } from '../../readings/equipment-record';
import { isRowCompliant, nameOf } from '../../register/register-rows';
import { printLine } from '../../shell/pdf';
import { getPrintText } from '../../shell/print-texts';
import type { ReportedRecord } from '../report-data';
import { type Column, type Section, storeColumn, timeColumn } from '../section';

/** Phases that were done or missed in hotel rooms, and lost property. */
export const housekeeping = (): Section<ReportedRecord> => ({
  choice: 'rooms',
  title: '🛏️ HOUSEKEEPING E MINIBAR - ROOMS',
  rows: ({ records }) => records.filter((record) => isChecked(record) && record.isRoom),
  columns: [
    timeColumn(getPrintText('js_data_ora'), 12),
    storeColumn(getPrintText('js_locale_tab'), 12),
    { heading: 'Tipologia Pulizia', width: 15, cell: cleaningOf },
    { heading: 'Operazioni e Controllo Minibar', cell: roomOperations },
    outcomeColumn(roomOutcome),
    { heading: 'Esecutore', width: 10, cell: ({ operatore }) => operatore },
  ],
});

/** Phases that were done or missed in stores other than hotel rooms, and lost property. */
export const workflow = (): Section<ReportedRecord> => ({
  choice: 'checklist',
  title: 'WORKFLOW RISTORAZIONE E MISTE',
  rows: ({ records }) => records.filter((record) => isChecked(record) && !record.isRoom),
  columns: [
    timeColumn(getPrintText('js_data_ora'), 12),
    storeColumn(getPrintText('js_locale_tab'), 12),
    { heading: getPrintText('js_fase_tab'), width: 10, look: 'strong', cell: (record) => phaseOf(record) },
    { heading: getPrintText('js_op_eseguite'), cell: phaseOperations },
    outcomeColumn(phaseOutcome),
    { heading: getPrintText('js_firma_tab'), width: 10, cell: signatureOf },
  ],
});

const isChecked = ({ type }: ReportedRecord) => type === 'checklist' || type === 'audit';

interface Outcome {
  words: string;
  isAlarm: boolean;
}

/**
 * Calls `outcomeOf` twice per row, once for the words and once for the style of the cell. The
 * function must therefore give the same answer for the same record, or the text and its
 * highlighting would disagree.
 */
function outcomeColumn(outcomeOf: (record: ReportedRecord) => Outcome): Column<ReportedRecord> {
  return {
    heading: getPrintText('js_esito'),
    width: 10,
    look: 'strong',
    cell: (record) => outcomeOf(record).words,
    isAlarm: (record) => outcomeOf(record).isAlarm,
  };
}

const LATE: Outcome = { words: '⚠️ RITARDO', isAlarm: true };
const ANOMALOUS: Outcome = { words: 'ANOMALIE', isAlarm: true };

/**
 * Compares the whole text, in any case: "Ritardo" matches, but a longer text that merely contains
 * the word does not.
 */
const isLate = ({ esito }: ReportedRecord) => esito.toUpperCase() === 'RITARDO';

/** Returns a record's outcome. Only failed checks for which `counts` returns `true` can make it `ANOMALOUS`. */
function judged(record: ReportedRecord, counts: (row: CheckRow) => boolean, good: string, bad: string) {
  // A failed row that counts outweighs the words of the record, so even one marked as completed
  // becomes `ANOMALOUS`. Records that mention a delay skip this test, as they could otherwise
  // never reach `LATE` when one of their checks failed.
  if (!saysAnyOf(record, 'RITARDO') && record.dati?.some((row) => counts(row) && !isRowCompliant(row)))
    return ANOMALOUS;
  // The negative has to be ruled out separately, because "NON CONFORME" itself contains
  // "CONFORME".
  const isGood =
    !saysAnyOf(record, 'NON CONFORME') && saysAnyOf(record, 'COMPLETED', 'COMPLETATO', 'CONFORME');
  if (isGood) return { words: good, isAlarm: false };
  // Whatever is neither good nor late gets the bad words and the alarm, so an unfamiliar outcome
  // is not printed as if the work had been done.
  return isLate(record) ? LATE : { words: bad, isAlarm: true };
}

/**
 * In rooms each failed row counts, minibar products included, whereas `phaseOutcome` passes
 * `isTicked` to leave products and machines out.
 */
export const roomOutcome = (record: ReportedRecord): Outcome =>
  judged(record, () => true, printLine('js_completato_status', ' '), printLine('js_non_conforme', ' '));

/**
 * Whether a row is the answer to a question, and not a product or a machine. Outside hotel rooms, reports look for
 * problems only in such rows.
 */
const isTicked = ({ tipo }: CheckRow) => tipo !== 'prodotto' && tipo !== 'macchinari';

/**
 * For a lost phase the checks are not looked at: only `giustificata` decides whether the cell
 * raises the alarm.
 */
export function phaseOutcome(record: ReportedRecord): Outcome {
  if (record.is_lost)
    return record.giustificata
      ? { words: 'GIUSTIFICATA', isAlarm: false }
      : { words: 'PERSA', isAlarm: true };
  return judged(record, isTicked, 'COMPLETATO', 'NON CONFORME');
}

/**
 * The keys must equal `fase` exactly, including upper case. The third entry is the CSS class of
 * the second line of the cell.
 */
const CLEANINGS: Record<string, [name: string, when: string, tone: string]> = {
  HK_PARTENZA: ['🧽 CAMBIO BIANCHERIA', '(Partenza)', 'bad'],
  HK_FERMATA: ['🧹 RASSETTO', '(In Fermata)', 'warn'],
  APERTURA: ['✨ PULIZIA COMPLETA', '(Pre-Arrivo / Libera)', 'info'],
};

function cleaningOf({ fase }: ReportedRecord) {
  // An unlisted or missing phase yields an empty array, so `name` is undefined and the cell falls
  // back to the stored phase or "N/A". The class is only read once `name` is known to exist, which
  // is why `tone!` holds.
  const [name, when, tone] = CLEANINGS[fase ?? ''] ?? [];
  return name ? html`${name}<br /><b class=${tone!}>${when}</b>` : fase || 'N/A';
}

/**
 * Prints a phase in upper case, but reduces every name that contains "APERTURA" to one of two
 * texts. For example, "Apertura sala" becomes "APERTURA", or "FASE UNICA" if `is_daily_mode` is
 * set, while "Chiusura" becomes "CHIUSURA".
 */
export function phaseOf({ fase, is_daily_mode }: ReportedRecord) {
  const phase = fase?.toUpperCase() || 'N/D';
  if (!phase.includes('APERTURA')) return phase;
  return is_daily_mode ? 'FASE UNICA' : 'APERTURA';
}

const checkName = (row: CheckRow) => nameOf(row) || printLine('js_controllo', '/');

const tick = (row: CheckRow) =>
  html`<li>${isRowCompliant(row) ? '✅' : '❌'} <b>${checkName(row)}</b>${row.valore ? remark(html`${printLine('js_nota_lbl', '/')} ${row.valore}`) : nothing}</li>`;

const remark = (words: unknown) => html`<i class="line bad">(${words})</i>`;

const generalNote = (label: string, note: string | undefined) =>
  note ? html`<p class="report-note"><i><b>${label}</b> ${note}</i></p>` : nothing;

/**
 * Rows take precedence over texts. Without rows, `dettagli` is printed, or else `azione`, as a
 * single item; if both are missing too, the list stays empty.
 */
const roomOperations = ({ dati, dettagli, azione, note }: ReportedRecord) => html`
  <ul class="report-checks">
    ${dati?.length ? dati.map((row) => (row.tipo === 'prodotto' ? minibarProduct(row) : tick(row))) : dettagli || azione ? html`<li>${dettagli || azione}</li>` : nothing}
  </ul>
  ${generalNote(printLine('js_note_gen'), note)}
`;

const minibarProduct = (row: CheckRow) => html`
  <li>
    📦 <b>${checkName(row)}</b>
    ${row.valore ? remark(row.valore) : nothing}
    ${lotsOf(row).map(({ lotto, scadenza }) => html`<span class="line quiet">[L: ${lotto || '--'} - S: ${scadenza || '--'}]</span>`)}
  </li>
`;

/**
 * Prefers the list in `lotti`. If that has no entries, the single lot on the row itself is wrapped
 * in an array, so that the caller can loop in either case. With neither a lot nor an expiry date
 * the result is empty and no line is printed.
 */
function lotsOf({ lotti, lotto, scadenza }: CheckRow) {
  const lots = asRecords<Lot>(lotti);
  if (lots.length) return lots;
  return lotto || scadenza ? [{ lotto, scadenza }] : [];
}

/**
 * A lost phase returns early with its justification, or with a warning that there is none; its
 * checks and `azione` are not printed.
 */
function phaseOperations(record: ReportedRecord) {
  const { dati, azione, note, is_lost, giustificata, giustificazione_note } = record;
  if (is_lost)
    return giustificata
      ? html`<b>Giustificazione Dirigenziale:</b> <i>${note || giustificazione_note}</i>`
      : html`<b class="bad">Manca giustificazione del responsabile aziendale.</b>`;
  // Records of lost property have no checks, but a text.
  const done = dati?.length ? html`<ul class="report-checks">${dati.map(phaseCheck)}</ul>` : azione;
  return html`${done}${generalNote('Note:', note)}`;
}

/**
 * Chooses the layout by the kind of row. The test for `lotti` must stay ahead of the one for plain
 * products, which would otherwise catch minibar products and print just one lot. An empty array in
 * `lotti` also counts as present; `lotsOf` then uses the lot on the row.
 */
function phaseCheck(row: CheckRow) {
  const { tipo, lotto, scadenza, valore, lotti } = row;
  const name = checkName(row);
  // A minibar product. It is printed here only if its room was deleted: others are in the section for hotel rooms.
  if (tipo === 'prodotto' && lotti) return minibarProduct(row);
  if (tipo === 'prodotto')
    return html`<li>📦 <b>${name}</b> <span class="quiet">(Lot: ${lotto || '--'} | Scad: ${scadenza || '--'})</span></li>`;
  // Machines show their value without a tick or cross, in keeping with `isTicked`, which keeps
  // them from affecting the outcome.
  if (tipo === 'macchinari') return html`<li>${isFryer(name) ? '🍟' : '❄️'} <b>${name}</b>: ${valore}</li>`;
  return tick(row);
}

/**
 * Nobody carried out a lost phase, so the cell names the person who justified it, "Admin" if that
 * name is missing, or "N/D" while there is no justification.
 */
function signatureOf({ is_lost, giustificata, giustificata_da, operatore }: ReportedRecord) {
  if (!is_lost) return operatore;
  return giustificata ? giustificata_da || 'Admin' : 'N/D';
}
