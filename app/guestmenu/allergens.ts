import { type AllergenKey, DEFINIZIONE_ALLERGENI, namedIn } from '../allergens/allergen-words';
import {
  type AllergenId,
  allergensIn,
  allergensOf,
  allParts,
  entriesFrom,
  hasUnknownWords,
  wordsFrom,
} from '../allergens/eu-allergens';
import { asLine, asRecords } from '../ground/stored';
import { ingredientsOf } from '../ordering/ingredients';

/** What a dish's allergen sheet tells guests. */
export interface SheetEntry {
  ingredienti: string[];
  allergeni: AllergenKey[];
  /** Allergens of which the dish may contain traces. Leaves out those in `allergeni`. */
  tracce: AllergenKey[];
  /**
   * Whether some allergens are unknown: the sheet of the dish or of an ingredient is missing, is only an attached file,
   * or has unrecognised words.
   */
  isUndeclared: boolean;
}

/** For dishes without an allergen sheet: their allergens are unknown. */
export const NO_SHEET: SheetEntry = { ingredienti: [], allergeni: [], tracce: [], isUndeclared: true };

const once = <T>(values: T[]) => [...new Set(values)];

const keysOf = (told: Iterable<AllergenId>) => {
  const ids = new Set(told);
  return DEFINIZIONE_ALLERGENI.filter(({ official }) => ids.has(official)).map(({ key }) => key);
};

const meantBy = (words: string) => keysOf(namedIn(words));

/** Finds the allergens and traces that a sheet's texts mention. */
export function normalizzaAllergeniDaDB(components: string[], ingredients: string, traces: string) {
  const allergeni = once([...components, ingredients].flatMap(meantBy));
  const tracce = once(traces.split(',').flatMap(meantBy)).filter((key) => !allergeni.includes(key));
  return { allergeni, tracce };
}

/** Reads a sheet for guests. Allergens count wherever the sheet mentions them, not only in removable ingredients. */
export function entryOf(sheet: Record<string, unknown>): SheetEntry {
  const components = componentsIn(sheet.componenti_ricetta);
  const recipe = { componenti_ricetta: components, ingredienti: wordsFrom(sheet.ingredienti) };
  const ingredienti = ingredientsOf(recipe, 2);
  const traces = wordsFrom(sheet.tracce);
  const found = normalizzaAllergeniDaDB(components.length ? ingredienti : [], ingredienti.join(', '), traces);
  const entries = entriesFrom(sheet.allergeni_list);
  const told = allergensOf({ ...recipe, allergeni_list: entries });
  const allergeni = once([...found.allergeni, ...keysOf(told)]);
  const tracce = once([...found.tracce, ...keysOf(allergensIn([traces]))]);
  return {
    ingredienti,
    allergeni,
    tracce: tracce.filter((key) => !allergeni.includes(key)),
    isUndeclared: sheet.is_digital !== true || hasUnknownWords([...entries, traces]),
  };
}

/** IDs of the allergen sheets of a dish's ingredients. */
export const partsOf = (sheet: Record<string, unknown> | undefined) =>
  asRecords<{ id: unknown }>(sheet?.componenti_ricetta).flatMap(({ id }) => asLine(id) || []);

/**
 * Reads the allergen sheets for the guests' menu. A dish has the allergens of its ingredients, even if its own sheet
 * lacks them.
 */
export function entriesOf(sheets: ReadonlyMap<string, Record<string, unknown>>): Map<string, SheetEntry> {
  const own = new Map([...sheets].map(([id, sheet]) => [id, entryOf(sheet)]));
  const partsIn = (id: string) => partsOf(sheets.get(id));
  return new Map(
    [...own].map(([id, entry]) => {
      const all = [entry, ...allParts(partsIn(id), partsIn).map((part) => own.get(part) ?? NO_SHEET)];
      const allergeni = once(all.flatMap((one) => one.allergeni));
      const tracce = once(all.flatMap((one) => one.tracce)).filter((key) => !allergeni.includes(key));
      return [id, { ...entry, allergeni, tracce, isUndeclared: all.some((one) => one.isUndeclared) }];
    }),
  );
}

const componentsIn = (stored: unknown) =>
  asRecords<{ nome: unknown }>(stored).flatMap((component) => {
    const nome = asLine(component.nome)?.trim();
    return nome ? [{ nome }] : [];
  });

/** Which of the guest's excluded allergens a dish contains, even as traces. */
export const excludedOf = ({ allergeni, tracce }: SheetEntry, excluded: ReadonlySet<AllergenKey>) =>
  [...allergeni, ...tracce].filter((key) => excluded.has(key));

export const labelOf = (key: AllergenKey) =>
  DEFINIZIONE_ALLERGENI.find((definition) => definition.key === key)!.label;
