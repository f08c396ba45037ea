import { state } from '../ground/state';
import { linguaAttuale, type Text, type TextKey, traduzioni } from './dictionary';

/*
 * The labels of printed documents are in the company's legal language, which inspectors read, and also in the user's
 * language if it differs.
 */

/** A label for a PDF or a printed page: one line for each language. */
export const getPrintText = (key: TextKey) => inBothLanguages(key).join('\n');

/** A label for a thermal print, with the user's language in small type below the legal one if it differs. */
export function getLabelHTML(key: TextKey): Text {
  const [legal, own] = inBothLanguages(key);
  const small = `<br><span style="font-size:0.65em;font-weight:normal;line-height:1">${own}</span>`;
  return (own === undefined ? legal : legal + small) as Text;
}

/** The locale tag of the language for official documents, such as `it-IT`. */
export const getLegalLocaleStr = () => (state.COMPANY_LEGAL_LANG === 'en' ? 'en-US' : 'it-IT');

function inBothLanguages(key: TextKey) {
  const legal = textIn(legalTable(), key);
  return state.COMPANY_LEGAL_LANG === linguaAttuale
    ? [legal]
    : [legal, textIn(traduzioni[linguaAttuale], key)];
}

const legalTable = () => traduzioni[state.COMPANY_LEGAL_LANG] ?? traduzioni.it;

/**
 * Returns a text from the dictionary of one language. Until that dictionary has loaded, returns the text in the
 * language of the interface.
 */
const textIn = (table: (typeof traduzioni)['it'], key: TextKey) =>
  String(table[key] ?? traduzioni[linguaAttuale][key] ?? key);

let hasOnePhase = () => false;

/** Sets the function that tells whether the open store has one phase a day. */
export function setOnePhaseCheck(schedule: () => boolean) {
  hasOnePhase = schedule;
}

/** Whether an outcome says "non-compliant". Some are stored in the language of the user who recorded them. */
export const isNonCompliant = (outcome: string) => /NON CONFORME|NON-COMPLIANT/i.test(outcome);

const STORED_WORDS: [RegExp, TextKey][] = [
  [/NON CONFORME|NON-COMPLIANT|^NO$|^ANOMALIA$/, 'js_non_conforme'],
  [/CONFORME|COMPLIANT/, 'js_conforme'],
  [/TOLLERANZA/, 'js_in_tolleranza'],
  [/COMPLETED|COMPLETATO|^OK$/, 'js_completato_status'],
  [/RITARDO/, 'js_ritardo'],
  [/^APERTURA$/, 'js_apertura'],
  [/^TURNO$/, 'js_turno'],
  [/^CHIUSURA$/, 'js_chiusura_fase'],
];

/** Returns the dictionary key of a stored status or phase. Some statuses are stored in English. */
export function storedWordKey(value: unknown): TextKey | undefined {
  // Many records store the status or phase together with emoji and invisible characters: remove those.
  const word = inCapitals(value)
    .replace(/[^\x20-\x7e]/g, '')
    .trim();
  return STORED_WORDS.find(([pattern]) => pattern.test(word))?.[1];
}

const inCapitals = (value: unknown) => String(value ?? '').toUpperCase();

/**
 * Translates a stored status or phase to the legal language. Other words are not translated. The result is in capitals.
 */
export function translateDBValue(value: unknown) {
  const key = storedWordKey(value);
  if (!key) return inCapitals(value);
  const phase = key === 'js_apertura' && hasOnePhase() ? 'js_fase_unica' : key;
  return textIn(legalTable(), phase).toUpperCase();
}
