/*
 * Checks how printed words follow two settings, the company's legal language in the shared `state`
 * and the interface language in the dictionary. The dictionaries load once. Each test then starts
 * with both languages Italian, since these settings outlast a test.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { state } from '../ground/state';
import { loadAllTables, setLanguage } from './dictionary';
import { getLabelHTML, getPrintText, setOnePhaseCheck, translateDBValue } from './print-texts';

beforeAll(loadAllTables);
beforeEach(() => {
  state.COMPANY_LEGAL_LANG = 'it';
  setLanguage('it');
  setOnePhaseCheck(() => false);
});

// Two lines appear even if both words are equal, as with OK. English has no text for
// `info_sottonome`, so its line shows the key itself.
test.each([
  ['it', 'it', 'js_ritardo', 'RITARDO'],
  ['it', 'en', 'js_ritardo', 'RITARDO\nDELAYED'],
  ['en', 'it', 'js_ritardo', 'DELAYED\nRITARDO'],
  ['it', 'en', 'js_ok_btn', 'OK\nOK'],
  ['it', 'en', 'info_sottonome', 'Velto+\ninfo_sottonome'],
] as const)('legal language %s, interface language %s: %s is printed as %j', (legal, own, key, printed) => {
  state.COMPANY_LEGAL_LANG = legal;
  setLanguage(own);
  expect(getPrintText(key)).toBe(printed);
});

test("a thermal label shows the user's language below the legal one only if they differ", () => {
  expect(getLabelHTML('js_ritardo')).toBe('RITARDO');
  setLanguage('en');
  expect(getLabelHTML('js_ritardo')).toMatch(/^RITARDO<br><span .*>DELAYED<\/span>$/);
});

// The first matching pattern wins: `NON CONFORME` also contains `CONFORME`, so it must be tested
// earlier. Emoji are ignored for matching, so `ok ✅` is found as `OK`, while the unknown `Perché?
// ✨` keeps its emoji.
test.each([
  ['🚨 NON CONFORME', '🚨 NON CONFORME', 'NON-COMPLIANT'],
  ['Anomalia', '🚨 NON CONFORME', 'NON-COMPLIANT'],
  ['🚨 NON-COMPLIANT (Legionella Risk)', '🚨 NON CONFORME', 'NON-COMPLIANT'],
  ['Conforme (in tolleranza)', '✅ CONFORME', 'COMPLIANT'],
  ['IN TOLLERANZA', '✅⚠️ IN TOLLERANZA', 'IN TOLERANCE'],
  ['COMPLETED', '✅ COMPLETATO', 'COMPLETED'],
  ['ok ✅', '✅ COMPLETATO', 'COMPLETED'],
  ['ok!', 'OK!', 'OK!'],
  ['Anomalie', 'ANOMALIE', 'ANOMALIE'],
  ['apertura', 'APERTURA', 'OPENING'],
  ['HK_PARTENZA', 'HK_PARTENZA', 'HK_PARTENZA'],
  ['Perché? ✨', 'PERCHÉ? ✨', 'PERCHÉ? ✨'],
  ['', '', ''],
  [undefined, '', ''],
])('known words are translated, others put in capitals: %s', (stored, italian, english) => {
  expect(translateDBValue(stored)).toBe(italian);
  // The interface stays Italian, so the English result can only come from the legal language.
  state.COMPANY_LEGAL_LANG = 'en';
  expect(translateDBValue(stored)).toBe(english);
});

test('in a store with one phase a day, the opening phase is printed as "FASE UNICA"', () => {
  setOnePhaseCheck(() => true);
  expect(translateDBValue('APERTURA')).toBe('FASE UNICA');
});
