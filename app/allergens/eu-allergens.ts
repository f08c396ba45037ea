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

const namesOf = ({ name, english }: Allergen) =>
  [name, english].flatMap((both) => both.toLowerCase().split('/'));

/**
 * The allergen that an entry of a sheet means, such as "🥛 Milk/Lactose". Its name is in the language of whoever saved
 * the sheet, so the pictogram decides, and the name only where there is none of ours.
 */
export function allergenOf(entry: string) {
  const words = entry.trim().toLowerCase();
  return (
    EU_ALLERGENS.find(({ icon }) => words.startsWith(icon)) ??
    EU_ALLERGENS.find((allergen) => namesOf(allergen).some((name) => words.includes(name)))
  );
}

/** The allergens that the entries of a sheet mean, each once. An entry that was written by hand may list several. */
export const allergensIn = (entries: readonly string[]): Set<AllergenId> =>
  new Set(entries.flatMap((entry) => entry.split(',')).flatMap((entry) => allergenOf(entry)?.id ?? []));

/**
 * The allergens of a sheet after somebody has changed the list that they had before them. What a colleague has added
 * meanwhile stays: a missing one can kill.
 */
export function afterChange(stored: string[], before: string[], now: string[]): string[] {
  if (String(stored) === String(before)) return now;
  const has = allergensIn(now);
  const taken = [...allergensIn(before)].filter((id) => !has.has(id));
  const isIn = (ids: Iterable<string>, entry: string) => [...ids].includes(allergenOf(entry)?.id ?? '');
  const left = stored.filter((entry) => !isIn(taken, entry));
  return [...left, ...now.filter((entry) => !isIn(allergensIn(left), entry))];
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
  /\p{L}/u.test(entry) ? entry : `${entry} ${allergenOf(entry)?.name ?? ''}`.trim();
