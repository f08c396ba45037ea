import {
  type AllergenId,
  allergensIn,
  allergensOf,
  allParts,
  EU_ALLERGENS,
  hasUnknownWords,
} from './eu-allergens';
import type { AllergenSheet, SheetCategory } from './sheet-record';

export const isRawMaterial = ({ categoria }: { categoria?: string }) => categoria === 'Materia Prima';

/** Returns the sheets that can be ingredients: for a dish only raw materials, for a menu all sheets. */
export const ingredientsFor = <T extends AllergenSheet>(category: SheetCategory, sheets: readonly T[]) =>
  category === 'Singolo Piatto' ? sheets.filter(isRawMaterial) : sheets;

interface Recipe {
  ingredienti: string;
  allergens: Set<AllergenId>;
  tracce: string;
  stati: string[];
  /** Ingredients whose sheet is only a file or has unrecognised words: some of their allergens may be missing here. */
  unknown: string[];
}

/** Combines the data of a recipe's ingredients. */
export const mergeSheets = (parts: readonly AllergenSheet[]): Recipe => ({
  ingredienti: parts.map(({ ingredienti, nome }) => ingredienti?.replace(/\r?\n/g, ', ') || nome).join(', '),
  allergens: new Set(parts.flatMap((part) => [...allergensOf(part)])),
  tracce: unique(parts.flatMap(({ tracce = '' }) => tracesIn(tracce))).join(', '),
  stati: unique(parts.flatMap(({ stati_lavorazione = [] }) => stati_lavorazione)),
  unknown: parts.filter((part) => !part.is_digital || isUnclear(part)).map(({ nome }) => nome),
});

const isUnclear = ({ is_digital, allergeni_list = [] }: AllergenSheet) =>
  is_digital && hasUnknownWords(allergeni_list);

/**
 * Returns the allergens and traces that a sheet's ingredients have, but the sheet itself does not declare. Includes the
 * ingredients of ingredients.
 */
export function undeclared(sheet: AllergenSheet, sheets: ReadonlyMap<string, AllergenSheet>) {
  const { is_digital, allergeni_list = [], tracce = '' } = sheet;
  // If a sheet is only a file, nobody can tell what it declares, so report nothing as undeclared.
  const ids = is_digital ? allParts(partsIn(sheet), (id) => partsIn(sheets.get(id))) : [];
  const parts = ids.flatMap((id) => sheets.get(id) ?? []);
  const recipes = is_digital ? [sheet, ...parts] : [];
  const contained = new Set(recipes.flatMap((one) => [...allergensOf(one)]));
  const withoutSheet = recipes
    .flatMap(({ componenti_ricetta = [] }) => componenti_ricetta)
    .filter(({ id }) => id && !sheets.has(id));
  const declared = allergensIn(allergeni_list);
  const mentioned = new Set([...contained, ...declared, ...allergensIn([tracce])]);
  const isMentioned = (trace: string) => {
    const meant = [...allergensIn([trace])];
    return meant.length && !hasUnknownWords([trace])
      ? meant.every((id) => mentioned.has(id))
      : tracce.toLowerCase().includes(trace.toLowerCase());
  };
  return {
    allergens: EU_ALLERGENS.filter(({ id }) => contained.has(id) && !declared.has(id)),
    traces: unique(parts.flatMap(({ tracce = '' }) => tracesIn(tracce))).filter(
      (trace) => !isMentioned(trace),
    ),
    /** Ingredients whose sheet is only a file: users have to read it. */
    files: parts.filter(({ is_digital }) => !is_digital).map(({ nome }) => nome),
    /** Ingredients whose allergens are not all known: their sheet is missing, or has unrecognised words. */
    unclear: unique([...withoutSheet, ...parts.filter(isUnclear)].map(({ nome }) => nome)),
  };
}

const partsIn = (sheet: AllergenSheet | undefined) => sheet?.componenti_ricetta?.map(({ id }) => id) ?? [];

const unique = (texts: string[]) => [...new Set(texts)];

const INTRODUCTIONS = ['Può contenere tracce di:', 'tracce di', 'tracce:'];

/** Splits a text about traces at its commas, and removes introductions such as "tracce di" (traces of). */
export const tracesIn = (traces: string) =>
  traces
    .split(',')
    .map((part) => INTRODUCTIONS.reduce((rest, words) => rest.replace(words, ''), part).trim())
    .filter(Boolean);
