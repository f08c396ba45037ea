import {
  type AllergenId,
  allergensIn,
  allergensOf,
  allParts,
  entriesFrom,
  hasUnknownWords,
  wordsFrom,
} from '../allergens/eu-allergens';
import { type AllergenKey, DEFINIZIONE_ALLERGENI, namedIn } from '../allergens/words';
import { asLine, asRecords } from '../ground/stored';
import { ingredientsOf } from '../ordering/ingredients';

/** What guests learn of a dish from its allergen sheet. */
export interface SheetEntry {
  ingredienti: string[];
  allergeni: AllergenKey[];
  /** What it may hold in traces, beside its allergens. */
  tracce: AllergenKey[];
  /** Whether nobody has written here what it holds: a file says it, or nothing does, or words that are none of the 14. */
  isUndeclared: boolean;
}

/** What a dish holds whose sheet nobody has written: nothing that is known. */
export const NO_SHEET: SheetEntry = { ingredienti: [], allergeni: [], tracce: [], isUndeclared: true };

const once = <T>(values: T[]) => [...new Set(values)];

const keysOf = (told: Iterable<AllergenId>) => {
  const ids = new Set(told);
  return DEFINIZIONE_ALLERGENI.filter(({ official }) => ids.has(official)).map(({ key }) => key);
};

const meantBy = (words: string) => keysOf(namedIn(words));

/** The allergens and traces that the words of a sheet tell of, in the order in which they do. */
export function normalizzaAllergeniDaDB(components: string[], ingredients: string, traces: string) {
  const allergeni = once([...components, ingredients].flatMap(meantBy));
  const tracce = once(traces.split(',').flatMap(meantBy)).filter((key) => !allergeni.includes(key));
  return { allergeni, tracce };
}

/** A stored sheet as the guests see it. All that it tells of counts, beside the names under which they leave something out. */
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

/** The names of the sheets of all that is in a dish. */
export const partsOf = (sheet: Record<string, unknown> | undefined) =>
  asRecords<{ id: unknown }>(sheet?.componenti_ricetta).flatMap(({ id }) => asLine(id) || []);

/** All stored sheets as the guests see them. A dish holds what its ingredients hold, whatever its own sheet says. */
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

/** What a dish holds that the guest does not eat, be it in traces. */
export const excludedOf = ({ allergeni, tracce }: SheetEntry, excluded: ReadonlySet<AllergenKey>) =>
  [...allergeni, ...tracce].filter((key) => excluded.has(key));

export const labelOf = (key: AllergenKey) =>
  DEFINIZIONE_ALLERGENI.find((definition) => definition.key === key)!.label;
