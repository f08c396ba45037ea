import type { Language } from '../ground/state';
import { asList, asMap, asStory, changeable } from '../ground/stored';
import { namedIn } from './allergen-words';

// The 14 allergens that sellers of food must declare under EU law, and how to find them in stored texts. The guests'
// pages use this file too, so it imports no page, database or dictionary.

export interface Allergen {
  id: string;
  icon: string;
  /** The allergen's Italian name, the same as in the dictionary. */
  name: string;
  english: string;
}

/** The allergens, in the order in which the form for sheets shows them. */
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

/** Removes the icon before a text, and anything else before its first letter. */
export const withoutIcon = (entry: string) => entry.replace(/^\P{L}+/u, '').trim();

/** Returns the allergen of an entry that names only one, such as "🥛 Milk/Lactose". */
export const allergenOf = (entry: string) => allergensInPart(entry)[0];

/** Cache of results by text, since thousands of sheets use the same words. */
const known = new Map<string, Allergens>();
type Allergens = readonly (typeof EU_ALLERGENS)[number][];

function allergensInPart(part: string): Allergens {
  const meant = known.get(part) ?? matchPart(part);
  known.set(part, meant);
  return meant;
}

/** Returns all allergens that a text between two commas names: "Latte e uova" names two. */
function matchPart(part: string): Allergens {
  const words = withoutIcon(part).toLowerCase();
  const exact = EU_ALLERGENS.find((allergen) => isName(allergen, words));
  if (exact) return [exact];
  const pictured = EU_ALLERGENS.filter(({ icon }) => part.includes(icon));
  const named = EU_ALLERGENS.filter((allergen) => namesOf(allergen).some((name) => words.includes(name)));
  const impliedIds = namedIn(words);
  const implied = EU_ALLERGENS.filter(({ id }) => impliedIds.includes(id));
  return [...new Set([...pictured, ...named, ...implied])];
}

/** Splits an entry at its commas, except inside brackets: users may have typed a list. */
const partsOf = (entry: string) =>
  entry
    .split(/,(?![^(]*\))/)
    .map((part) => part.trim())
    .filter(Boolean);

/** Returns the allergens in a sheet's entries, or in its text about traces. */
export const allergensIn = (entries: readonly string[]): Set<AllergenId> =>
  new Set(entries.flatMap(partsOf).flatMap((part) => allergensInPart(part).map(({ id }) => id)));

/** What users type to say "none". */
const NONE =
  /^((nessun[oa]?|none|no|senza)( (allergen[ei]s?|tracc(ia|e)|traces?|not[oa]|known|presente|evidenziat[oa]))*|assent[ei]|non (presenti?|contiene)|niente|nulla|n\/a|[-–—/\s]*)\.?$/i;

/**
 * Separators between allergens, besides the comma. The "e" (and) in "soia e derivati" does not separate two allergens.
 */
const SEPARATOR = /[;\n&+]|\s(?:ed?|and)\s(?!(?:\S+\s){0,2}(?:derivat|prodott|product))/i;

/**
 * Whether an entry has a part that is not recognised, such as a misspelt allergen. It may mean any allergen, so each
 * search has to warn of it.
 */
export const hasUnknownWords = (entries: readonly string[]) =>
  entries
    .flatMap(partsOf)
    .flatMap((part) => part.split(SEPARATOR))
    .some(
      (part) => !allergensInPart(part).length && !NONE.test(part.slice(part.lastIndexOf(':') + 1).trim()),
    );

interface SheetContents {
  allergeni_list?: readonly string[];
  ingredienti?: string;
  componenti_ricetta?: readonly { nome: string }[];
}

/**
 * Returns the ticked allergens, and those that the ingredients imply: "butter" means milk even if nothing is ticked.
 */
export const allergensOf = ({
  allergeni_list = [],
  ingredienti = '',
  componenti_ricetta = [],
}: SheetContents) =>
  new Set([
    ...allergensIn(allergeni_list),
    ...namedIn([ingredienti, ...componenti_ricetta.map(({ nome }) => nome)].join(', ')),
  ]);

/** Translates the allergen names in an entry, without losing its other words. */
export const entryIn = (language: Language, entry: string) =>
  partsOf(entry)
    .map((part) => partIn(language, part))
    .join(', ');

/**
 * Translates a sheet's text about traces, such as "noci". Parts that are already in the wanted language do not change.
 */
export function tracesFor(language: Language, traces: string) {
  const isInLanguage = (part: string) => {
    const said = namedIn(part, [language]);
    return allergensInPart(part).every(
      (allergen) => said.includes(allergen.id) || isNamedIn(allergen, language, part),
    );
  };
  const parts = partsOf(traces);
  if (parts.every(isInLanguage)) return traces;
  return parts.map((part) => (isInLanguage(part) ? part : partIn(language, part))).join(', ');
}

const isNamedIn = (allergen: Allergen, language: Language, words: string) =>
  halves(nameIn(allergen, language)).some((name) => words.toLowerCase().includes(name));

function partIn(language: Language, part: string) {
  const meant = allergensInPart(part);
  const words = withoutIcon(part);
  const isNamed = (allergen: Allergen) => isNamedIn(allergen, language, words);
  const isOnlyName = !words || meant.some((allergen) => isName(allergen, words.toLowerCase()));
  if (!isOnlyName && meant.every(isNamed)) return part;
  const names = meant.map((allergen) => `${allergen.icon} ${nameIn(allergen, language)}`).join(', ');
  return isOnlyName ? names || part : `${names} (${words})`;
}

/** Replaces the text of an unreadable entry. The entry may name any allergen, so it must not disappear. */
export const UNREADABLE = '⚠️ ?';

/** Converts a stored list of an allergen sheet, such as its allergens, to texts. */
export const entriesFrom = (stored: unknown): string[] =>
  listFrom(stored).map((entry) => entryFrom(entry) ?? UNREADABLE);

/** Returns a sheet's ingredients or traces as a text. Some sheets store them as lists. */
export const wordsFrom = (stored: unknown): string => entriesFrom(stored).join(', ');

/**
 * Returns the stored entries as a list. Some sheets store a boolean for each allergen instead: those that are `true`
 * become names.
 */
function listFrom(stored: unknown): unknown[] {
  const flags = Object.entries(asMap(stored) ?? {});
  const isFlag = ([name, answer]: [string, unknown]) => /\p{L}/u.test(name) && typeof answer === 'boolean';
  if (!flags.some(isFlag)) return asList(stored);
  return flags.filter((one) => !isFlag(one) || one[1]).map((one) => (isFlag(one) ? named(one[0]) : one[1]));
}

const named = (id: string) => EU_ALLERGENS.find((allergen) => allergen.id === id)?.name ?? id;

function entryFrom(stored: unknown): string | undefined {
  // Accept long texts, too: an entry may contain a whole food label, with the allergens at its end.
  const words =
    asStory(stored) ??
    Object.values(asMap(stored) ?? {})
      .flatMap((word) => asStory(word) ?? [])
      .join(' ');
  return words.trim() ? inWords(words) : undefined;
}

/**
 * Returns the entries to save for the ticked allergens. An entry such as "nuts (walnuts)" keeps its additional text.
 */
export function entriesAfter(
  entries: readonly string[],
  ticked: readonly string[],
  entryOf: (allergen: Allergen) => string,
) {
  const kept = withoutAllergens(entries, (id) => !ticked.includes(id)).filter(saysMoreThanCheckbox);
  const listed = allergensIn(kept);
  return [...EU_ALLERGENS.filter(({ id }) => ticked.includes(id) && !listed.has(id)).map(entryOf), ...kept];
}

const saysMoreThanCheckbox = (entry: string) =>
  !partsOf(entry).every((part) => {
    const words = withoutIcon(part).toLowerCase();
    return allergensInPart(part).some((allergen) => isName(allergen, words));
  });

/** Applies a user's change to the stored value. Unreadable entries stay, since they may be allergens. */
export function storedAfter(stored: unknown, before: string[], now: string[]): unknown {
  const { entries, storedAs } = changeable(listFrom(stored), entryFrom);
  const readable = (list: string[]) => list.filter((entry) => entry !== UNREADABLE);
  return storedAs(afterChange(entries, readable(before), readable(now)));
}

/**
 * Removes allergens from entries, but keeps other allergens of the same entry. If milk is removed from "Latte e uova"
 * (milk and eggs), the eggs remain.
 */
function withoutAllergens(entries: readonly string[], isRemoved: (id: AllergenId) => boolean) {
  const hasRemoved = (entry: string) => [...allergensIn([entry])].some(isRemoved);
  const others = (part: string) =>
    allergensInPart(part).flatMap(({ id, icon, name }) => (isRemoved(id) ? [] : [`${icon} ${name}`]));
  return entries.flatMap((entry) =>
    hasRemoved(entry)
      ? partsOf(entry).flatMap((part) => (hasRemoved(part) ? others(part) : [part]))
      : [entry],
  );
}

/**
 * Applies a user's change, from `before` to `now`, to the stored entries. Allergens that a colleague has added
 * meanwhile stay: a missing one can kill a guest.
 */
export function afterChange(stored: string[], before: string[], now: string[]): string[] {
  if (String(stored) === String(before)) return now;
  const has = allergensIn(now);
  const removed = [...allergensIn(before)].filter((id) => !has.has(id));
  const remaining = withoutAllergens(stored, (id) => removed.includes(id));
  const known = allergensIn(remaining);
  const isThere = (entry: string) => {
    const meant = [...allergensIn([entry])];
    return meant.length ? meant.every((id) => known.has(id)) : remaining.includes(entry);
  };
  return [...remaining, ...now.filter((entry) => !isThere(entry))];
}

/** Returns the IDs of all ingredients of a recipe, including ingredients of ingredients. */
export function allParts(parts: readonly string[], partsOf: (id: string) => readonly string[]) {
  const found = new Set(parts);
  // This loop also visits the IDs that it adds to the set.
  for (const id of found) for (const part of partsOf(id)) found.add(part);
  return [...found];
}

/** Adds the allergen's name to an entry that is only an icon. */
const inWords = (entry: string) =>
  /\p{L}/u.test(entry)
    ? entry
    : `${entry} ${allergensInPart(entry)
        .map(({ name }) => name)
        .join(', ')}`.trim();
