import { asList, asMap } from '../ground/stored';
import { accountOf } from '../ordering/account';
import { type FormulaState, formulasAt, isDrinkOf, isFoodOf, withSeatsFor } from '../ordering/formulas';
import { counterparts, portionsOf } from '../ordering/lines';
import { atStation, type Category } from '../ordering/menu';
import {
  calledCourse,
  courseOf,
  isCourseCalled,
  lastCall,
  nextFreeCourse,
  type Order,
  type OrderLine,
  orderFrom,
} from '../ordering/order';
import { inOpenCourse, inTheKitchen, mergedFormulas } from '../ordering/sending';
import { asServed, type PickUp } from '../ordering/service-options';

export interface GuestSending extends Pick<Order, 'sala' | 'tavolo'> {
  cart: OrderLine[];
  /** The number of guests that the guest entered. Ignored if the table already has an order. */
  covers: number;
  perCover: number;
  pickUp?: PickUp;
  method: 'cassa' | 'stripe';
  /** `seats`: chosen on this phone, by formula. `prices`: per person, as the phone displayed them. */
  seats: Readonly<Record<string, number>>;
  prices?: Readonly<Record<string, number>>;
  /** Only for a large order, which is sent in parts: the lines already sent, their courses, and the lines to come. */
  before?: OrderLine[];
  courses?: Courses;
  later?: OrderLine[];
}

/** Maps the course numbers in the guest's cart to those in the table's order. */
type Courses = ReadonlyMap<number, number>;

/** How a guest's new dishes change the table's order. */
export interface GuestOrder {
  fields: Partial<Order>;
  /** The new lines, in the courses in which they will be served. */
  added: OrderLine[];
  courses: Courses;
  covers: number;
  /** How many seats this order adds to each formula. */
  seats: Record<string, number>;
}

/**
 * Adds a guest's dishes to an order. Its stored lines stay as they are, even malformed ones: only the staff may change
 * them.
 */
export function guestOrder(
  sending: GuestSending,
  menu: Category[],
  now: number,
  stored?: Record<string, unknown>,
): GuestOrder {
  const { cart, sala, tavolo, perCover, pickUp = {}, method } = sending;
  const { before = [], later = [] } = sending;
  const order = stored && orderFrom(stored);
  const covers = order?.coperti ?? sending.covers;
  const held = order ? heldBack(order, menu) : [];
  const courses = mapCourses([...cart, ...later], menu, held, order, sending.courses);
  const inItsCourse = (line: OrderLine) =>
    order ? inOpenCourse({ ...line, uscita: courses.get(courseOf(line))! }, menu, order) : line;
  const placed = cart.map((line) => atStation(inItsCourse(line), menu));
  const first = Math.min(...[...before, ...placed, ...later.map(inItsCourse)].map(courseOf));
  const isAlone = held.some((course) => course < first) && !held.includes(first);
  const moved = placed.map((line) =>
    isAlone && courseOf(line) === first ? { ...line, chiamata_sola: first } : line,
  );
  const formulas = formulasAt({
    menu,
    order,
    cart,
    covers: covers || 1,
    chosen: sending.seats,
    holdsUp: () => false,
  }).map((formula) => ({
    ...formula,
    // New seats are only sold with a dish or drink of the formula.
    postiEffettivi: isOrdered(cart, formula.nome) ? formula.postiEffettivi : formula.postiDb,
    // Charge the displayed price, even if the menu changed.
    prezzo: formula.postiDb > 0 ? formula.prezzo : (sending.prices?.[formula.nome] ?? formula.prezzo),
  }));
  const lines = [...(order?.carrello ?? []), ...moved];
  const seated = withSeatsFor(lines, formulas, covers || 1, order && asServed(order, pickUp));
  const changed = seated.filter(({ nome }) => isOrdered(cart, nome) || !order?.formula_ayce[nome]);
  const isCounted = ({ ayce_formula }: OrderLine) =>
    Boolean(ayce_formula) && before.some((line) => isFoodOf(line, ayce_formula!));
  const newRounds = cart.filter((line) => !isCounted(line));
  const formula_ayce = mergedFormulas(order?.formula_ayce, changed, newRounds);
  const seats = newSeatsOf(seated);
  const added = withSeatsStored(moved, seats);
  // The other formulas stay as stored: the access rules let only the staff correct malformed values.
  const others = Object.entries(asMap(stored?.formula_ayce) ?? {}).filter(([name]) => !isOrdered(cart, name));
  const costOf = (table: Pick<Order, 'carrello' | 'formula_ayce'>) =>
    accountOf({ sala, coperti: covers, ...table }, perCover).total;
  const totale = costOf({ carrello: lines, formula_ayce });
  const isFree = order && totale <= costOf({ carrello: order.carrello, formula_ayce: order.formula_ayce });
  const fields = {
    carrello: [...asList(stored?.carrello), ...added] as OrderLine[],
    formula_ayce: { ...formula_ayce, ...Object.fromEntries(others) },
    totale,
    operatore: '📱 Cliente QR',
    // If the new dishes are free, a paid order stays paid.
    stato_pagamento: (isFree && order?.stato_pagamento) || 'da_pagare',
    metodo_pagamento_qr: method,
    timestamp_modifica: now,
    ...(held.includes(first) ? {} : callsFor(added, first, before.length, order)),
  } satisfies Partial<Order>;
  const opening = {
    sala,
    tavolo,
    coperti: covers,
    stato: 'in_attesa',
    tipo_ordine: 'tavolo',
    timestamp_invio: now,
  } as const;
  return { fields: order ? fields : { ...opening, ...fields }, added, courses, covers, seats };
}

/**
 * Once a waiter has called a course, returns the later courses that must wait for their own call. Before that, returns
 * none.
 */
const heldBack = (order: Order, menu: Category[]) =>
  calledCourse(order) > 0
    ? inTheKitchen(order, menu)
        .map(courseOf)
        .filter((course) => !isCourseCalled(order, course))
    : [];

/**
 * Returns the table's course for each course of the guest's order. If the waiter has not called the steaks yet, the
 * guest's water may get a course of its own: otherwise, ordering it would call the steaks.
 */
function mapCourses(
  lines: OrderLine[],
  menu: Category[],
  held: number[],
  order?: Order,
  before?: Courses,
): Courses {
  const chosen = [...new Set(lines.map(courseOf))].sort((one, other) => one - other);
  if (!order) return new Map(chosen.map((course) => [course, course]));
  if (before && chosen.every((course) => before.has(course))) return before;
  const courses = new Map<number, number>();
  let last = 0;
  for (const course of chosen) {
    const its = lines.filter((line) => courseOf(line) === course);
    const open = its.map((line) => courseOf(inOpenCourse(line, menu, order)));
    const next = course === 1 ? nextFreeCourse(order) : Math.max(...open);
    const isWantedNow = last === 0 && (course === 1 || next > course);
    const isHeld = isWantedNow && held.some((other) => other <= next);
    last = Math.max(last + 1, next, ...(isHeld ? order.carrello.map((line) => courseOf(line) + 1) : []));
    courses.set(course, last);
  }
  return courses;
}

const newSeatsOf = (formulas: FormulaState[]): Record<string, number> =>
  Object.fromEntries(
    formulas.flatMap(({ nome, postiEffettivi, postiDb }) =>
      postiEffettivi > postiDb ? [[nome, postiEffettivi - postiDb]] : [],
    ),
  );

/** Stores the new seats with one order line of each formula: a guest who pays for that line also pays for the seats. */
function withSeatsStored(lines: OrderLine[], seats: Record<string, number>): OrderLine[] {
  const first = Object.keys(seats).map((name) => lines.find(({ ayce_formula }) => ayce_formula === name));
  return lines.map((line) =>
    first.includes(line) ? { ...line, posti_formula: seats[line.ayce_formula!]! } : line,
  );
}

const isOrdered = (cart: OrderLine[], formula: string) =>
  cart.some((line) => isFoodOf(line, formula) || isDrinkOf(line, formula));

/** Calls the course with the number `first`: returns the changed fields of the order. */
function callsFor(
  added: OrderLine[],
  first: number,
  arrived: number,
  order?: Order,
): Pick<Order, 'ultima_chiamata' | 'chiamate_uscite'> {
  const before = order?.chiamate_uscite ?? {};
  const wasOpen = order && (arrived === 0 || order.carrello.length > arrived);
  const portions = portionsOf(added, (line) => Boolean(wasOpen) || courseOf(line) === first);
  // `ultima_chiamata` only contains the last call. Keep the previous one in `chiamate_uscite`, so that its course stays
  // called.
  const last = order ? lastCall(order) : 0;
  const isForgotten = added.some(({ chiamata_sola }) => chiamata_sola) && last > 0 && !before[last];
  const called = isForgotten && { [last]: portionsOf(order!.carrello, (line) => courseOf(line) === last) };
  return {
    ultima_chiamata: `uscita_${first}`,
    chiamate_uscite: { ...before, ...called, [first]: (before[first] ?? 0) + portions },
  };
}

/** Removes sent portions from a cart. */
export function withoutSent(cart: OrderLine[], sent: OrderLine[]): OrderLine[] {
  const found = counterparts(cart, sent);
  return cart
    .map((line, place) => ({ ...line, qty: line.qty - (found[place]?.qty ?? 0) }))
    .filter(({ qty }) => qty > 0);
}
