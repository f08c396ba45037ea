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

/** The station of dishes that nobody has to make: no kitchen ticket or display shows them. */
export const NO_STATION = 'nessuna';

export interface Dish {
  /** The dish's ID in the allergen catalogue. Several categories can contain the same dish. */
  id_catalogo: string;
  nome: string;
  /**
   * 0 for a dish without a price. An unreadable price is `NaN`: then the dish can only be ordered as part of a formula.
   */
  prezzo: number;
  /** The kind of dish in a formula: food, or a drink that is included in the first round. */
  tipo_ayce?: 'food' | 'bibita';
  descrizione_menu?: string;
  ingredienti_essenziali?: string[];
  componibile?: ComposedDish;
  esaurito?: boolean;
  /** Portions left. Empty means no limit. */
  scorta_limite?: number | null;
}

/** A formula is a category that is sold at a price per person. */
export interface Category {
  nome: string;
  /** Earlier names of a formula, which the orders of open tables may still contain. */
  nomi_precedenti?: string[];
  partita: Station | typeof NO_STATION;
  abilitato_asporto?: boolean | string;
  abilitato_self_order?: boolean | string;
  is_ayce?: boolean;
  prezzo_formula?: number;
  /**
   * Set if a table has already ordered this formula, and a manager has since moved it to a station that offers no
   * formulas. For this table, it stays a formula. Never stored.
   */
  goesOn?: true;
  prodotti: Dish[];
  extra?: Extra[];
}

export const menuFrom = (stored: unknown): Category[] => asEntries(stored, categoryFrom);

/** Reads a menu in order to change it. Unchanged parts are stored as they were, even if they cannot be read. */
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

/** Reads a category's switch for takeaway, or for guests' orders. Only `false` means off; older menus store text. */
export const isOffered = (isEnabled: boolean | string | undefined) => asBoolean(isEnabled) !== false;

export const isSpecial = (station: string) => station === 'speciale_1' || station === 'speciale_2';

/** A category is sold as a formula only at a special station, or at a table that has begun it. */
export const isFormula = ({ is_ayce, partita, goesOn }: Category) =>
  is_ayce === true && (isSpecial(partita) || goesOn === true);

/**
 * Whether `name` is the category's current name or an earlier one. Tables that began a formula before it was renamed
 * still use the old name.
 */
export const isCalled = ({ nome, nomi_precedenti }: Category, name: string | null | undefined) =>
  nome === name || Boolean(name && nomi_precedenti?.includes(name));

/** Finds a formula by its current name, or else by an earlier one. */
export function formulaCalled(menu: Category[], name: string | null | undefined): Category | undefined {
  const formulas = menu.filter(({ is_ayce }) => is_ayce === true);
  return formulas.find(({ nome }) => nome === name) ?? formulas.find((formula) => isCalled(formula, name));
}

/** Portions left, or `null` without a limit. An unreadable number counts as 0. */
export function stockOf({ scorta_limite }: Dish): number | null {
  const stock = asMeasure(scorta_limite) ?? null;
  return isUnknown(stock) ? 0 : stock;
}

export const isSoldOut = (dish: Dish) => dish.esaurito === true || stockOf(dish) === 0;

/** Finds a dish in the first category that contains it. */
export const dishOf = (menu: Category[], id: string) =>
  menu.flatMap(({ prodotti }) => prodotti).find(({ id_catalogo }) => id_catalogo === id);

type Ordered = Pick<OrderLine, 'is_ayce_drink_inclusa' | 'ayce_partita' | 'ayce_formula' | 'partita'> & {
  tipo_ayce?: string;
};

/**
 * The station whose kitchen display shows a dish. Older menus contain unknown stations: their dishes go to the kitchen,
 * or nobody would make them.
 */
export const boardOf = (station: string): Category['partita'] =>
  station === NO_STATION || Object.hasOwn(STATIONS, station) ? (station as Category['partita']) : 'cucina';

/** The station that makes a dish. */
export const stationOf = (...dish: Parameters<typeof storedStationOf>) => boardOf(storedStationOf(...dish));

/**
 * Returns the station that makes a dish, even if it has a printer but no kitchen display. A line that was sent stays at
 * its station even if the menu changes.
 */
export function storedStationOf(menu: Category[], id: string, line?: Ordered): string {
  if (line?.is_ayce_drink_inclusa || line?.tipo_ayce === 'bibita') return 'bar';
  const sentTo = line?.partita || line?.ayce_partita;
  if (sentTo) return sentTo;
  const formula = formulaCalled(menu, line?.ayce_formula);
  if (formula) return formula.partita;
  return stationsOf(menu).get(id) ?? 'cucina';
}

export const atStation = (line: OrderLine, menu: Category[]): OrderLine => ({
  ...line,
  partita: storedStationOf(menu, line.id, line),
});

const stationCache = new WeakMap<Category[], Map<string, string>>();

/**
 * Station by dish, from its first category. Formulas come last: a dish that is ordered by itself belongs to its other
 * category. Cached: the kitchen displays ask for every line of every order.
 */
function stationsOf(menu: Category[]): Map<string, string> {
  const stations = stationCache.get(menu) ?? new Map<string, string>();
  if (stationCache.has(menu)) return stations;
  // A formula that is switched off, or moved to another station, still has its price per person.
  const wasFormula = ({ is_ayce, prezzo_formula }: Category) => is_ayce === true || Boolean(prezzo_formula);
  const formulasLast = [...menu.filter((one) => !wasFormula(one)), ...menu.filter(wasFormula)];
  for (const { partita, prodotti } of formulasLast)
    for (const { id_catalogo, tipo_ayce } of prodotti)
      if (!stations.has(id_catalogo))
        stations.set(id_catalogo, isSpecial(partita) && tipo_ayce === 'bibita' ? 'bar' : partita);
  stationCache.set(menu, stations);
  return stations;
}

/** Thrown if a dish is sold out or has too few portions left. The message contains the reason and the dish's name. */
export class OutOfStock extends Error {
  constructor(
    readonly dish: string,
    /** Portions left, or `null` if the dish is marked as sold out or its formula has left the menu. */
    readonly left: number | null,
  ) {
    super(left === null ? `OUT_OF_STOCK|${dish}` : `INSUFFICIENT|${dish}|${left}`);
  }
}

/**
 * Subtracts sold portions from the stock, in every category that contains the dish. Returns the same object if no stock
 * changes. Sets only `scorta_limite` and `esaurito`: the access rules forbid guests to change other fields.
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

export function portionsByDish(lines: OrderLine[]): Map<string, number> {
  const portions = new Map<string, number>();
  for (const { id, qty } of lines) portions.set(id, (portions.get(id) ?? 0) + qty);
  return portions;
}
