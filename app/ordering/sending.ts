import { accountOf, exact } from './account';
import { withPortion } from './cart';
import { asNamedAtTable, type FormulaState, undoneFormulas, withSeatsFor } from './formulas';
import { counterparts, isSameLine, portionsOf, withoutMarks } from './lines';
import { atStation, type Category, NO_STATION, stationOf, storedStationOf } from './menu';
import {
  callsWith,
  courseOf,
  type FormulaEntry,
  isGuestOrder,
  isTakeaway,
  nextFreeCourse,
  type Order,
  type OrderLine,
  progressOf,
} from './order';
import { settledAtTill, withPayments } from './payments';
import { asServed, type PickUp } from './service-options';

/** An order in the entry dialog, with its state when the dialog was opened. */
export interface Entered extends Pick<Order, 'sala' | 'tavolo' | 'coperti' | 'carrello'> {
  opened: Pick<Order, 'carrello' | 'coperti'>;
  formulas: FormulaState[];
  perCover: number;
  pickUp?: PickUp;
}

export interface Sending extends Entered, Pick<Order, 'operatore'> {
  /** Fields of a takeaway order, such as the payment status. Not used for tables. */
  customer: Partial<Order>;
}

type Finished = Pick<Order, 'uscite_smarcate' | 'uscite_consegnate'>;

/** A dish on a station's ticket. `was`: the dish before a change, so that the kitchen finds the right one. */
export interface SlipLine extends OrderLine {
  was?: OrderLine;
}

/** The dishes that the kitchen has to make, change or cancel. */
interface KitchenNews {
  /** New dishes, to be cooked and taken from the stock. */
  added: OrderLine[];
  /** Sent dishes whose preparation, course or station has changed: the new state, with the old one in `was`. */
  changed: SlipLine[];
  removed: OrderLine[];
}

/**
 * A message to the kitchen, printed as one ticket per station. `says` marks a change or a cancellation. It is missing
 * if the kitchen has to cook the dishes.
 */
export interface Slip {
  says?: 'MODIFICA' | 'ANNULLATO';
  /** The previous name of a takeaway order, so that the kitchen finds its earlier tickets. */
  calledBefore?: string;
  lines: SlipLine[];
}

/**
 * Returns the tickets, cancellations first, so that cooks do not start on those dishes. If a dish moves to another
 * station, as when it becomes part of a formula, the previous station gets a cancellation.
 */
export function slipsOf({ added, changed, removed }: KitchenNews, menu: Category[]): Slip[] {
  const handedOn = changed.filter((line) => isAtOtherStation(line, line.was!, menu));
  const slips: Slip[] = [
    { says: 'ANNULLATO', lines: [...removed, ...handedOn.map(({ was }) => was!)] },
    { says: 'MODIFICA', lines: changed.filter((line) => !handedOn.includes(line)) },
    { lines: [...added, ...handedOn.map(({ was: _, ...line }) => line)] },
  ];
  return slips.filter(({ lines }) => lines.length > 0);
}

const isAtOtherStation = (line: OrderLine, before: OrderLine, menu: Category[]) =>
  storedStationOf(menu, line.id, line) !== storedStationOf(menu, before.id, before);

/** The order as it will be after sending, and the reason if it cannot be sent. */
export function withEntered(entered: Entered, menu: Category[], stored?: Order) {
  const { opened, pickUp = {} } = entered;
  const { formulas, lines } = asNamedAtTable(entered.formulas, entered.carrello, menu, stored);
  const merged = mergedLines(lines, opened.carrello, menu, stored);
  const { carrello, places, moved, changedTwice, ...news } = merged;
  const coperti = stored && entered.coperti === opened.coperti ? stored.coperti : entered.coperti;
  let refusal: Error | undefined = changedTwice && new ChangedTwice(changedTwice.nome);
  let formula_ayce = stored?.formula_ayce ?? {};
  if (!isTakeaway(entered)) {
    const served = stored && asServed(stored, pickUp);
    let seated = formulas;
    try {
      seated = withSeatsFor(carrello, formulas, coperti || 1, served);
    } catch (error) {
      refusal ??= error as Error;
    }
    const over = served ? undoneFormulas(served, carrello, seated) : [];
    formula_ayce = mergedFormulas(
      Object.fromEntries(Object.entries(formula_ayce).filter(([name]) => !over.includes(name))),
      seated.map((formula) => (over.includes(formula.nome) ? { ...formula, postiEffettivi: 0 } : formula)),
      news.added,
    );
  }
  const { sala } = stored ?? entered;
  return { next: { sala, coperti, carrello, formula_ayce }, places, news, moved, refusal };
}

/** The order's fields after sending, and the changes for the kitchen. */
export function orderAfterSending(sending: Sending, menu: Category[], now: number, stored?: Order) {
  const { customer, perCover } = sending;
  const { next, places, news, moved, refusal } = withEntered(sending, menu, stored);
  if (refusal) throw refusal;
  const isForTable = !isTakeaway(sending);
  const kept = withPayments(next, perCover, stored, places);
  const isPaidAlready = !isForTable && customer.stato_pagamento === 'pagato';
  const payments = isPaidAlready ? settledAtTill({ ...next, ...kept }, true, perCover) : kept;
  const { total, due, cassa, covers } = accountOf({ ...next, ...payments }, perCover);
  const order = {
    ...next,
    // For takeaway, `tavolo` contains the customer's name and time. A colleague may have changed them since.
    tavolo: (stored ?? sending).tavolo,
    ...payments,
    totale: exact(total - covers.cost),
    stato: 'in_attesa',
    operatore: stored && isGuestOrder(stored) ? stored.operatore : sending.operatore,
    stato_pagamento: due > 0 ? 'da_pagare' : cassa > 0 ? 'pagato' : (stored?.stato_pagamento ?? 'da_pagare'),
    tipo_ordine: isForTable ? 'tavolo' : 'asporto',
    timestamp_modifica: now,
    ...(!isForTable && customer),
    ...(stored
      ? callsWith(payments.carrello, stored)
      : { timestamp_invio: now, ...firstCall(next.carrello) }),
  } satisfies Partial<Order>;
  return { order, news, moved };
}

/** The kitchen starts the first course of a new order without a call by the waiter. */
function firstCall(lines: OrderLine[]) {
  const first = lines.length ? Math.min(...lines.map(courseOf)) : 1;
  return {
    ultima_chiamata: `uscita_${first}`,
    chiamate_uscite: { [first]: portionsOf(lines, (line) => courseOf(line) === first) },
  };
}

/** Thrown if somebody else has also changed the dish, or paid for it: both versions would be made and charged. */
export class ChangedTwice extends Error {
  constructor(readonly dish: string) {
    super(`CHANGED_TWICE|${dish}`);
  }
}

/**
 * Applies the waiter's changes to the stored lines, without undoing those of colleagues and guests. The lines stay in
 * the same sequence: other devices refer to their positions.
 */
export function mergedLines(
  cart: OrderLine[],
  opened: OrderLine[],
  menu: Category[],
  stored?: Pick<Order, 'carrello' | 'pagamenti'> & Finished,
): {
  carrello: OrderLine[];
  /**
   * For each line, its position in the stored order, or `undefined` if the line is new. A dish that is only prepared
   * differently is not new.
   */
  places: (number | undefined)[];
  /**
   * Portions moved to a later course, because the station has already finished the course for which they were ordered.
   */
  moved: OrderLine[];
  changedTwice?: OrderLine;
} & KitchenNews {
  const lines = stored?.carrello ?? [];
  // Lines that a guest may be paying for now: portions added to them would count as paid, too.
  const asked = new Set(stored?.pagamenti?.flatMap(({ righe }) => righe.map((place) => lines[place])));
  const isOpen = (line: OrderLine) => !line.pagato_online && !line.stato_kds && !asked.has(line);
  // Never match a paid line with an unpaid one: otherwise, moving a paid dish could mark an equal, unpaid dish as paid.
  const before = counterparts(cart, opened).map((line, position) =>
    Boolean(line?.pagato_online) === Boolean(cart[position]!.pagato_online) ? line : undefined,
  );
  const now = new Map(counterparts(opened, lines).map((line, position) => [opened[position], line]));
  const changes = new Map<OrderLine, number>();
  const prices = new Map<OrderLine, Pick<OrderLine, 'prezzo' | 'prezzo_base'>>();
  const added: OrderLine[] = [];
  const separate: OrderLine[] = [];
  const gone: OrderLine[] = [];
  const less: OrderLine[] = [];
  const paidSince: OrderLine[] = [];
  const moved: OrderLine[] = [];

  const reduceLine = (known: OrderLine, by: number) => {
    const there = now.get(known);
    // Dishes that a guest has paid meanwhile cannot be removed.
    const isPaidSince = there?.pagato_online && !known.pagato_online;
    if (isPaidSince) paidSince.push(known);
    if (there && !isPaidSince) {
      changes.set(there, -by);
      less.push({ ...there, qty: Math.min(by, there.qty) });
    }
    if (!there || isPaidSince || there.qty < by) gone.push(known);
  };
  for (const [position, line] of cart.entries()) {
    const known = before[position];
    const there = known && now.get(known);
    // The waiter has removed the dish, and ordered it again from another category: only the price changes, and the
    // kitchen makes nothing new.
    if (there && there.qty === known.qty && !there.pagato_online && !Object.is(line.prezzo, known.prezzo))
      prices.set(there, { prezzo: line.prezzo, prezzo_base: line.prezzo_base });
    const more = line.qty - (known?.qty ?? 0);
    if (known && more < 0) reduceLine(known, -more);
    if (more <= 0) continue;
    const sold = { ...(known ? withoutMarks(line) : toMakeAgain(line)), qty: more };
    const portions = inOpenCourse(atStation(sold, menu), menu, stored);
    added.push(portions);
    if (courseOf(portions) !== courseOf(line)) moved.push(portions);
    if (there && isOpen(there) && portions.uscita === courseOf(there)) changes.set(there, more);
    else separate.push(portions);
  }
  for (const line of opened) if (!before.includes(line)) reduceLine(line, line.qty);

  const portionsIn = (all: OrderLine[], { id }: OrderLine) => portionsOf(all, (line) => line.id === id);
  /** Whether a removed dish is still ordered, because a colleague only changed its preparation or course. */
  const isKept = (known: OrderLine) => portionsIn(lines, known) >= portionsIn(opened, known);

  const left = lines
    .map((was, place) => ({ was, place, qty: was.qty + (changes.get(was) ?? 0) }))
    .filter(({ qty }) => qty > 0);
  const closed = new Set<OrderLine>();
  const kept = left.map(({ was, qty }) => {
    const line = qty === was.qty && !prices.has(was) ? was : { ...was, qty, ...prices.get(was) };
    if (asked.has(was)) closed.add(line);
    return line;
  });
  const carrello = separate.reduce((cart, portion) => withPortion(cart, portion, closed), kept);
  const free = lines.flatMap((line, place) => (left.some(({ was }) => was === line) ? [] : [place]));
  const placeBefore = ({ id }: OrderLine) => {
    const found = free.findIndex((place) => lines[place]!.id === id);
    return found < 0 ? undefined : free.splice(found, 1)[0];
  };
  return {
    carrello,
    places: carrello.map((line, position) => left[position]?.place ?? placeBefore(line)),
    ...kitchenNews(
      added,
      less.filter((line) => !isCooked(line, menu, stored!)),
      menu,
    ),
    moved,
    changedTwice: gone.find(
      (known) => paidSince.includes(known) || portionsIn(added, known) > 0 || isKept(known),
    ),
  };
}

/**
 * Returns the changes for the kitchen. If portions of a dish are removed and others of the same dish added, the dish
 * counts as changed. A new price or formula alone does not concern the kitchen.
 */
function kitchenNews(more: OrderLine[], less: OrderLine[], menu: Category[]): KitchenNews {
  const left = less.map((line) => ({ ...line }));
  const news: KitchenNews = { added: [], changed: [], removed: [] };
  for (const portions of more) {
    let { qty } = portions;
    for (const before of left) {
      const same = before.id === portions.id ? Math.min(qty, before.qty) : 0;
      before.qty -= same;
      qty -= same;
      const { is_ayce_item, is_ayce_drink_inclusa } = before;
      const isMadeAlike = isSameLine({ ...portions, is_ayce_item, is_ayce_drink_inclusa }, before);
      if (same && (!isMadeAlike || isAtOtherStation(portions, before, menu)))
        news.changed.push({ ...portions, qty: same, was: { ...before, qty: same } });
    }
    if (qty) news.added.push({ ...portions, qty });
  }
  news.removed = left.filter(({ qty }) => qty > 0);
  return news;
}

/** Whether a dish is ready or served: then it can no longer be changed or cancelled. */
const isCooked = (line: OrderLine, menu: Category[], order: Finished) =>
  progressOf(line, stationOf(menu, line.id, line), order) !== 'waiting';

/** Returns the order lines that the kitchen or another station still has to prepare. */
export const inTheKitchen = (order: Order, menu: Category[]) =>
  order.carrello.filter(
    (line) => stationOf(menu, line.id, line) !== NO_STATION && !isCooked(line, menu, order),
  );

/** Lists dishes, such as "2x Pasta, 1x Lasagna". */
export const namesOf = (lines: OrderLine[]) => lines.map(({ qty, nome }) => `${qty}x ${nome}`).join(', ');

/** Removes the "ready" mark, since a changed or moved dish is made again. It stays paid. */
function toMakeAgain({ stato_kds: _ready, ...line }: OrderLine): OrderLine {
  return line;
}

/**
 * Moves an order line to the next free course if the station has already finished the line's own course. Otherwise, the
 * station would not see the line.
 */
export function inOpenCourse(line: OrderLine, menu: Category[], stored?: Finished): OrderLine {
  const course = courseOf(line);
  const finished = stored?.uscite_smarcate[stationOf(menu, line.id, line)];
  return { ...line, uscita: finished?.includes(course) ? nextFreeCourse(stored) : course };
}

/** Adds new seats to the stored formulas, at the price of the first ones. Never removes seats. */
export function mergedFormulas(
  stored: Record<string, FormulaEntry> = {},
  formulas: FormulaState[],
  added: OrderLine[],
) {
  const merged = { ...stored };
  for (const { nome, partita, prezzo, postiEffettivi } of formulas) {
    const entry = stored[nome] ?? {
      posti: 0,
      prezzo_unitario: prezzo,
      bevande_usate: 0,
      giri_inviati: 0,
      partita,
    };
    const posti = Math.max(entry.posti, postiEffettivi);
    const isRound = added.some((line) => line.is_ayce_item && line.ayce_formula === nome);
    merged[nome] = {
      ...entry,
      prezzo_unitario: (entry.posti > 0 && entry.prezzo_unitario) || prezzo,
      ...(posti > 0 && { posti, bevande_usate: posti }),
      giri_inviati: entry.giri_inviati + (isRound ? 1 : 0),
    };
  }
  return merged;
}
