import { expect, test } from 'vitest';
import { HEADER, lineOf } from './csv';

const timestamp = new Date(2026, 2, 24, 9, 15).getTime();

/** Returns what the CSV file contains for a record in this column. */
function inColumn(name: string, fields: object) {
  const cells = lineOf({ id: 'a1', data: { timestamp, ...fields } })
    .trimEnd()
    .match(/("([^"]|"")*"|[^;]*)(;|$)/g)!;
  return cells[HEADER.trimEnd().split(';').indexOf(name)]!.replace(/;$/, '');
}

test.each<[string, object, string]>([
  ['Doc_ID', {}, 'a1'],
  ['Timestamp_Unix', {}, String(timestamp)],
  ['Data_Ora', {}, '"24/3/2026, 09:15:00"'],
  ['Data_Ora', { data_stringa: '3/24/2026, 9:15:00 AM' }, '"24/3/2026, 09:15:00"'],
  ['Data_Ora', { timestamp: undefined, data_stringa: '', data_str: 'ieri' }, 'ieri'],
  ['Operatore', { esecutore: 'anna', email: 'anna@example.com' }, 'anna'],
  ['Macchinario_Fase', { macchinario: null, fase: 'APERTURA' }, 'APERTURA'],
  ['Valore', { valore: -18.5, cloro: null, ph: null }, '-18.5'],
  ['Valore', { valore: 0 }, '0'],
  ['Valore', { valore: 1e-7 }, '0.0000001'],
  ['Valore', { valore: 28, cloro: 1.2, ph: 7 }, '28 | Cl: 1.2 | pH: 7'],
  ['Forzatura_Manuale', { is_edited: true }, 'SI'],
  ['Forzatura_Manuale', {}, 'NO'],
  ['Note_Extra', { note: 'Il "vecchio" frigo;\nspento' }, '"Il ""vecchio"" frigo;\nspento"'],
  ['Dati_Grezzi_JSON', { prodotti: [], controlli_visivi: [1] }, '[]'],
  ['Dati_Grezzi_JSON', { dati: [{ a: 1 }] }, '"[{""a"":1}]"'],
])('column %s of %j is %s', (column, fields, expected) => {
  expect(inColumn(column, fields)).toBe(expected);
});

test.each([
  ['=1+1', "'=1+1"],
  ['@SUM(A1)', "'@SUM(A1)"],
  ['-2+3', "'-2+3"],
  ['\t=1+1', `"'\t=1+1"`],
  ['=HYPERLINK("http://a;b")', `"'=HYPERLINK(""http://a;b"")"`],
  ['-18,5', '"-18,5"'],
  ['+4', '+4'],
  ['-', '-'],
  ['a=b', 'a=b'],
])('a spreadsheet does not run %j as a formula', (note, expected) => {
  expect(inColumn('Note_Extra', { note })).toBe(expected);
});
