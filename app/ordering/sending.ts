import { accountOf, exact } from './account';
import { withPortion } from './cart';
import { asAtTable, type FormulaState, takenBack, withSeatsFor } from './formulas';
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

/** An order as the dialog has it, and as it was when the dialog was opened. */
export interface Entered extends Pick<Order, 'sala' | 'tavolo' | 'coperti' | 'carrello'> {
  opened: Pick<Order, 'carrello' | 'coperti'>;
  formulas: FormulaState[];
  perCover: number;
  pickUp?: PickUp;
}

/** What a waiter sends. */
export interface Sending extends Entered, Pick<Order, 'operatore'> {
  /** Of a new takeaway order: what is known of its customer. */
  customer: Partial<Order>;
}

type Finished = Pick<Order, 'uscite_smarcate' | 'uscite_consegnate'>;

/** What a station reads of a dish. One that is changed says what it was before: there may be two of its name. */
export interface SlipLine extends OrderLine {
  was?: OrderLine;
}

/** What the kitchen has to know of a sending. */
interface KitchenNews {
  /** To be cooked, and taken from the stock. */
  added: OrderLine[];
  /** Ordered before, and to be made otherwise or with another course: as they are now, and as they were. */
  changed: SlipLine[];
  removed: OrderLine[];
}

/** What one station reads on one ticket. Without a word of its own it is what has to be cooked. */
export interface Slip {
  says?: 'MODIFICA' | 'ANNULLATO';
  /** What a takeaway order was called on the tickets before: another name or hour has to find them. */
  calledBefore?: string;
  lines: SlipLine[];
}

/**
 * What is dropped comes first: a cook who is told late has begun with it. Where another station makes a dish now, as one of a
 * formula, the one before has to stop.
 */
export function slipsOf({ added, changed, removed }: KitchenNews, menu: Category[]): Slip[] {
  const handedOn = changed.filter((line) => isElsewhere(line, line.was!, menu));
  const slips: Slip[] = [
    { says: 'ANNULLATO', lines: [...removed, ...handedOn.map(({ was }) => was!)] },
    { says: 'MODIFICA', lines: changed.filter((line) => !handedOn.includes(line)) },
    { lines: [...added, ...handedOn.map(({ was: _, ...line }) => line)] },
  ];
  return slips.filter(({ lines }) => lines.length > 0);
}

const isElsewhere = (line: OrderLine, before: OrderLine, menu: Category[]) =>
  storedStationOf(menu, line.id, line) !== storedStationOf(menu, before.id, before);

/** The order with what has been entered, as it stands once that is sent, and why it cannot be sent, if so. */
export function withEntered(entered: Entered, menu: Category[], stored?: Order) {
  const { opened, pickUp = {} } = entered;
  const { formulas, lines } = asAtTable(entered.formulas, entered.carrello, menu, stored);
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
    const over = served ? takenBack(served, carrello, seated) : [];
    formula_ayce = mergedFormulas(
      Object.fromEntries(Object.entries(formula_ayce).filter(([name]) => !over.includes(name))),
      seated.map((formula) => (over.includes(formula.nome) ? { ...formula, postiEffettivi: 0 } : formula)),
      news.added,
    );
  }
  const { sala } = stored ?? entered;
  return { next: { sala, coperti, carrello, formula_ayce }, places, news, moved, refusal };
}

/** Fields of the order after a sending, and what it tells the kitchen. */
export function sent(sending: Sending, menu: Category[], now: number, stored?: Order) {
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
    // The name and time of a takeaway order may have been changed since: they are what it is called by.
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

/** The first course counts as called as soon as there is an order. */
function firstCall(lines: OrderLine[]) {
  const first = lines.length ? Math.min(...lines.map(courseOf)) : 1;
  return {
    ultima_chiamata: `uscita_${first}`,
    chiamate_uscite: { [first]: portionsOf(lines, (line) => courseOf(line) === first) },
  };
}

/** Two people have changed the same dish, each in another way: both of theirs would be made and paid. */
export class ChangedTwice extends Error {
  constructor(readonly dish: string) {
    super(`CHANGED_TWICE|${dish}`);
  }
}

/**
 * The stored lines with what the waiter has changed since the dialog was opened. What colleagues and guests have added
 * meanwhile stays, and so do the marks of the kitchen and of payments. Lines keep their places, by which the kitchen
 * knows them.
 */
export function mergedLines(
  cart: OrderLine[],
  opened: OrderLine[],
  menu: Category[],
  stored?: Pick<Order, 'carrello' | 'pagamenti'> & Finished,
): {
  carrello: OrderLine[];
  /** Where the lines were before, as far as they were there: another way to make a dish takes the place of the one before. */
  places: (number | undefined)[];
  /** Portions whose course a station has finished meanwhile: they come with the next one. */
  moved: OrderLine[];
  changedTwice?: OrderLine;
} & KitchenNews {
  const lines = stored?.carrello ?? [];
  // Somebody may be paying for them at this moment: what is added would be paid with them.
  const asked = new Set(stored?.pagamenti?.flatMap(({ righe }) => righe.map((place) => lines[place])));
  const isOpen = (line: OrderLine) => !line.pagato_online && !line.stato_kds && !asked.has(line);
  // A paid dish that has taken the place of another, or left its own to one, is still the paid one.
  const before = counterparts(cart, opened).map((line, position) =>
    Boolean(line?.pagato_online) === Boolean(cart[position]!.pagato_online) ? line : undefined,
  );
  const now = new Map(counterparts(opened, lines).map((line, position) => [opened[position], line]));
  const changes = new Map<OrderLine, number>();
  const prices = new Map<OrderLine, Pick<OrderLine, 'prezzo' | 'prezzo_base'>>();
  const added: OrderLine[] = [];
  const apart: OrderLine[] = [];
  const gone: OrderLine[] = [];
  const less: OrderLine[] = [];
  const paidSince: OrderLine[] = [];
  const moved: OrderLine[] = [];

  const lower = (known: OrderLine, by: number) => {
    const there = now.get(known);
    // Nobody takes away what a guest has paid for in the meantime.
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
    // Taken out, and ordered again as another category sells it: the kitchen has made it, and the price alone is another one.
    if (there && there.qty === known.qty && !there.pagato_online && !Object.is(line.prezzo, known.prezzo))
      prices.set(there, { prezzo: line.prezzo, prezzo_base: line.prezzo_base });
    const more = line.qty - (known?.qty ?? 0);
    if (known && more < 0) lower(known, -more);
    if (more <= 0) continue;
    const sold = { ...(known ? withoutMarks(line) : toBeMade(line)), qty: more };
    const portions = inOpenCourse(atStation(sold, menu), menu, stored);
    added.push(portions);
    if (courseOf(portions) !== courseOf(line)) moved.push(portions);
    if (there && isOpen(there) && portions.uscita === courseOf(there)) changes.set(there, more);
    else apart.push(portions);
  }
  for (const line of opened) if (!before.includes(line)) lower(line, line.qty);

  const portionsIn = (all: OrderLine[], { id }: OrderLine) => portionsOf(all, (line) => line.id === id);
  /** Taken away here, while a colleague has only changed how or when it comes. */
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
  const carrello = apart.reduce((cart, portion) => withPortion(cart, portion, closed), kept);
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
 * Of the same dish as many portions less as more are a change: they are cooked already, or will be, and are made otherwise. A
 * new price is nothing to a cook, nor is a formula.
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
      if (same && (!isMadeAlike || isElsewhere(portions, before, menu)))
        news.changed.push({ ...portions, qty: same, was: { ...before, qty: same } });
    }
    if (qty) news.added.push({ ...portions, qty });
  }
  news.removed = left.filter(({ qty }) => qty > 0);
  return news;
}

/** What is ready, or on the table, can neither be changed nor dropped any more: another one is made. */
const isCooked = (line: OrderLine, menu: Category[], order: Finished) =>
  progressOf(line, stationOf(menu, line.id, line), order) !== 'waiting';

/** What the stations of an order still have to make. */
export const inTheKitchen = (order: Order, menu: Category[]) =>
  order.carrello.filter(
    (line) => stationOf(menu, line.id, line) !== NO_STATION && !isCooked(line, menu, order),
  );

/** 2x Pasta, 1x Lasagna */
export const namesOf = (lines: OrderLine[]) => lines.map(({ qty, nome }) => `${qty}x ${nome}`).join(', ');

/** A dish that comes otherwise or in another course is made anew, and stays paid. */
function toBeMade({ stato_kds: _ready, ...line }: OrderLine): OrderLine {
  return line;
}

/** A station no longer sees what is added to a course that it has finished: it goes into the next one. */
export function inOpenCourse(line: OrderLine, menu: Category[], stored?: Finished): OrderLine {
  const course = courseOf(line);
  const finished = stored?.uscite_smarcate[stationOf(menu, line.id, line)];
  return { ...line, uscita: finished?.includes(course) ? nextFreeCourse(stored) : course };
}

/**
 * Seats only grow, and cost what the first ones did. Each formula of the menu has an entry, also where nobody takes it: that one
 * follows the menu.
 */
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
