import type { Row } from '../ground/bulk';
import { doneAt } from '../register/register-record';
import { recordedAt } from '../shell/dates';
import type { RawRecord } from './register-dump-record';

/** The columns of the export: name, and how to get a record's value. */
const COLUMNS: [name: string, value: (record: RawRecord, id: string) => unknown][] = [
  ['Doc_ID', (_, id) => id],
  ['Timestamp_Unix', ({ timestamp }) => timestamp],
  ['Data_Ora', (record) => recordedAt(doneAt(record), '', 'it') || first(record, 'data_stringa', 'data_str')],
  ['Locale', (record) => first(record, 'locale', 'locale_id')],
  ['Operatore', (record) => first(record, 'operatore', 'esecutore', 'email')],
  ['Tipo_Registro', (record) => first(record, 'type', 'tipo_registro')],
  ['Macchinario_Fase', (record) => first(record, 'macchinario', 'fase')],
  ['Esito', ({ esito }) => esito],
  ['Valore', measuredValues],
  ['Azione_Correttiva', (record) => first(record, 'azione', 'azione_correttiva')],
  ['Forzatura_Manuale', ({ is_edited }) => (is_edited ? 'SI' : 'NO')],
  ['Note_Extra', ({ note }) => note],
  [
    'Dati_Grezzi_JSON',
    ({ dati, dettaglio_capi, prodotti, controlli_visivi }) => {
      const details = dati ?? dettaglio_capi ?? prodotti ?? controlli_visivi;
      return details == null ? '' : JSON.stringify(details);
    },
  ],
];

export const HEADER = `${COLUMNS.map(([name]) => name).join(';')}\n`;

export const lineOf = ({ id, data }: Row<RawRecord>) =>
  `${COLUMNS.map(([, value]) => cell(value(data, id))).join(';')}\n`;

/** Returns the value of the first field that has one: types of records have different names for the same thing. */
const first = (record: RawRecord, ...fields: string[]) =>
  fields.map((field) => record[field]).find((value) => value != null && value !== '');

/** Returns the measured value; for a pool, also chlorine and pH. */
function measuredValues({ valore, cloro, ph }: RawRecord) {
  return cloro == null ? valore : `${plain(valore)} | Cl: ${plain(cloro)} | pH: ${plain(ph)}`;
}

function cell(value: unknown): string {
  const text = typeof value === 'string' ? escapeFormula(value) : plain(value);
  return /[",;\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

const NUMBER = /^[-+]?\d+([.,]\d+)?$/;

/** Spreadsheets run texts that start like this as formulas, unless an apostrophe is before them. */
const FORMULA = /^\s*[=+\-@＝＋－＠]./s;

const escapeFormula = (text: string) => (FORMULA.test(text) && !NUMBER.test(text) ? `'${text}` : text);

function plain(value: unknown): string {
  if (value == null) return '';
  if (typeof value === 'object') return JSON.stringify(value);
  const text = String(value);
  return typeof value === 'number' && text.includes('e')
    ? value.toLocaleString('en', { useGrouping: false, maximumFractionDigits: 20 })
    : text;
}
