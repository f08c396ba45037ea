import { expect, test } from 'vitest';
import en from './en.json';
import it from './it.json';

type Table = Record<string, string | string[]>;
const italian: Table = it;
const english: Table = en;
const keys = Object.keys(italian);

/** The minimum number of texts in the dictionary, by the first word of their key. */
const FAMILIES: Record<string, number> = {
  js: 1473,
  opt: 280,
  doc: 115,
  reg: 76,
  privacy: 67,
  cr: 62,
  alg: 61,
  gas: 42,
  report: 38,
  scarti: 32,
  merci: 28,
  smaltimento: 25,
  ril: 22,
  dash: 21,
  buffet: 20,
  lab: 20,
  pest: 20,
  tck: 20,
  priv: 18,
  rilevazione: 17,
  tab: 17,
  rooms: 15,
  nc: 11,
  sa: 11,
  info: 10,
  labels: 10,
  lf: 10,
  maint: 10,
  user: 10,
  pulizie: 9,
  wf: 8,
  btn: 7,
  corr: 7,
  legionella: 6,
  chat: 5,
  footer: 4,
  laundry: 4,
  vk: 4,
  keypad: 3,
  label: 3,
  reception: 3,
  sys: 3,
  titolo: 3,
};

test('both languages have the same keys, except for a name that is not translated', () => {
  expect(Object.keys(english)).toEqual(keys.filter((key) => key !== 'info_sottonome'));
});

test('the dictionary has at least 2659 texts, and a minimum for each prefix of their keys', () => {
  const sizeOf = (family: string) => keys.filter((key) => key.startsWith(`${family}_`)).length;
  expect(Object.keys(FAMILIES).filter((family) => sizeOf(family) < FAMILIES[family]!)).toEqual([]);
  expect(keys.length).toBeGreaterThanOrEqual(2659);
});

test('no text is empty, and both languages have the same placeholders', () => {
  const faults = Object.keys(english).filter((key) => {
    const texts = [italian[key]!, english[key]!].map(String);
    const [first, second] = texts.map((text) => text.match(/\{\w+\}/g)?.sort() ?? []);
    const repeated = new Set(first).size < first!.length;
    return texts.some((text) => !text.trim()) || repeated || String(first) !== String(second);
  });
  expect(faults).toEqual([]);
});

test.each([
  ['it', italian],
  ['en', english],
])('a label has the same words with and without its icon (%s)', (_, table) => {
  const twins = keys.filter((key) => `${key}_testo` in table);
  const unlike = twins.filter((key) => !String(table[key]).endsWith(` ${table[`${key}_testo`]}`));
  expect(twins.length).toBeGreaterThan(100);
  expect(unlike).toEqual([]);
});

test('both languages have short names for all 7 days and 12 months', () => {
  for (const table of [italian, english]) {
    expect(table.js_giorni_brevi).toHaveLength(7);
    expect(table.js_mesi_brevi).toHaveLength(12);
  }
});
