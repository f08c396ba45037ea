import { holds } from '../ground/search';
import type { TextKey } from '../shell/dictionary';
import { allergensIn } from './eu-allergens';
import type { AllergenSheet } from './sheet-record';

/** The allergens by which a store looks for dangerous products, with the pictograms that its staff know. */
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

export interface Wanted {
  /** Part of a name or of a category. */
  words: string;
  /** Any of these allergens is enough. */
  dangers: string[];
  category: string;
}

export const ALL = 'ALL';

export const isWanted = (
  { nome, categoria, allergeni_list = [], alsoHolds = [] }: AllergenSheet & { alsoHolds?: string[] },
  { words, dangers, category }: Wanted,
) =>
  [nome, categoria].some((text) => holds(text, words.trim())) &&
  (!dangers.length ||
    [...allergeni_list, ...alsoHolds].some((entry) => dangers.some((danger) => means(entry, danger)))) &&
  (category === ALL || categoria === category);

/** Whether a sheet tells of traces of one of these allergens. */
export const hasTraces = (traces: string, dangers: string[]) =>
  [...allergensIn([traces])].some((id) => dangers.some((danger) => id.includes(danger)));

/** An entry names its allergen in the language of whoever saved the sheet, or a nut, so its words alone would miss some. */
const means = (entry: string, danger: string) =>
  entry.toLowerCase().includes(danger) || [...allergensIn([entry])].some((id) => id.includes(danger));
