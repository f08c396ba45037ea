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

/** What a dish or a menu may be made of: a dish of raw materials, a menu of anything. */
export const ingredientsFor = <T extends AllergenSheet>(category: SheetCategory, sheets: readonly T[]) =>
  category === 'Singolo Piatto' ? sheets.filter(isRawMaterial) : sheets;

interface Recipe {
  ingredienti: string;
  allergens: Set<AllergenId>;
  tracce: string;
  stati: string[];
  /** What has only a file, or words that nobody knows: its allergens are not all among these. */
  unknown: string[];
}

/** What a recipe has of the sheets that it is made of, as they stand. */
export const mergeSheets = (parts: readonly AllergenSheet[]): Recipe => ({
  ingredienti: parts.map(({ ingredienti, nome }) => ingredienti?.replace(/\r?\n/g, ', ') || nome).join(', '),
  allergens: new Set(parts.flatMap((part) => [...allergensOf(part)])),
  tracce: once(parts.flatMap(({ tracce = '' }) => tracesIn(tracce))).join(', '),
  stati: once(parts.flatMap(({ stati_lavorazione = [] }) => stati_lavorazione)),
  unknown: parts.filter((part) => !part.is_digital || isUnclear(part)).map(({ nome }) => nome),
});

const isUnclear = ({ is_digital, allergeni_list = [] }: AllergenSheet) =>
  is_digital && hasUnknownWords(allergeni_list);

/**
 * What a recipe's ingredients hold, or what these are made of, and its own sheet does not declare: it names them in words
 * alone, nobody has joined them, or one of them has changed since.
 */
export function undeclared(sheet: AllergenSheet, sheets: ReadonlyMap<string, AllergenSheet>) {
  const { is_digital, allergeni_list = [], tracce = '' } = sheet;
  // Of a file nobody knows what it declares.
  const ids = is_digital ? allParts(partsIn(sheet), (id) => partsIn(sheets.get(id))) : [];
  const parts = ids.flatMap((id) => sheets.get(id) ?? []);
  const recipes = is_digital ? [sheet, ...parts] : [];
  const held = new Set(recipes.flatMap((one) => [...allergensOf(one)]));
  const withoutSheet = recipes
    .flatMap(({ componenti_ricetta = [] }) => componenti_ricetta)
    .filter(({ id }) => id && !sheets.has(id));
  const declared = allergensIn(allergeni_list);
  const told = new Set([...held, ...declared, ...allergensIn([tracce])]);
  const isTold = (trace: string) => {
    const meant = [...allergensIn([trace])];
    return meant.length && !hasUnknownWords([trace])
      ? meant.every((id) => told.has(id))
      : tracce.toLowerCase().includes(trace.toLowerCase());
  };
  return {
    allergens: EU_ALLERGENS.filter(({ id }) => held.has(id) && !declared.has(id)),
    traces: once(parts.flatMap(({ tracce = '' }) => tracesIn(tracce))).filter((trace) => !isTold(trace)),
    /** Ingredients that have only a file: it alone says what they hold. */
    files: parts.filter(({ is_digital }) => !is_digital).map(({ nome }) => nome),
    /** Ingredients of which nobody here can say all: their sheet is gone, has not arrived, or names what nobody knows. */
    unclear: once([...withoutSheet, ...parts.filter(isUnclear)].map(({ nome }) => nome)),
  };
}

const partsIn = (sheet: AllergenSheet | undefined) => sheet?.componenti_ricetta?.map(({ id }) => id) ?? [];

const once = (texts: string[]) => [...new Set(texts)];

const INTRODUCTIONS = ['Può contenere tracce di:', 'tracce di', 'tracce:'];

/** The traces that a sheet lists, without the words before them. */
export const tracesIn = (traces: string) =>
  traces
    .split(',')
    .map((part) => INTRODUCTIONS.reduce((rest, words) => rest.replace(words, ''), part).trim())
    .filter(Boolean);
