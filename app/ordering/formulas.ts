import { portionsOf } from './lines';
import { type Category, formulaCalled, isCalled, isFormula, isSpecial, OutOfStock, stationOf } from './menu';
import { type Order, type OrderLine, progressOf } from './order';

/** An all-you-can-eat formula as a table has it. */
export interface FormulaState {
  /** That of the category, unless the table has begun under an earlier one. */
  nome: string;
  partita: string;
  /** Seats that were sent, and those with what somebody has chosen on this device since. */
  postiDb: number;
  postiEffettivi: number;
  /** Per person. Seats keep the price at which they were sold. */
  prezzo: number;
  giriInviati: number;
  bevandeUsate: number;
  /** The round before is not yet on the table. */
  inAttesaConsegna: boolean;
}

interface Table {
  menu: Category[];
  /** What the table has ordered so far. */
  order: Order | null | undefined;
  /** What is ordered here and not sent yet. */
  cart?: OrderLine[];
  covers: number;
  /** Seats chosen on this device and not yet sent, by the formula's name. */
  chosen: Readonly<Record<string, number>>;
  /** Whether a line that was sent and not delivered holds up the next round of a formula. */
  holdsUp(line: OrderLine, formula: Pick<FormulaState, 'nome' | 'partita'>): boolean;
}

/** The formulas of which a table has seats. Of the others an order has an entry as well. */
const soldAt = (order: Pick<Order, 'formula_ayce'> | null | undefined) =>
  Object.entries(order?.formula_ayce ?? {}).flatMap(([name, { posti }]) => (posti > 0 ? name : []));

/**
 * The menu as a table has it: a formula that was begun there, or is being ordered, goes on also when it is switched off, or moved to
 * a station that sells none. Its dishes would cost nothing else, or be paid once more.
 */
export function menuAtTable(
  menu: Category[],
  order: Pick<Order, 'formula_ayce'> | null | undefined,
  cart: OrderLine[] = [],
): Category[] {
  const begun = [...soldAt(order), ...new Set(cart.map(({ ayce_formula }) => ayce_formula))];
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
    ? menu.map((category) => (goingOn.includes(category) ? begunFormula(category) : category))
    : menu;
}

const begunFormula = (category: Category): Category => ({
  ...category,
  is_ayce: true,
  ...(!isSpecial(category.partita) && { goesOn: true }),
});

/** The formulas of a menu at a table, brought within its covers. Seats that were sent stay. */
export function formulasAt({
  menu: offered,
  order,
  cart = [],
  covers,
  chosen,
  holdsUp,
}: Table): FormulaState[] {
  const menu = menuAtTable(offered, order, cart);
  const begun = [...soldAt(order), ...cart.map(({ ayce_formula }) => ayce_formula)];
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
  for (const formula of formulas) keepWithin(covers, formula, formulas);
  return formulas;
}

/** A formula that was renamed during the service would be charged again under its new name. */
function nameAtTable(formula: Category, begun: (string | null | undefined)[], menu: Category[]): string {
  const isOther = (name: string) => menu.some(({ nome }) => nome === name);
  const before = formula.nomi_precedenti?.findLast((name) => begun.includes(name) && !isOther(name));
  return begun.includes(formula.nome) ? formula.nome : (before ?? formula.nome);
}

/**
 * What was entered of the formulas, under the names that they have at the table: somebody else may have begun it since, before
 * or after a formula was renamed.
 */
export function asAtTable(
  formulas: FormulaState[],
  lines: OrderLine[],
  offered: Category[],
  order?: Order,
): { formulas: FormulaState[]; lines: OrderLine[] } {
  const menu = menuAtTable(offered, order, lines);
  const begun = soldAt(order);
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

/** The same formulas by their names: those of the menu, and those at the table. */
export const byNames = (formulas: FormulaState[], menu: Category[]): Record<string, FormulaState> =>
  Object.fromEntries([
    ...menu.flatMap((category) => {
      const formula = category.is_ayce === true && formulas.find(({ nome }) => isCalled(category, nome));
      return formula ? [[category.nome, formula]] : [];
    }),
    ...formulas.map((formula) => [formula.nome, formula]),
  ]);

/** A table sells no more seats than it has covers: the earlier formula gives way, and what was sent stays. */
function keepWithin(covers: number, formula: FormulaState, formulas: FormulaState[], sold = formula.postiDb) {
  formula.postiEffettivi = Math.min(formula.postiEffettivi, mostSeats(formula, formulas, covers, sold));
}

/** The formula may be made at another station by now: what was sent before is collected where it was sent to. */
const isDelivered = (line: OrderLine, station: string, order: Order) =>
  progressOf(line, line.partita || line.ayce_partita || station, order) === 'collected';

/** The dishes of a formula that are not on the table yet: they hold up its next round, on the guests' phones too. */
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
 * The formulas of which a waiter takes the last dish out, while none has come to the table: sent by mistake, they would leave seats
 * to pay that nobody could take off the bill. Where more seats were sold than dishes are taken out, somebody has taken them, and will eat.
 */
export const takenBack = (order: Order, lines: OrderLine[], formulas: FormulaState[]): string[] =>
  formulas.flatMap(({ nome, partita, postiEffettivi }) => {
    const isOf = ({ ayce_formula }: OrderLine) => ayce_formula === nome;
    const before = order.carrello.filter(isOf);
    const isOver =
      before.length > 0 && !lines.some(isOf) && !before.some((line) => isDelivered(line, partita, order));
    const sold = order.formula_ayce[nome]?.posti ?? 0;
    // One person has a dish and a drink.
    const people = Math.max(
      ...[isFoodOf, isDrinkOf].map((is) => portionsOf(before, (line) => is(line, nome))),
    );
    // Seats that are added at the same time are meant.
    return isOver && sold <= people && postiEffettivi <= sold ? nome : [];
  });

const seatsOf = (formulas: FormulaState[]) =>
  formulas.reduce((sum, { postiEffettivi }) => sum + postiEffettivi, 0);

/** So many seats the other formulas leave to one. `atLeast` are those that it has in any case. */
export const mostSeats = (
  formula: FormulaState,
  formulas: FormulaState[],
  covers: number,
  atLeast = formula.postiDb,
) => Math.max(atLeast, covers - seatsOf(formulas) + formula.postiEffettivi);

/** Covers of the table that have no formula. */
export const freeCovers = (formulas: FormulaState[], covers: number) =>
  Math.max(0, covers - seatsOf(formulas));

export const isFoodOf = (line: OrderLine, formula: string) =>
  Boolean(line.is_ayce_item) && line.ayce_formula === formula;

/** The note of an included drink, by which everybody knows it. */
export const INCLUDED_DRINK = 'Bevanda inclusa 1° giro';

export const isDrinkOf = (line: OrderLine, formula: string) =>
  Boolean(line.is_ayce_drink_inclusa) && line.ayce_formula === formula;

/** Somebody else has ordered of the same formula at this moment: for all of it the table has too few seats. */
export class FormulaIsFull extends Error {
  constructor(
    readonly formula: string,
    readonly part: 'food' | 'bibita',
    /** Portions that may still be ordered. */
    readonly left: number,
    /** Those of the table, where nobody has ordered of the formula and they alone are too few. */
    readonly covers?: number,
  ) {
    super(`FORMULA_FULL|${formula}|${left}`);
  }
}

/** What somebody else has begun at a table of formulas that whoever orders could not know of: they are no longer sold. */
const begunBeside = (formulas: FormulaState[], order?: Order): FormulaState[] =>
  soldAt(order)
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
 * The formulas with seats for all that is ordered of them: two people who order at the same moment do not see each
 * other's dishes, and a seat has one of a round, and one drink. Where no seat was sold yet, the seats rise with what both
 * have ordered, as far as the covers go. `lines` are those of the order with the new ones.
 */
export function withSeatsFor(
  lines: OrderLine[],
  formulas: FormulaState[],
  covers: number,
  order?: Order,
): FormulaState[] {
  const seated = [...formulas, ...begunBeside(formulas, order)].map((formula) => ({
    ...formula,
    postiEffettivi: Math.max(formula.postiEffettivi, order?.formula_ayce[formula.nome]?.posti ?? 0),
  }));
  // Somebody else may have taken seats of another formula, or lowered the covers.
  for (const formula of seated)
    keepWithin(covers, formula, seated, order?.formula_ayce[formula.nome]?.posti ?? 0);
  const before = order?.carrello ?? [];
  const isUnsold = ({ ayce_formula: name }: OrderLine) =>
    Boolean(name) &&
    !seated.some(({ nome }) => nome === name) &&
    portionsOf(lines, ({ ayce_formula }) => ayce_formula === name) >
      portionsOf(before, ({ ayce_formula }) => ayce_formula === name);
  // The formula has left the menu: nobody could say what its seats cost.
  const gone = lines.find(isUnsold);
  if (gone) throw new OutOfStock(gone.nome, null);
  for (const formula of seated) {
    const { nome, partita, postiDb, postiEffettivi } = formula;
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
