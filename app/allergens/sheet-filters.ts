import { holds } from '../ground/search';
import type { TextKey } from '../shell/dictionary';
import { allergensIn } from './eu-allergens';
import type { AllergenSheet } from './sheet-record';

/** The allergens that staff can filter a store's sheets by. */
export const DANGERS: readonly [value: string, icon: string, label: TextKey][] = [
  ['glutine', '🌾', 'alg_glutine_testo'],
  ['crostacei', '🦞', 'alg_crostacei_testo'],
  ['uova', '🥚', 'alg_uova_testo'],
  ['pesce', '🐟', 'alg_pesce_testo'],
  ['arachidi', '🥜', 'alg_arachidi_testo'],
  ['soia', '🌱', 'alg_soia_testo'],
  ['latte', '🥛', 'alg_latte_testo'],
  ['guscio', '🌰', 'alg_guscio_testo'],
  ['sedano', '🌿', 'alg_sedano_testo'],
  ['senape', '🌼', 'alg_senape_testo'],
  ['sesamo', '🌼', 'alg_sesamo_testo'],
  ['solfiti', '🍷', 'alg_solfiti_testo'],
  ['lupini', '🌱', 'alg_lupini_testo'],
  ['molluschi', '🦑', 'alg_molluschi_testo'],
];

export interface SheetFilters {
  /** The text in the search field. A sheet matches if its name or its category contains this text. */
  words: string;
  /** The chosen allergens. A sheet matches if it has at least one of them. */
  dangers: string[];
  category: string;
}

export const ALL = 'ALL';

export const matchesFilters = (
  { nome, categoria, allergeni_list = [], alsoHolds = [] }: AllergenSheet & { alsoHolds?: string[] },
  { words, dangers, category }: SheetFilters,
) =>
  [nome, categoria].some((text) => holds(text, words.trim())) &&
  (!dangers.length ||
    [...allergeni_list, ...alsoHolds].some((entry) =>
      dangers.some((danger) => includesAllergen(entry, danger)),
    )) &&
  (category === ALL || categoria === category);

/** Whether a sheet's traces include one of these allergens. */
export const hasTraces = (traces: string, dangers: string[]) =>
  [...allergensIn([traces])].some((id) => dangers.some((danger) => id.includes(danger)));

/** Whether an entry names or implies this allergen, in Italian or English: "Noci" (walnuts) are nuts. */
const includesAllergen = (entry: string, danger: string) =>
  entry.toLowerCase().includes(danger) || [...allergensIn([entry])].some((id) => id.includes(danger));
