import { portionsOf } from './lines';
import { type Category, formulaCalled, isCalled, isFormula, isSpecial, OutOfStock, stationOf } from './menu';
import { type Order, type OrderLine, progressOf } from './order';

/** An all-you-can-eat formula (a set menu sold per person) at one table. */
export interface FormulaState {
  /** The category's name. If it changes, a table that has begun the formula keeps the old one. */
  nome: string;
  partita: string;
  /** `postiDb`: seats already sent. `postiEffettivi`: these, and the seats chosen on this device but not sent yet. */
  postiDb: number;
  postiEffettivi: number;
  /** Price per person. If the price changes, a table that already has seats keeps the old one. */
  prezzo: number;
  giriInviati: number;
  bevandeUsate: number;
  /** Whether the formula's previous round is not served yet. */
  inAttesaConsegna: boolean;
}

interface Table {
  menu: Category[];
  /** What the table has ordered so far. */
  order: Order | null | undefined;
  /** The lines in the cart. At the till, they include dishes that were already sent. */
  cart?: OrderLine[];
  covers: number;
  /** Seats chosen on this device, by formula name. The numbers include seats that are already sent. */
  chosen: Readonly<Record<string, number>>;
  /** Whether the formula's next round has to wait until this line is served. */
  holdsUp(line: OrderLine, formula: Pick<FormulaState, 'nome' | 'partita'>): boolean;
}

/** Names of the formulas in which guests at this table have seats. An order can also list formulas without seats. */
const formulasWithSeats = (order: Pick<Order, 'formula_ayce'> | null | undefined) =>
  Object.entries(order?.formula_ayce ?? {}).flatMap(([name, { posti }]) => (posti > 0 ? name : []));

/**
 * The menu for one table. It keeps the formulas that the table has begun or is ordering, even if they are no longer on
 * sale: otherwise, their dishes would have the wrong price.
 */
export function menuAtTable(
  menu: Category[],
  order: Pick<Order, 'formula_ayce'> | null | undefined,
  cart: OrderLine[] = [],
): Category[] {
  const begun = [...formulasWithSeats(order), ...new Set(cart.map(({ ayce_formula }) => ayce_formula))];
  const onSale = menu.filter(isFormula);
  const goingOn = menu.filter(
    (category) =>
      !isFormula(category) &&
      Boolean(category.prezzo_formula) &&
      begun.some((name) => {
        const sold = formulaCalled(onSale, name);
        return category.nome === name ? sold?.nome !== name : !sold && isCalled(category, name);
      }),
  );
  return goingOn.length
    ? menu.map((category) => (goingOn.includes(category) ? asBegunFormula(category) : category))
    : menu;
}

const asBegunFormula = (category: Category): Category => ({
  ...category,
  is_ayce: true,
  ...(!isSpecial(category.partita) && { goesOn: true }),
});

/** The formulas at a table. New seats are limited to the number of guests, but seats already sent are never removed. */
export function formulasAt({
  menu: offered,
  order,
  cart = [],
  covers,
  chosen,
  holdsUp,
}: Table): FormulaState[] {
  const menu = menuAtTable(offered, order, cart);
  const begun = [...formulasWithSeats(order), ...cart.map(({ ayce_formula }) => ayce_formula)];
  const formulas = menu
    .filter(({ is_ayce }) => is_ayce === true)
    .map((category): FormulaState => {
      const { partita, prezzo_formula = 0 } = category;
      const nome = nameAtTable(category, begun, menu);
      const sent = order?.formula_ayce[nome];
      const postiDb = sent?.posti ?? 0;
      const isWaitingFor = (line: OrderLine) =>
        !isDelivered(line, partita, order!) && holdsUp(line, { nome, partita });
      return {
        nome,
        partita,
        postiDb,
        postiEffettivi: Math.max(postiDb, chosen[nome] ?? 0),
        prezzo: (postiDb > 0 && sent?.prezzo_unitario) || prezzo_formula,
        giriInviati: sent?.giri_inviati ?? 0,
        bevandeUsate: sent?.bevande_usate ?? 0,
        inAttesaConsegna: order?.carrello.some(isWaitingFor) ?? false,
      };
    });
  for (const formula of formulas) limitSeats(covers, formula, formulas);
  return formulas;
}

/** A renamed formula keeps its old name at the table: otherwise it would be charged again. */
function nameAtTable(formula: Category, begun: (string | null | undefined)[], menu: Category[]): string {
  const isOther = (name: string) => menu.some(({ nome }) => nome === name);
  const before = formula.nomi_precedenti?.findLast((name) => begun.includes(name) && !isOther(name));
  return begun.includes(formula.nome) ? formula.nome : (before ?? formula.nome);
}

/**
 * Replaces formula names by those that the table already uses: another device may have ordered under an older or newer
 * name.
 */
export function asNamedAtTable(
  formulas: FormulaState[],
  lines: OrderLine[],
  offered: Category[],
  order?: Order,
): { formulas: FormulaState[]; lines: OrderLine[] } {
  const menu = menuAtTable(offered, order, lines);
  const begun = formulasWithSeats(order);
  const names = new Map(
    formulas.map(({ nome }) => {
      const category = formulaCalled(menu, nome);
      return [nome, category && !begun.includes(nome) ? nameAtTable(category, begun, menu) : nome];
    }),
  );
  if ([...names].every(([entered, known]) => entered === known)) return { formulas, lines };
  return {
    formulas: formulas.map((formula) => ({ ...formula, nome: names.get(formula.nome)! })),
    lines: lines.map((line) => {
      const known = line.ayce_formula && names.get(line.ayce_formula);
      return known ? { ...line, ayce_formula: known } : line;
    }),
  };
}

/** Indexes formulas by their names on the menu and at the table. */
export const byNames = (formulas: FormulaState[], menu: Category[]): Record<string, FormulaState> =>
  Object.fromEntries([
    ...menu.flatMap((category) => {
      const formula = category.is_ayce === true && formulas.find(({ nome }) => isCalled(category, nome));
      return formula ? [[category.nome, formula]] : [];
    }),
    ...formulas.map((formula) => [formula.nome, formula]),
  ]);

/** Limits a formula's seats to the guests who have no seat in another formula. Seats that were already ordered stay. */
function limitSeats(covers: number, formula: FormulaState, formulas: FormulaState[], sold = formula.postiDb) {
  formula.postiEffettivi = Math.min(formula.postiEffettivi, mostSeats(formula, formulas, covers, sold));
}

/**
 * Whether an order line was served. Checks the station that got the line, even if the formula has moved to another
 * station since.
 */
const isDelivered = (line: OrderLine, station: string, order: Order) =>
  progressOf(line, line.partita || line.ayce_partita || station, order) === 'collected';

/** The formula's dishes that are not served yet. They delay its next round, also on the guests' phones. */
export const roundUnderWay = (
  order: Order,
  { nome, partita }: Pick<FormulaState, 'nome' | 'partita'>,
  menu: Category[],
) =>
  order.carrello.filter(
    (line) =>
      !line.is_ayce_drink_inclusa &&
      (line.ayce_formula ? line.ayce_formula === nome : stationOf(menu, line.id, line) === partita) &&
      !isDelivered(line, partita, order),
  );

/**
 * Returns the formulas that were ordered by mistake. A waiter has removed all their dishes, and none was served yet. So
 * their seats must be removed from the bill, too.
 */
export const undoneFormulas = (order: Order, lines: OrderLine[], formulas: FormulaState[]): string[] =>
  formulas.flatMap(({ nome, partita, postiEffettivi }) => {
    const isOf = ({ ayce_formula }: OrderLine) => ayce_formula === nome;
    const before = order.carrello.filter(isOf);
    const isOver =
      before.length > 0 && !lines.some(isOf) && !before.some((line) => isDelivered(line, partita, order));
    const sold = order.formula_ayce[nome]?.posti ?? 0;
    // How many guests had ordered: each gets one dish and one drink. If the formula has more seats than that, they were
    // added on purpose.
    const people = Math.max(
      ...[isFoodOf, isDrinkOf].map((is) => portionsOf(before, (line) => is(line, nome))),
    );
    // If the waiter has added seats in the same change, the formula was not ordered by mistake.
    return isOver && sold <= people && postiEffettivi <= sold ? nome : [];
  });

const seatsOf = (formulas: FormulaState[]) =>
  formulas.reduce((sum, { postiEffettivi }) => sum + postiEffettivi, 0);

/** How many seats a formula can have: one for each guest without a seat in another formula, but at least `atLeast`. */
export const mostSeats = (
  formula: FormulaState,
  formulas: FormulaState[],
  covers: number,
  atLeast = formula.postiDb,
) => Math.max(atLeast, covers - seatsOf(formulas) + formula.postiEffettivi);

/** The number of guests at a table who have no seat in a formula. */
export const freeCovers = (formulas: FormulaState[], covers: number) =>
  Math.max(0, covers - seatsOf(formulas));

export const isFoodOf = (line: OrderLine, formula: string) =>
  Boolean(line.is_ayce_item) && line.ayce_formula === formula;

/** The note by which staff recognise an included drink. */
export const INCLUDED_DRINK = 'Bevanda inclusa 1° giro';

export const isDrinkOf = (line: OrderLine, formula: string) =>
  Boolean(line.is_ayce_drink_inclusa) && line.ayce_formula === formula;

/** Thrown if a formula has too few seats, as when two people order from it at the same time. */
export class FormulaIsFull extends Error {
  constructor(
    readonly formula: string,
    readonly part: 'food' | 'bibita',
    /** Portions that may still be ordered. */
    readonly left: number,
    /** The number of guests at the table. Missing if earlier portions already use some of the formula's seats. */
    readonly covers?: number,
  ) {
    super(`FORMULA_FULL|${formula}|${left}`);
  }
}

/** Formulas that another device has begun at the table, and that this device does not know. */
const begunElsewhere = (formulas: FormulaState[], order?: Order): FormulaState[] =>
  formulasWithSeats(order)
    .filter((name) => !formulas.some(({ nome }) => nome === name))
    .map((nome) => {
      const entry = order!.formula_ayce[nome]!;
      return {
        nome,
        partita: entry.partita,
        postiDb: entry.posti,
        postiEffettivi: entry.posti,
        prezzo: entry.prezzo_unitario,
        giriInviati: entry.giri_inviati,
        bevandeUsate: entry.bevande_usate,
        inAttesaConsegna: false,
      };
    });

/**
 * Checks that the formulas have enough seats for all dishes, since two people may order at the same time. `lines` are
 * the stored lines with the new ones.
 */
export function withSeatsFor(
  lines: OrderLine[],
  formulas: FormulaState[],
  covers: number,
  order?: Order,
): FormulaState[] {
  const seated = [...formulas, ...begunElsewhere(formulas, order)].map((formula) => ({
    ...formula,
    postiEffettivi: Math.max(formula.postiEffettivi, order?.formula_ayce[formula.nome]?.posti ?? 0),
  }));
  // Meanwhile, another device may have sold seats of another formula, or lowered the number of guests at the table.
  for (const formula of seated)
    limitSeats(covers, formula, seated, order?.formula_ayce[formula.nome]?.posti ?? 0);
  const before = order?.carrello ?? [];
  const isUnsold = ({ ayce_formula: name }: OrderLine) =>
    Boolean(name) &&
    !seated.some(({ nome }) => nome === name) &&
    portionsOf(lines, ({ ayce_formula }) => ayce_formula === name) >
      portionsOf(before, ({ ayce_formula }) => ayce_formula === name);
  // The formula has left the menu, so its price is unknown.
  const gone = lines.find(isUnsold);
  if (gone) throw new OutOfStock(gone.nome, null);
  for (const formula of seated) {
    const { nome, partita, postiDb, postiEffettivi } = formula;
    // If this device knows of no seats that the table has in this formula, the new dishes may add some: at most one for
    // each guest without a seat in another formula.
    const most = postiDb ? postiEffettivi : mostSeats(formula, seated, covers, postiEffettivi);
    const isFood = (line: OrderLine) => isFoodOf(line, nome);
    const isDrink = (line: OrderLine) => isDrinkOf(line, nome);
    const isOnItsWay = (line: OrderLine) => isFood(line) && !isDelivered(line, partita, order!);
    const drinks = Math.min(portionsOf(before, isDrink), order?.formula_ayce[nome]?.bevande_usate ?? 0);
    for (const [part, counts, taken] of [
      ['food', isFood, portionsOf(before, isOnItsWay)],
      ['bibita', isDrink, drinks],
    ] as const) {
      const more = portionsOf(lines, counts) - portionsOf(before, counts);
      if (more <= 0) continue;
      if (taken + more > most)
        throw new FormulaIsFull(nome, part, Math.max(0, most - taken), taken > 0 ? undefined : covers);
      formula.postiEffettivi = Math.max(formula.postiEffettivi, taken + more);
    }
  }
  return seated;
}
