import {
  asBoolean,
  asEntries,
  asEntry,
  asLine,
  asList,
  asMeasure,
  asName,
  asPrice,
  asStory,
  asTexts,
  changeable,
  filled,
  isUnknown,
} from '../ground/stored';
import { type ComposedDish, composedFrom } from './composed';
import { type Extra, extraFrom, extrasFrom, type OrderLine } from './order';
import { asStation, STATIONS, type Station } from './stations';

/** Where dishes are made that nobody has to be told of: nothing is printed or shown for them. */
export const NO_STATION = 'nessuna';

/** A dish that a store sells. */
export interface Dish {
  /** Its sheet in the allergen catalogue. The same one may stand in several categories. */
  id_catalogo: string;
  nome: string;
  /** 0 for a dish without a price. One that cannot be read is unknown: nobody can order the dish until it is mended. */
  prezzo: number;
  /** In a formula: food of a round, or a drink of the first one. */
  tipo_ayce?: 'food' | 'bibita';
  descrizione_menu?: string;
  ingredienti_essenziali?: string[];
  componibile?: ComposedDish;
  esaurito?: boolean;
  /** Portions left today. Without a number there is no limit. */
  scorta_limite?: number | null;
}

/** A category of the menu. One that is a formula is sold at a price per person. */
export interface Category {
  nome: string;
  /** Names of a formula that tables may have begun with. */
  nomi_precedenti?: string[];
  partita: Station | typeof NO_STATION;
  abilitato_asporto?: boolean | string;
  abilitato_self_order?: boolean | string;
  is_ayce?: boolean;
  prezzo_formula?: number;
  /** Never stored: a table has begun the formula, and goes on with it wherever its dishes are made by now. */
  goesOn?: true;
  prodotti: Dish[];
  extra?: Extra[];
}

/** The stored menu as the screens use it. */
export const menuFrom = (stored: unknown): Category[] => asEntries(stored, categoryFrom);

/** A stored menu for a change of it: what the change leaves alone stays as it is, also where it cannot be read. */
export function changeableMenu(stored: unknown) {
  const { entries, storedAs } = changeable(stored, categoryFrom, { prodotti: dishFrom, extra: extraFrom });
  return { menu: entries, storedAs };
}

function categoryFrom(stored: unknown): Category | undefined {
  const category = asEntry<Partial<Category>>(stored, {
    nomi_precedenti: asTexts,
    is_ayce: asBoolean,
    prezzo_formula: asPrice,
    extra: extrasFrom,
  });
  if (!category) return;
  return {
    ...(filled(category) as typeof category),
    nome: asName(category.nome),
    partita: (asStation(category.partita) || 'cucina') as Category['partita'],
    prodotti: asEntries(category.prodotti, dishFrom),
  };
}

function dishFrom(stored: unknown): Dish | undefined {
  const dish = asEntry<Partial<Dish>>(stored, {
    id_catalogo: asLine,
    nome: asLine,
    prezzo: asPrice,
    descrizione_menu: asStory,
    ingredienti_essenziali: asTexts,
    componibile: composedFrom,
    esaurito: asBoolean,
    scorta_limite: asMeasure,
  });
  if (!dish) return;
  return {
    ...dish,
    id_catalogo: dish.id_catalogo ?? '',
    nome: dish.nome || (dish.id_catalogo ?? ''),
    prezzo: dish.prezzo ?? 0,
  };
}

/** Older menus hold the word in place of the value. */
export const isOffered = (isEnabled: boolean | string | undefined) => asBoolean(isEnabled) !== false;

export const isSpecial = (station: string) => station === 'speciale_1' || station === 'speciale_2';

/** Whether a category's dishes are sold as a formula: only its special stations make one of it. */
export const isFormula = ({ is_ayce, partita, goesOn }: Category) =>
  is_ayce === true && (isSpecial(partita) || goesOn === true);

/** Whether a formula is meant by a name. A table keeps that with which it began. */
export const isCalled = ({ nome, nomi_precedenti }: Category, name: string | null | undefined) =>
  nome === name || Boolean(name && nomi_precedenti?.includes(name));

/** The formula that is meant by a name: another one may have been called so before. */
export function formulaCalled(menu: Category[], name: string | null | undefined): Category | undefined {
  const formulas = menu.filter(({ is_ayce }) => is_ayce === true);
  return formulas.find(({ nome }) => nome === name) ?? formulas.find((formula) => isCalled(formula, name));
}

/** Portions left today, or `null` without a limit. What cannot be read is no freedom to sell: nothing is left. */
export function stockOf({ scorta_limite }: Dish): number | null {
  const stock = asMeasure(scorta_limite) ?? null;
  return isUnknown(stock) ? 0 : stock;
}

export const isSoldOut = (dish: Dish) => dish.esaurito === true || stockOf(dish) === 0;

/** A dish as the menu has it, in the first category that holds it. */
export const dishOf = (menu: Category[], id: string) =>
  menu.flatMap(({ prodotti }) => prodotti).find(({ id_catalogo }) => id_catalogo === id);

type Ordered = Pick<OrderLine, 'is_ayce_drink_inclusa' | 'ayce_partita' | 'ayce_formula' | 'partita'> & {
  tipo_ayce?: string;
};

/**
 * The station on whose board something stands. An older menu may name one that has none: it is the kitchen's, as the menu
 * says of it, or nobody would make its dishes.
 */
export const boardOf = (station: string): Category['partita'] =>
  station === NO_STATION || Object.hasOwn(STATIONS, station) ? (station as Category['partita']) : 'cucina';

/** The station that makes a dish. */
export const stationOf = (...dish: Parameters<typeof storedStationOf>) => boardOf(storedStationOf(...dish));

/**
 * The same by its stored name: one without a board may have a printer of its own. What has been sent stays with the station
 * that got it, whatever becomes of the menu since; a line of a formula says more than the dish alone, which may stand
 * elsewhere too.
 */
export function storedStationOf(menu: Category[], id: string, line?: Ordered): string {
  if (line?.is_ayce_drink_inclusa || line?.tipo_ayce === 'bibita') return 'bar';
  const sentTo = line?.partita || line?.ayce_partita;
  if (sentTo) return sentTo;
  const formula = formulaCalled(menu, line?.ayce_formula);
  if (formula) return formula.partita;
  return stationsOf(menu).get(id) ?? 'cucina';
}

/** A line as it is sent, with its station. */
export const atStation = (line: OrderLine, menu: Category[]): OrderLine => ({
  ...line,
  partita: storedStationOf(menu, line.id, line),
});

const known = new WeakMap<Category[], Map<string, string>>();

/** The station of each dish, in the first category that holds it. The boards ask for every line of every order. */
function stationsOf(menu: Category[]): Map<string, string> {
  const stations = known.get(menu) ?? new Map<string, string>();
  if (known.has(menu)) return stations;
  for (const { partita, prodotti } of menu)
    for (const { id_catalogo, tipo_ayce } of prodotti)
      if (!stations.has(id_catalogo))
        stations.set(id_catalogo, isSpecial(partita) && tipo_ayce === 'bibita' ? 'bar' : partita);
  known.set(menu, stations);
  return stations;
}

/** Why an order is refused: its message begins with the reason, and names the dish. */
export class OutOfStock extends Error {
  constructor(
    readonly dish: string,
    /** Portions left, or `null` where the dish is marked as sold out. */
    readonly left: number | null,
  ) {
    super(left === null ? `OUT_OF_STOCK|${dish}` : `INSUFFICIENT|${dish}|${left}`);
  }
}

/**
 * The stored menu after a sale of these portions, or the same one when no stock changes. A dish that stands in two
 * categories is lowered in both. Nothing else changes: a guest's order may not touch more of the menu.
 */
export function sell(menu: Category[], portions: Map<string, number>): Category[] {
  let isLower = false;
  const lowered = (dish: Dish) => {
    const sold = portions.get(dish?.id_catalogo);
    if (!sold) return dish;
    const stock = stockOf(dish);
    if (dish.esaurito === true) throw new OutOfStock(dish.nome, null);
    if (stock === null) return dish;
    if (stock < sold) throw new OutOfStock(dish.nome, stock);
    isLower = true;
    return { ...dish, scorta_limite: stock - sold, esaurito: stock === sold };
  };
  const left = menu.map((category) =>
    category?.prodotti
      ? { ...category, prodotti: (asList(category.prodotti) as Dish[]).map(lowered) }
      : category,
  );
  return isLower ? left : menu;
}

/** How many portions of each dish these lines are. */
export function portionsByDish(lines: OrderLine[]): Map<string, number> {
  const portions = new Map<string, number>();
  for (const { id, qty } of lines) portions.set(id, (portions.get(id) ?? 0) + qty);
  return portions;
}
