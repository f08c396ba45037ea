/*
 * Builds the sections for the buffet, deliveries and waste, each of which picks its records by
 * type. Most cells for deliveries do not read the record directly, but pass it through
 * `receiptFrom` and print from the result. `wasAccepted` decides both the word and the
 * highlighting of a delivery. Waste also has a footer, whose sum is worked out from the same rows
 * as the table.
 */
import { html, nothing } from 'lit-html';
import { type ReceiptLine, type ReturnHandling, receiptFrom } from '../../goods/receipt-record';
import { costOf, knownSum, unknownRest } from '../../goods/waste/waste-record';
import { asLine } from '../../ground/stored';
import { saysAnyOf } from '../../headoffice/register/row-facts';
import { dateAndTimeText } from '../../shell/dates';
import { printLine } from '../../shell/pdf';
import { euro } from '../../shell/prices';
import { getPrintText } from '../../shell/print-texts';
import type { ReportedRecord } from '../report-data';
import { ofKind, operatorColumn, type Section, storeColumn, timeColumn } from '../section';

/**
 * Prints `timestamp` itself, on one line, whereas the other sections here use `timeColumn`, which
 * takes the time from `doneAt`.
 */
export const buffet = (): Section<ReportedRecord> => ({
  choice: 'buffet',
  title: '🥐 REGISTRO ESPOSIZIONE BUFFET',
  rows: ofKind('buffet'),
  columns: [
    { heading: 'Data Registrazione', width: 15, cell: ({ timestamp }) => dateAndTimeText(timestamp) },
    storeColumn('Locale', 15),
    { heading: 'Prodotto Esposto', width: 20, look: 'strong', cell: ({ prodotto }) => prodotto },
    {
      heading: 'Dettagli Esposizione e Temperature',
      look: 'small',
      cell: ({ dettagli }) => dettagli || '-',
    },
    { heading: 'Azione Eseguita', width: 18, look: 'text-center strong', cell: ({ esito }) => esito },
    operatorColumn('Operatore', 12),
  ],
});

export const deliveries = (): Section<ReportedRecord> => ({
  choice: 'merci',
  title: printLine('js_ric_merci_titolo'),
  look: 'table-small',
  rows: ofKind('merci'),
  columns: [
    timeColumn(getPrintText('js_data_lbl'), 8),
    storeColumn(undefined, 12),
    { heading: getPrintText('js_fornitore_tab'), width: 12, cell: ({ fornitore }) => fornitore },
    {
      heading: getPrintText('js_doc_tab'),
      width: 11,
      cell(record) {
        const { ddt, bi } = receiptFrom(record);
        return html`DDT: ${ddt || '-'}${bi ? html`<br />RIF: ${bi}` : nothing}`;
      },
    },
    {
      heading: 'Check',
      width: 14,
      cell(record) {
        const { controlli_visivi: checks } = receiptFrom(record);
        if (!checks.length) return '-';
        // Only a stored `true` counts as passed, so a check with a missing or different value is
        // printed as "NO".
        return checks.map(
          (check) =>
            html`<span class="line">${asLine(check.name)}: <b>${check.checked === true ? 'OK' : 'NO'}</b></span>`,
        );
      },
    },
    {
      heading: getPrintText('js_prod_tab'),
      // Tells a record that has no `prodotti` at all, printed as "N/D", from one that has the
      // field, whose lines are listed even if there are none.
      cell: (record) =>
        'prodotti' in record
          ? html`<ul class="merci-list">${receiptFrom(record).prodotti.map(product)}</ul>`
          : 'N/D',
    },
    {
      heading: getPrintText('js_mezzo_tab'),
      width: 7,
      // The temperatures of the vehicle are printed only if it was checked, so that stored figures
      // are not taken for measurements.
      cell(record) {
        const { controllato, temp_gelo, temp_fresco } = receiptFrom(record).info_mezzo;
        return controllato ? html`G:${temp_gelo}°<br />F:${temp_fresco}°` : '-';
      },
    },
    {
      heading: getPrintText('js_esito'),
      width: 16,
      isAlarm: (record) => !wasAccepted(record),
      cell(record) {
        const { gestione_reso: handling } = receiptFrom(record);
        return html`${wasAccepted(record) ? 'OK' : 'NO'}${handling ? returned(handling) : nothing}`;
      },
    },
  ],
});

/**
 * An `esito` of exactly "COMPLETED" is enough. Otherwise the record must say "CONFORME" without
 * "NON", as the negative contains the positive word.
 */
export const wasAccepted = (record: ReportedRecord) =>
  record.esito === 'COMPLETED' || (saysAnyOf(record, 'CONFORME') && !saysAnyOf(record, 'NON'));

/**
 * The mark "(!)" appears unless `compliant` is exactly `true`, so a line without a verdict is
 * marked as well. A temperature of 0 is printed as "0°"; only a missing one becomes a dash.
 */
const product = ({ typeName, temp, lotto, compliant }: ReceiptLine) => html`
  <li>
    ${typeName} (${temp ?? '-'}°) ${lotto ? `L:${lotto}` : nothing}
    ${compliant === true ? nothing : html`<span class="print-danger">(!)</span>`}
  </li>
`;

const returned = ({ azione, motivazione, segnalato_fornitore, annotato_su_ddt }: ReturnHandling) => html`
  <div class="report-note small bad">
    <b>Reso:</b> ${azione}<br />
    <b>Note:</b> ${motivazione}
    ${segnalato_fornitore === true ? html`<span class="line">📧 Lettera Inviata</span>` : nothing}
    ${annotato_su_ddt === true ? html`<span class="line">📝 Annotato DDT</span>` : nothing}
  </div>
`;

export const waste = (): Section<ReportedRecord> => ({
  choice: 'scarti',
  title: '🗑️ REGISTRO SCARTI, ROTTURE E SPRECHI (FOOD WASTE)',
  rows: ofKind('scarti'),
  columns: [
    timeColumn('Data / Ora', 12),
    storeColumn('Locale', 12),
    {
      heading: 'Prodotto Scartato',
      width: 18,
      // Each row is a loss, so the whole column is highlighted.
      isAlarm: () => true,
      look: 'strong',
      // Records of waste keep the name of the product in `macchinario`, the field that holds the
      // installation in records of gas.
      cell: ({ macchinario }) => macchinario,
    },
    { heading: 'Dettaglio Causale e Note', look: 'small', cell: ({ azione }) => azione || '-' },
    operatorColumn('Operatore', 12),
  ],
  // Receives all rows of the section, not those of one table. `drawSection` splits 600 rows into
  // three tables and puts this same footer, with the sum for all 600, under each. Both parts of
  // the text use the same costs, so they must be given the same records.
  total: (records) =>
    html`IMPATTO ECONOMICO TOTALE DEL PERIERE: ${euro(lossOf(records))}${unknownRest(records.map(costOf))}`,
});

/**
 * Needs nothing but `azione`, so callers can pass partial records.
 */
export const lossOf = (records: Pick<ReportedRecord, 'azione'>[]) => knownSum(records.map(costOf));
