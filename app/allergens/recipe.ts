import { type AllergenId, allergensIn, EU_ALLERGENS } from './eu-allergens';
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
  /** What has only a file: nobody but its reader knows the allergens of these. */
  unknown: string[];
}

/** What a recipe has of the sheets that it is made of, as they stand. */
export const mergeSheets = (parts: readonly AllergenSheet[]): Recipe => ({
  ingredienti: parts.map(({ ingredienti, nome }) => ingredienti?.replace(/\r?\n/g, ', ') || nome).join(', '),
  allergens: allergensIn(parts.flatMap(({ allergeni_list = [] }) => allergeni_list)),
  tracce: once(parts.flatMap(({ tracce = '' }) => tracesIn(tracce))).join(', '),
  stati: once(parts.flatMap(({ stati_lavorazione = [] }) => stati_lavorazione)),
  unknown: parts.filter(({ is_digital }) => !is_digital).map(({ nome }) => nome),
});

/**
 * The allergens that a recipe's ingredients have and its own sheet does not say: nobody has joined them, or one of them
 * has changed since.
 */
export function undeclared(
  { is_digital, allergeni_list = [], componenti_ricetta = [] }: AllergenSheet,
  sheets: ReadonlyMap<string, AllergenSheet>,
) {
  const inParts = allergensIn(componenti_ricetta.flatMap(({ id }) => sheets.get(id)?.allergeni_list ?? []));
  // Of a file nobody knows what it declares.
  if (!is_digital) return [];
  const declared = allergensIn(allergeni_list);
  return EU_ALLERGENS.filter(({ id }) => inParts.has(id) && !declared.has(id));
}

const once = (texts: string[]) => [...new Set(texts)];

const INTRODUCTIONS = ['Può contenere tracce di:', 'tracce di', 'tracce:'];

const tracesIn = (traces: string) =>
  traces
    .split(',')
    .map((part) => INTRODUCTIONS.reduce((rest, words) => rest.replace(words, ''), part).trim())
    .filter(Boolean);
