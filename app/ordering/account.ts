import {
  type Checkout,
  type FormulaEntry,
  isTakeaway,
  type Money,
  type Order,
  type OrderLine,
  type Takings,
} from './order';

// The account of an order: what was had, what of it is paid, and what is owed. The guests' phones, the till, the map, the
// paper and the archive show what stands here, and add nothing up themselves.

/** Amounts are compared as whole cents: sums of decimals leave a residue that nobody owes. */
export const inCents = (euros: number) => Math.round(euros * 100);

/** An amount without that residue. */
export const exact = (euros: number) => inCents(euros) / 100;

export const sumOf = <T>(things: T[], amount: (thing: T) => number) =>
  exact(things.reduce((sum, thing) => sum + amount(thing), 0));

/** Something that is paid for, in euros. */
export interface Charge extends Money {
  cost: number;
  /** What is still missing. */
  owed: number;
}

export interface SeatCharge extends Charge {
  nome: string;
  posti: number;
  prezzo: number;
}

export interface Account extends Money {
  /** One for each line of the order, in its place. */
  lines: Charge[];
  /** The formulas that cost something. */
  seats: SeatCharge[];
  covers: Charge & { coperti: number; perCover: number };
  total: number;
  due: number;
  /** Paid for what was taken away since, or a second time. */
  credit: Money;
  /** What of it is for nothing else: it is given back. */
  surplus: number;
  isPaid: boolean;
}

/** What the account is made from. */
export type Billed = Pick<Order, 'sala' | 'coperti' | 'carrello' | 'formula_ayce'> &
  Partial<Pick<Order, 'stato_pagamento' | 'pagamenti' | 'pagamenti_ricevuti' | 'incassato'>>;

/** What a line costs. One without a price is free. */
const costOfLine = ({ prezzo, qty }: Pick<OrderLine, 'prezzo' | 'qty'>) =>
  prezzo > 0 ? exact(prezzo * qty) : 0;

export const costOfLines = (lines: Pick<OrderLine, 'prezzo' | 'qty'>[]) => sumOf(lines, costOfLine);

const costOf = ({ posti, prezzo_unitario }: FormulaEntry) =>
  posti > 0 && prezzo_unitario > 0 ? exact(posti * prezzo_unitario) : 0;

/** All that is left of a cost: a mark of the payment service says that, and no amount. */
const THE_REST = Number.POSITIVE_INFINITY;

export function accountOf(order: Billed, perCover: number): Account {
  const { carrello, formula_ayce, incassato } = order;
  const isForTable = !isTakeaway(order);
  const arrived = arrivedCheckouts(order);
  const receipts = newReceipts(order);
  const receiptOf = ({ quando }: Checkout) => receipts.get(String(quando));
  // The amount that was paid at the till is stored. Where it is missing, it was all.
  const isSettled = order.stato_pagamento === 'pagato' && !(incassato && cashIn(incassato) > 0);

  let twice = 0;
  const charge = (cost: number, kept: Partial<Money> = {}, since = 0): Charge => {
    const { online: before = 0, cassa: settled = 0 } = kept;
    const left = Math.max(0, exact(cost - before - settled));
    const online = exact(before + Math.min(left, since));
    if (since < THE_REST) twice += Math.max(0, since - left);
    const missing = Math.max(0, exact(cost - online - settled));
    return isSettled
      ? { cost, online, cassa: exact(settled + missing), owed: 0 }
      : { cost, online, cassa: settled, owed: missing };
  };

  /** What a line costs beyond what was paid for it when the staff wrote the order last. */
  const leftOf = (place: number) => {
    const { online, cassa } = incassato?.righe[place] ?? { online: 0, cassa: 0 };
    return carrello[place] ? Math.max(0, exact(costOfLine(carrello[place]) - online - cassa)) : 0;
  };
  const lines = carrello.map((line, place) => {
    const paying = arrived.filter(({ righe }) => righe.includes(place));
    // A mark looks the same however often somebody has paid for it. Receipts can be counted.
    const times = paying.filter(receiptOf).length;
    const since = times ? times * leftOf(place) : line.pagato_online || paying.length ? THE_REST : 0;
    return charge(costOfLine(line), incassato?.righe[place], since);
  });
  const seats = Object.entries(isForTable ? formula_ayce : {})
    .filter(([, entry]) => costOf(entry) > 0)
    .map(([nome, entry]) => ({
      nome,
      posti: entry.posti,
      prezzo: entry.prezzo_unitario,
      ...charge(costOf(entry), incassato?.formule[nome], paidSince(nome, order, arrived)),
    }));
  const coperti = isForTable ? order.coperti : 0;
  const isPaidUnasked =
    !incassato && !order.pagamenti?.length && carrello.some(({ pagato_online }) => pagato_online);
  const covers = {
    coperti,
    perCover,
    ...charge(
      exact(coperti * perCover),
      incassato?.coperti,
      isPaidUnasked ? THE_REST : sumOf(arrived, (one) => Math.min(one.coperti, coperti * perCover)),
    ),
  };

  /** A phone may note any amount, and is charged that: what is marked for it is paid with no more. */
  const claimOf = ({ righe, formule, coperti: asked }: Checkout) =>
    sumOf([...new Set(righe)], leftOf) +
    sumOf(seats, ({ nome, cost }) => Math.min(formule[nome]?.importo ?? 0, cost)) +
    Math.min(asked, covers.cost);
  /** What came with a checkout beyond what it has asked for. Below zero it has used what was left of another. */
  const beyond = (one: Checkout) => {
    const claim = claimOf(one);
    const asked = claim - one.credito;
    const came = receiptOf(one) ?? Math.min(asked, one.importo);
    return (isSettled ? Math.max(asked, came) : came) - claim;
  };
  const known = new Set(arrived.map(({ quando }) => String(quando)));
  const unexplained = [...receipts].filter(([id]) => !known.has(id));

  const charges = [...lines, ...seats, covers];
  const credit = {
    online: exact(
      (incassato?.credito.online ?? 0) +
        twice +
        sumOf(arrived, beyond) +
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

/** What the payment service has received since the staff have last written the order, by the checkout that it was for. */
export const newReceipts = ({ pagamenti_ricevuti = [], incassato }: Billed) =>
  new Map(
    pagamenti_ricevuti
      .filter(({ pagamento }) => !incassato?.contati?.includes(pagamento))
      .map(({ pagamento, importo }) => [pagamento, importo]),
  );

/**
 * The checkouts that were paid: those with a receipt. Of a service that writes none, those of which a line is marked. Where
 * several have asked for the same line, the last of which all is marked has paid for it. One whose dishes cost nothing may be
 * known by its formula alone.
 */
export function arrivedCheckouts(order: Billed): Checkout[] {
  const { carrello, formula_ayce, pagamenti = [] } = order;
  const isMarked = (place: number) => Boolean(carrello[place]?.pagato_online);
  // Each receipt is for one: a phone may note another under the same moment.
  const arrived = new Set(
    [...newReceipts(order).keys()].flatMap(
      (id) => pagamenti.find(({ quando }) => String(quando) === id) ?? [],
    ),
  );
  const explained = new Set([...arrived].flatMap(({ righe }) => righe));
  const latest = pagamenti.toReversed();
  for (const among of [latest.filter(({ righe }) => righe.every(isMarked)), latest])
    for (const checkout of among) {
      const own = checkout.righe.filter((place) => isMarked(place) && !explained.has(place));
      if (own.length) arrived.add(checkout);
      for (const place of own) explained.add(place);
    }
  for (const [nome, { pagato_online }] of Object.entries(formula_ayce)) {
    // Whoever has asked for it when it was marked already has not had it marked.
    const asking = latest.filter(({ formule }) => formule[nome]?.segnata === false);
    if (!pagato_online || asking.some((checkout) => arrived.has(checkout))) continue;
    const [last] = [...asking.filter(({ righe }) => righe.length === 0), ...asking];
    if (last) arrived.add(last);
  }
  return pagamenti.filter((checkout) => arrived.has(checkout));
}

/**
 * What was paid for the seats of a formula since the staff have last written the order. Where no checkout has asked for them,
 * the mark of the formula or of one of its dishes says that all are paid, but those that came with a dish that is not.
 */
function paidSince(nome: string, order: Billed, arrived: Checkout[]): number {
  const { carrello, formula_ayce, incassato, pagamenti = [] } = order;
  const entry = formula_ayce[nome]!;
  if (pagamenti.some(({ formule }) => Object.hasOwn(formule, nome)))
    return sumOf(arrived, ({ formule }) => Math.min(formule[nome]?.importo ?? 0, costOf(entry)));
  const isNewlyMarked =
    (entry.pagato_online && !incassato?.formule[nome]?.segnato) ||
    carrello.some(
      ({ ayce_formula, pagato_online }, place) =>
        ayce_formula === nome &&
        pagato_online &&
        !incassato?.righe[place]?.segnato &&
        !arrived.some(({ righe }) => righe.includes(place)),
    );
  if (!isNewlyMarked) return 0;
  const owed = carrello
    .filter(({ ayce_formula, pagato_online }) => ayce_formula === nome && !pagato_online)
    .reduce((sum, { posti_formula = 0 }) => sum + posti_formula, 0);
  const kept = incassato?.formule[nome];
  return Math.max(0, (entry.posti - owed) * entry.prezzo_unitario - (kept?.online ?? 0) - (kept?.cassa ?? 0));
}
