import { DEFINIZIONE_ALLERGENI, normalizzaAllergeniDaDB } from '../guestmenu/allergens';
import { type AllergenId, allergensIn } from './eu-allergens';

/** The allergens that somebody's own words tell of: traces of "noci" are traces of nuts. */
export function allergensToldBy(words: string): Set<AllergenId> {
  const { tracce } = normalizzaAllergeniDaDB([], '', words);
  const told = DEFINIZIONE_ALLERGENI.filter(({ key }) => tracce.includes(key));
  return new Set([...allergensIn([words]), ...told.map(({ official }) => official)]);
}
