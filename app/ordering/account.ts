import {
  type Checkout,
  type FormulaEntry,
  isTakeaway,
  type Money,
  type Order,
  type OrderLine,
  type Takings,
} from './order';

// The account of an order: its total, payments and what is owed. The guests' phones, the till, the table map, the
// printed bill and the archive take these figures from here.

/** Amounts are compared in whole cents, since sums of decimals have rounding errors. */
export const inCents = (euros: number) => Math.round(euros * 100);

/** Rounds to whole cents. */
export const exact = (euros: number) => inCents(euros) / 100;

export const sumOf = <T>(things: T[], amount: (thing: T) => number) =>
  exact(things.reduce((sum, thing) => sum + amount(thing), 0));

/** An item of the bill, in euros. */
export interface Charge extends Money {
  cost: number;
  owed: number;
}

export interface SeatCharge extends Charge {
  nome: string;
  posti: number;
  prezzo: number;
}

export interface Account extends Money {
  /** Costs and payments of the lines, in the order of `carrello`. */
  lines: Charge[];
  /** The seats of each formula, with their cost and payments. Formulas that cost nothing are left out. */
  seats: SeatCharge[];
  covers: Charge & { coperti: number; perCover: number };
  total: number;
  due: number;
  /** Money that pays for no item, as after a dish was removed or paid twice. Negative if a phone paid too little. */
  credit: Money;
  /** What was paid beyond the total, and has to be refunded. */
  surplus: number;
  isPaid: boolean;
}

/** The fields of an order from which `accountOf` computes what is paid and what is due. */
export type BillableOrder = Pick<Order, 'sala' | 'coperti' | 'carrello' | 'formula_ayce'> &
  Partial<Pick<Order, 'stato_pagamento' | 'pagamenti' | 'pagamenti_ricevuti' | 'incassato'>>;

/** Lines without a readable price are free. */
const costOfLine = ({ prezzo, qty }: Pick<OrderLine, 'prezzo' | 'qty'>) =>
  prezzo > 0 ? exact(prezzo * qty) : 0;

export const costOfLines = (lines: Pick<OrderLine, 'prezzo' | 'qty'>[]) => sumOf(lines, costOfLine);

const costOf = ({ posti, prezzo_unitario }: FormulaEntry) =>
  posti > 0 && prezzo_unitario > 0 ? exact(posti * prezzo_unitario) : 0;

/** If the payment service only marks an item as paid, without an amount, the item counts as paid in full. */
const ALL_REMAINING = Number.POSITIVE_INFINITY;

export function accountOf(order: BillableOrder, perCover: number): Account {
  const { carrello, formula_ayce, incassato } = order;
  const isForTable = !isTakeaway(order);
  const paid = paidCheckouts(order);
  const receipts = newReceipts(order);
  const receiptOf = ({ quando }: Checkout) => receipts.get(String(quando));
  // If the order is marked as paid at the till, but no amount is stored, everything counts as paid.
  const isSettled = order.stato_pagamento === 'pagato' && !(incassato && cashIn(incassato) > 0);

  let paidTwice = 0;
  const charge = (cost: number, recorded: Partial<Money> = {}, newlyPaid = 0): Charge => {
    const { online: before = 0, cassa: settled = 0 } = recorded;
    const left = Math.max(0, exact(cost - before - settled));
    const online = exact(before + Math.min(left, newlyPaid));
    if (newlyPaid < ALL_REMAINING) paidTwice += Math.max(0, newlyPaid - left);
    const missing = Math.max(0, exact(cost - online - settled));
    return isSettled
      ? { cost, online, cassa: exact(settled + missing), owed: 0 }
      : { cost, online, cassa: settled, owed: missing };
  };

  /** The line's cost minus what had been paid for it when the staff last saved the order. */
  const unrecordedCostOf = (place: number) => {
    const { online, cassa } = incassato?.righe[place] ?? { online: 0, cassa: 0 };
    return carrello[place] ? Math.max(0, exact(costOfLine(carrello[place]) - online - cassa)) : 0;
  };
  const lines = carrello.map((line, place) => {
    const paying = paid.filter(({ righe }) => righe.includes(place));
    // `pagato_online` cannot show that a line was paid twice, but receipts can be counted.
    const times = paying.filter(receiptOf).length;
    const newlyPaid = times
      ? times * unrecordedCostOf(place)
      : line.pagato_online || paying.length
        ? ALL_REMAINING
        : 0;
    return charge(costOfLine(line), incassato?.righe[place], newlyPaid);
  });
  const seats = Object.entries(isForTable ? formula_ayce : {})
    .filter(([, entry]) => costOf(entry) > 0)
    .map(([nome, entry]) => ({
      nome,
      posti: entry.posti,
      prezzo: entry.prezzo_unitario,
      ...charge(costOf(entry), incassato?.formule[nome], paidSince(nome, order, paid)),
    }));
  const coperti = isForTable ? order.coperti : 0;
  const isPaidWithoutCheckout =
    !incassato && !order.pagamenti?.length && carrello.some(({ pagato_online }) => pagato_online);
  const covers = {
    coperti,
    perCover,
    ...charge(
      exact(coperti * perCover),
      incassato?.coperti,
      isPaidWithoutCheckout ? ALL_REMAINING : sumOf(paid, (one) => Math.min(one.coperti, coperti * perCover)),
    ),
  };

  /** What a checkout's items cost. A phone can write a lower `importo`, and then pays only that. */
  const claimOf = ({ righe, formule, coperti: asked }: Checkout) =>
    sumOf([...new Set(righe)], unrecordedCostOf) +
    sumOf(seats, ({ nome, cost }) => Math.min(formule[nome]?.importo ?? 0, cost)) +
    Math.min(asked, covers.cost);
  /** What a checkout paid beyond the cost of its items. Negative if it used a credit, or paid too little. */
  const excessOf = (one: Checkout) => {
    const claim = claimOf(one);
    const asked = claim - one.credito;
    const came = receiptOf(one) ?? Math.min(asked, one.importo);
    return (isSettled ? Math.max(asked, came) : came) - claim;
  };
  const known = new Set(paid.map(({ quando }) => String(quando)));
  const unexplained = [...receipts].filter(([id]) => !known.has(id));

  const charges = [...lines, ...seats, covers];
  const credit = {
    online: exact(
      (incassato?.credito.online ?? 0) +
        paidTwice +
        sumOf(paid, excessOf) +
        sumOf(unexplained, ([, importo]) => importo),
    ),
    cassa: incassato?.credito.cassa ?? 0,
  };
  const total = sumOf(charges, ({ cost }) => cost);
  const online = exact(credit.online + sumOf(charges, (one) => one.online));
  const cassa = exact(credit.cassa + sumOf(charges, (one) => one.cassa));
  const balance = exact(total - online - cassa);
  return {
    lines,
    seats,
    covers,
    credit,
    total,
    online,
    cassa,
    due: Math.max(0, balance),
    surplus: Math.max(0, -balance),
    isPaid: balance <= 0 && (order.stato_pagamento === 'pagato' || online + cassa > 0),
  };
}

const cashIn = ({ righe, formule, coperti, credito }: Takings) =>
  sumOf([...righe, ...Object.values(formule), coperti, credito], ({ cassa }) => cassa);

/** Amounts that the payment service has received since the staff last saved the order, by checkout. */
export const newReceipts = ({ pagamenti_ricevuti = [], incassato }: BillableOrder) =>
  new Map(
    pagamenti_ricevuti
      .filter(({ pagamento }) => !incassato?.contati?.includes(pagamento))
      .map(({ pagamento, importo }) => [pagamento, importo]),
  );

/**
 * Returns the paid checkouts: those with a receipt, and those that best match the lines and formulas marked as paid.
 * Some payment services write no receipts.
 */
export function paidCheckouts(order: BillableOrder): Checkout[] {
  const { carrello, formula_ayce, pagamenti = [] } = order;
  const isMarked = (place: number) => Boolean(carrello[place]?.pagato_online);
  // Each receipt proves only one checkout as paid, even if a phone has given two checkouts the same ID (`quando`).
  const paid = new Set(
    [...newReceipts(order).keys()].flatMap(
      (id) => pagamenti.find(({ quando }) => String(quando) === id) ?? [],
    ),
  );
  const explained = new Set([...paid].flatMap(({ righe }) => righe));
  const latest = pagamenti.toReversed();
  for (const among of [latest.filter(({ righe }) => righe.every(isMarked)), latest])
    for (const checkout of among) {
      const own = checkout.righe.filter((place) => isMarked(place) && !explained.has(place));
      if (own.length) paid.add(checkout);
      for (const place of own) explained.add(place);
    }
  for (const [nome, { pagato_online }] of Object.entries(formula_ayce)) {
    // If the formula was already marked as paid when a checkout began, that checkout has not caused the mark.
    const asking = latest.filter(({ formule }) => formule[nome]?.segnata === false);
    if (!pagato_online || asking.some((checkout) => paid.has(checkout))) continue;
    const [last] = [...asking.filter(({ righe }) => righe.length === 0), ...asking];
    if (last) paid.add(last);
  }
  return pagamenti.filter((checkout) => paid.has(checkout));
}

/**
 * Returns what was paid online for a formula's seats since the staff last saved the order. If no checkout includes such
 * seats, the amount is derived from what is marked as paid.
 */
function paidSince(nome: string, order: BillableOrder, paid: Checkout[]): number {
  const { carrello, formula_ayce, incassato, pagamenti = [] } = order;
  const entry = formula_ayce[nome]!;
  if (pagamenti.some(({ formule }) => Object.hasOwn(formule, nome)))
    return sumOf(paid, ({ formule }) => Math.min(formule[nome]?.importo ?? 0, costOf(entry)));
  const isNewlyMarked =
    (entry.pagato_online && !incassato?.formule[nome]?.segnato) ||
    carrello.some(
      ({ ayce_formula, pagato_online }, place) =>
        ayce_formula === nome &&
        pagato_online &&
        !incassato?.righe[place]?.segnato &&
        !paid.some(({ righe }) => righe.includes(place)),
    );
  if (!isNewlyMarked) return 0;
  const owed = carrello
    .filter(({ ayce_formula, pagato_online }) => ayce_formula === nome && !pagato_online)
    .reduce((sum, { posti_formula = 0 }) => sum + posti_formula, 0);
  const recorded = incassato?.formule[nome];
  return Math.max(
    0,
    (entry.posti - owed) * entry.prezzo_unitario - (recorded?.online ?? 0) - (recorded?.cassa ?? 0),
  );
}
