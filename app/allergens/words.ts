import { DEFINIZIONE_ALLERGENI, normalizzaAllergeniDaDB } from '../guestmenu/allergens';
import { type AllergenId, allergensIn } from './eu-allergens';

/** Thousands of sheets tell of the same few traces. */
const known = new Map<string, ReadonlySet<AllergenId>>();

/** The allergens that somebody's own words tell of: traces of "noci" are traces of nuts. */
export function allergensToldBy(words: string): ReadonlySet<AllergenId> {
  let meant = known.get(words);
  if (!meant) {
    const { tracce } = normalizzaAllergeniDaDB([], '', words);
    const told = DEFINIZIONE_ALLERGENI.filter(({ key }) => tracce.includes(key));
    meant = new Set([...allergensIn([words]), ...told.map(({ official }) => official)]);
    known.set(words, meant);
  }
  return meant;
}
