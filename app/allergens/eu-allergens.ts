import type { Language } from '../ground/state';
import { asList, asMap, asStory, changeable } from '../ground/stored';
import { namedIn } from './words';

// The 14 allergens that have to be declared, and how a stored one is recognised. Staff and guests share it: no page,
// no database, no dictionary here.

export interface Allergen {
  id: string;
  icon: string;
  /** In Italian, and in English. The dictionary has the same names for the screen. */
  name: string;
  english: string;
}

/** Their order is that of every list of allergens. */
export const EU_ALLERGENS = [
  { id: 'glutine', icon: '🌾', name: 'Glutine/Cereali', english: 'Gluten/Cereals' },
  { id: 'crostacei', icon: '🦐', name: 'Crostacei', english: 'Crustaceans' },
  { id: 'uova', icon: '🥚', name: 'Uova', english: 'Eggs' },
  { id: 'pesce', icon: '🐟', name: 'Pesce', english: 'Fish' },
  { id: 'arachidi', icon: '🥜', name: 'Arachidi', english: 'Peanuts' },
  { id: 'soia', icon: '🌱', name: 'Soia', english: 'Soy' },
  { id: 'latte', icon: '🥛', name: 'Latte/Lattosio', english: 'Milk/Lactose' },
  { id: 'frutta_guscio', icon: '🌰', name: 'Frutta a guscio', english: 'Tree Nuts' },
  { id: 'sedano', icon: '🌿', name: 'Sedano', english: 'Celery' },
  { id: 'senape', icon: '🌭', name: 'Senape', english: 'Mustard' },
  { id: 'sesamo', icon: '🧆', name: 'Sesamo', english: 'Sesame' },
  { id: 'solfiti', icon: '🍷', name: 'Solfiti/Anidride', english: 'Sulphites/Dioxide' },
  { id: 'lupini', icon: '🫘', name: 'Lupini', english: 'Lupin' },
  { id: 'molluschi', icon: '🦑', name: 'Molluschi', english: 'Molluscs' },
] as const satisfies readonly Allergen[];

export type AllergenId = (typeof EU_ALLERGENS)[number]['id'];

const nameIn = ({ name, english }: Allergen, language: Language) => (language === 'en' ? english : name);

const halves = (name: string) => name.toLowerCase().split('/');
const namesOf = ({ name, english }: Allergen) => [...halves(name), ...halves(english)];

const isName = (allergen: Allergen, words: string) =>
  [allergen.name, allergen.english].some((name) => name.toLowerCase() === words) ||
  namesOf(allergen).includes(words);

/** An entry without the pictogram before it. */
export const withoutSign = (entry: string) => entry.replace(/^\P{L}+/u, '').trim();

/**
 * The allergen that an entry of a sheet means, such as "🥛 Milk/Lactose". Its name is in the language of whoever saved the
 * sheet: where it is none of ours the pictogram decides, then what is named beside other words, and then what these words
 * tell of: "Noci" are nuts.
 */
export const allergenOf = (entry: string) => meantBy(entry)[0];

/** Thousands of sheets say the same few words. */
const known = new Map<string, Allergens>();
type Allergens = readonly (typeof EU_ALLERGENS)[number][];

function meantBy(part: string): Allergens {
  const meant = known.get(part) ?? readPart(part);
  known.set(part, meant);
  return meant;
}

/** A part of an entry, between two commas, may name several: "Latte e uova". */
function readPart(part: string): Allergens {
  const words = withoutSign(part).toLowerCase();
  const exact = EU_ALLERGENS.find((allergen) => isName(allergen, words));
  if (exact) return [exact];
  const pictured = EU_ALLERGENS.filter(({ icon }) => part.includes(icon));
  const named = EU_ALLERGENS.filter((allergen) => namesOf(allergen).some((name) => words.includes(name)));
  const told = namedIn(words);
  const worded = EU_ALLERGENS.filter(({ id }) => told.includes(id));
  return [...new Set([...pictured, ...named, ...worded])];
}

/** An entry that was written by hand may list several; what stands in brackets belongs to one of them. */
const partsOf = (entry: string) =>
  entry
    .split(/,(?![^(]*\))/)
    .map((part) => part.trim())
    .filter(Boolean);

/** The allergens that the entries of a sheet mean, or somebody's words on its traces, each once. */
export const allergensIn = (entries: readonly string[]): Set<AllergenId> =>
  new Set(entries.flatMap(partsOf).flatMap((part) => meantBy(part).map(({ id }) => id)));

/** What somebody writes who knows of none. */
const NONE =
  /^((nessun[oa]?|none|no|senza)( (allergen[ei]s?|tracc(ia|e)|traces?|not[oa]|known|presente|evidenziat[oa]))*|assent[ei]|non (presenti?|contiene)|niente|nulla|n\/a|[-–—/\s]*)\.?$/i;

/** The last of a list stands behind an "and"; "soia e derivati" is one. */
const BETWEEN = /[;\n&+]|\s(?:ed?|and)\s(?!(?:\S+\s){0,2}(?:derivat|prodott|product))/i;

/**
 * Whether a sheet names an allergen or a trace in words that nobody knows here, such as a misspelt one: it may be any of the
 * 14, and whoever asks for one has to be told.
 */
export const hasUnknownWords = (entries: readonly string[]) =>
  entries
    .flatMap(partsOf)
    .flatMap((part) => part.split(BETWEEN))
    .some((part) => !meantBy(part).length && !NONE.test(part.slice(part.lastIndexOf(':') + 1).trim()));

interface Told {
  allergeni_list?: readonly string[];
  ingredienti?: string;
  componenti_ricetta?: readonly { nome: string }[];
}

/**
 * The allergens that a sheet tells of: those that are ticked, and those that its ingredients name. Where somebody has typed
 * butter and ticked nothing, there is milk.
 */
export const allergensOf = ({ allergeni_list = [], ingredienti = '', componenti_ricetta = [] }: Told) =>
  new Set([
    ...allergensIn(allergeni_list),
    ...namedIn([ingredienti, ...componenti_ricetta.map(({ nome }) => nome)].join(', ')),
  ]);

/**
 * An entry for who reads it, in whatever language it was saved. Nothing of it is lost: what is no mere name stands behind
 * the allergen, and what is none of the 14 stays as it was written.
 */
export const entryIn = (language: Language, entry: string) =>
  partsOf(entry)
    .map((part) => partIn(language, part))
    .join(', ');

/**
 * The same for what somebody says of traces in words of their own, such as "noci". They stay as they are for who reads that
 * language.
 */
export function tracesFor(language: Language, traces: string) {
  const isSaid = (part: string) => {
    const said = namedIn(part, [language]);
    return meantBy(part).every(
      (allergen) => said.includes(allergen.id) || isCalled(allergen, language, part),
    );
  };
  const parts = partsOf(traces);
  if (parts.every(isSaid)) return traces;
  return parts.map((part) => (isSaid(part) ? part : partIn(language, part))).join(', ');
}

const isCalled = (allergen: Allergen, language: Language, words: string) =>
  halves(nameIn(allergen, language)).some((name) => words.toLowerCase().includes(name));

function partIn(language: Language, part: string) {
  const meant = meantBy(part);
  const words = withoutSign(part);
  const isTold = (allergen: Allergen) => isCalled(allergen, language, words);
  const isMereName = !words || meant.some((allergen) => isName(allergen, words.toLowerCase()));
  if (!isMereName && meant.every(isTold)) return part;
  const names = meant.map((allergen) => `${allergen.icon} ${nameIn(allergen, language)}`).join(', ');
  return isMereName ? names || part : `${names} (${words})`;
}

/** What cannot be read there may be any allergen, and is not taken for none. */
export const UNREADABLE = '⚠️ ?';

/** The entries of a sheet as they are stored, each as a text. */
export const entriesFrom = (stored: unknown): string[] =>
  listFrom(stored).map((entry) => entryFrom(entry) ?? UNREADABLE);

/** What a sheet says in words of its ingredients or traces. In some these are lists as well. */
export const wordsFrom = (stored: unknown): string => entriesFrom(stored).join(', ');

/** Some sheets say yes or no to each allergen: those with a yes are their list. */
function listFrom(stored: unknown): unknown[] {
  const answers = Object.entries(asMap(stored) ?? {});
  const isAnswer = ([name, answer]: [string, unknown]) => /\p{L}/u.test(name) && typeof answer === 'boolean';
  if (!answers.some(isAnswer)) return asList(stored);
  return answers
    .filter((one) => !isAnswer(one) || one[1])
    .map((one) => (isAnswer(one) ? named(one[0]) : one[1]));
}

const named = (id: string) => EU_ALLERGENS.find((allergen) => allergen.id === id)?.name ?? id;

function entryFrom(stored: unknown): string | undefined {
  // One entry may hold what a whole label says: its last words are allergens too.
  const words =
    asStory(stored) ??
    Object.values(asMap(stored) ?? {})
      .flatMap((word) => asStory(word) ?? [])
      .join(' ');
  return words.trim() ? inWords(words) : undefined;
}

/** The entries of a sheet whose boxes are ticked anew. What says more than a box does stays as it was written. */
export function entriesAfter(
  entries: readonly string[],
  ticked: readonly string[],
  entryOf: (allergen: Allergen) => string,
) {
  const kept = withoutAllergens(entries, (id) => !ticked.includes(id)).filter(saysMore);
  const told = allergensIn(kept);
  return [...EU_ALLERGENS.filter(({ id }) => ticked.includes(id) && !told.has(id)).map(entryOf), ...kept];
}

const saysMore = (entry: string) =>
  !partsOf(entry).every((part) => {
    const words = withoutSign(part).toLowerCase();
    return meantBy(part).some((allergen) => isName(allergen, words));
  });

/** How the allergens of a sheet are stored after such a change. What nobody can read may be one of them, and stays. */
export function storedAfter(stored: unknown, before: string[], now: string[]): unknown {
  const { entries, storedAs } = changeable(listFrom(stored), entryFrom);
  const readable = (list: string[]) => list.filter((entry) => entry !== UNREADABLE);
  return storedAs(afterChange(entries, readable(before), readable(now)));
}

/** Of an entry that names several, the others stay: of "Latte e uova" the eggs. */
function withoutAllergens(entries: readonly string[], isGone: (id: AllergenId) => boolean) {
  const holdsGone = (entry: string) => [...allergensIn([entry])].some(isGone);
  const others = (part: string) =>
    meantBy(part).flatMap(({ id, icon, name }) => (isGone(id) ? [] : [`${icon} ${name}`]));
  return entries.flatMap((entry) =>
    holdsGone(entry) ? partsOf(entry).flatMap((part) => (holdsGone(part) ? others(part) : [part])) : [entry],
  );
}

/**
 * The allergens of a sheet after somebody has changed the list that they had before them. What a colleague has added
 * meanwhile stays: a missing one can kill.
 */
export function afterChange(stored: string[], before: string[], now: string[]): string[] {
  if (String(stored) === String(before)) return now;
  const has = allergensIn(now);
  const taken = [...allergensIn(before)].filter((id) => !has.has(id));
  const left = withoutAllergens(stored, (id) => taken.includes(id));
  const known = allergensIn(left);
  const isThere = (entry: string) => {
    const meant = [...allergensIn([entry])];
    return meant.length ? meant.every((id) => known.has(id)) : left.includes(entry);
  };
  return [...left, ...now.filter((entry) => !isThere(entry))];
}

/** All that a recipe is made of, and what that is made of, by their identifiers. */
export function allParts(parts: readonly string[], partsOf: (id: string) => readonly string[]) {
  const found = new Set(parts);
  // What is added on the way is gone through as well.
  for (const id of found) for (const part of partsOf(id)) found.add(part);
  return [...found];
}

/** An entry that can be read where no pictogram is printed. */
export const inWords = (entry: string) =>
  /\p{L}/u.test(entry)
    ? entry
    : `${entry} ${meantBy(entry)
        .map(({ name }) => name)
        .join(', ')}`.trim();
