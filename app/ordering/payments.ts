import {
  type Account,
  accountOf,
  type BillableOrder,
  type Charge,
  exact,
  newReceipts,
  paidCheckouts,
  sumOf,
} from './account';
import type { Checkout, Money, Order, OrderLine, Received, Takings } from './order';

/** The fields of an order that tell what has been paid. */
type Payments = Pick<Order, 'carrello' | 'formula_ayce' | 'pagamenti' | 'incassato'>;

/**
 * Assigns the payments to the items when the staff save an order. Money paid for removed items pays for other items,
 * and the rest has to be refunded. `places`: each line's previous position. `was`: the account before the change.
 */
export function withPayments(
  next: BillableOrder,
  perCover: number,
  before?: BillableOrder,
  places: (number | undefined)[] = next.carrello.map((_, place) => place),
  was = before && accountOf(before, perCover),
): Payments {
  if (!before || !was) return { carrello: next.carrello, formula_ayce: next.formula_ayce };
  const unpaid: Partial<BillableOrder> = {
    stato_pagamento: 'da_pagare',
    pagamenti: [],
    pagamenti_ricevuti: [],
  };
  const cost = accountOf({ ...next, ...unpaid, incassato: null }, perCover);
  const left = { ...was.credit };
  const changed = new Set<string>();

  /** Limits an item's payments to its cost, and moves the rest to `left`. */
  const limitToCost = (cost: number, had: Money = { online: 0, cassa: 0 }, dish?: OrderLine): Received => {
    const online = Math.min(had.online, cost);
    const cassa = Math.min(had.cassa, exact(cost - online));
    left.online = exact(left.online + had.online - online);
    left.cassa = exact(left.cassa + had.cassa - cassa);
    if (dish && online + cassa < had.online + had.cassa) changed.add(dish.id);
    return { online, cassa };
  };
  const payFromLeft = (cost: number, money: Received) => {
    const missing = Math.min(exact(cost - money.online - money.cassa), exact(left.online + left.cassa));
    if (missing <= 0) return;
    const online = Math.min(missing, Math.max(0, left.online));
    money.online = exact(money.online + online);
    money.cassa = exact(money.cassa + missing - online);
    left.online = exact(left.online - online);
    left.cassa = exact(left.cassa - missing + online);
  };

  for (const [place, line] of before.carrello.entries())
    if (!places.includes(place)) limitToCost(0, was.lines[place], line);
  const righe = cost.lines.map(({ cost }, place) => {
    const known = places[place];
    return limitToCost(cost, known === undefined ? undefined : was.lines[known], next.carrello[place]);
  });
  const seats = cost.seats.map(({ nome, cost }) => ({
    nome,
    cost,
    money: limitToCost(
      cost,
      was.seats.find((one) => one.nome === nome),
    ),
  }));
  for (const one of was.seats) if (!seats.some(({ nome }) => nome === one.nome)) limitToCost(0, one);
  const coperti = limitToCost(cost.covers.cost, was.covers);

  const isSame = (place: number) => changed.has(next.carrello[place]!.id);
  const all = cost.lines.map(({ cost }, place) => ({ cost, money: righe[place]!, isSame: isSame(place) }));
  for (const { cost, money } of [...all.filter((one) => one.isSame), ...all, ...seats])
    payFromLeft(cost, money);
  payFromLeft(cost.covers.cost, coperti);
  // A negative `left` means that money is missing, for example because a phone paid too little. Reduce the payments for
  // the items, so that these are owed again.
  for (const money of [...righe.toReversed(), ...seats.map(({ money }) => money), coperti]) {
    const returned = Math.min(money.cassa, Math.max(0, -left.cassa));
    money.cassa = exact(money.cassa - returned);
    left.cassa = exact(left.cassa + returned);
    const missing = Math.min(money.online, Math.max(0, -left.online));
    const settled = Math.min(missing, Math.max(0, left.cassa));
    money.online = exact(money.online - missing);
    money.cassa = exact(money.cassa + settled);
    left.online = exact(left.online + missing);
    left.cassa = exact(left.cassa - settled);
  }

  const carrello = next.carrello.map((line, place) => marked(line, cost.lines[place]!.cost, righe[place]!));
  const formula_ayce = Object.fromEntries(
    Object.entries(next.formula_ayce).map(([nome, { pagato_online, ...entry }]) => {
      const sold = seats.find((one) => one.nome === nome);
      // Without seats, remove `pagato_online`: otherwise, seats that are added later would count as paid.
      return [nome, sold ? marked({ ...entry, pagato_online }, sold.cost, sold.money) : entry];
    }),
  );
  const formule = Object.fromEntries(seats.map(({ nome, money }) => [nome, money]));

  const moneys = [...righe, ...Object.values(formule), coperti, left];
  const isAnyPaid = moneys.some(({ online, cassa, segnato }: Received) => online || cassa || segnato);
  const paid = paidCheckouts(before).map(({ quando }) => String(quando));
  const contati = [
    ...new Set([...(before.incassato?.contati ?? []), ...paid, ...newReceipts(before).keys()]),
  ];
  const takings: Takings | null =
    isAnyPaid || contati.length
      ? {
          righe,
          formule,
          coperti,
          credito: left,
          ...(coperti.online + coperti.cassa > 0 && { costo_coperto: perCover }),
          ...(contati.length && { contati }),
        }
      : null;
  const payments = {
    carrello,
    formula_ayce,
    ...((takings || before.incassato) && { incassato: takings }),
  };
  if (!before.pagamenti) return payments;
  const now = accountOf({ ...next, ...payments, ...unpaid }, perCover);
  return {
    ...payments,
    pagamenti: openCheckouts(before, accountOf(before, perCover), payments, now, places),
  };
}

/** The payments of an order before something is added. If the order is marked as paid, all its items count as paid. */
export function paidSoFar(order: BillableOrder | null | undefined, perCover: number): Partial<BillableOrder> {
  const { carrello, formula_ayce, incassato, pagamenti }: Partial<Payments> =
    order?.stato_pagamento === 'pagato' ? settledAtTill(order, true, perCover) : (order ?? {});
  return { carrello, formula_ayce, incassato, pagamenti, pagamenti_ricevuti: order?.pagamenti_ricevuti };
}

/**
 * Updates the mark `pagato_online` of an item. An item that is not fully paid loses it, so that the payment service can
 * set it again.
 */
function marked<T extends { pagato_online?: boolean }>(thing: T, cost: number, money: Received): T {
  const { pagato_online: isMarked, ...unmarked } = thing;
  const isPaid = exact(money.online + money.cassa) >= cost;
  if (!isPaid || !(isMarked || (cost > 0 && money.online >= cost))) return unmarked as T;
  money.segnato = true;
  return { ...thing, pagato_online: true };
}

/**
 * Returns the unpaid checkouts, adjusted to the changed order. A guest who still pays for removed items gets a refund.
 */
function openCheckouts(
  before: BillableOrder,
  was: Account,
  next: Payments,
  now: Account,
  places: (number | undefined)[],
): Checkout[] {
  const paid = paidCheckouts(before);
  /** Returns how much of the cover charge and of the formulas in a guest's checkout is still unpaid. */
  const stillOwed = (account: Account, { formule, coperti }: Checkout) => ({
    coperti: Math.min(coperti, account.covers.owed),
    formule: Object.fromEntries(
      Object.entries(formule).map(([nome, { importo }]) => {
        const owed = account.seats.find((one) => one.nome === nome)?.owed ?? 0;
        const segnata = Boolean(next.formula_ayce[nome]?.pagato_online);
        return [nome, { importo: Math.min(importo, owed), segnata }];
      }),
    ),
  });
  const costOf = ({ formule, coperti }: Pick<Checkout, 'formule' | 'coperti'>) =>
    coperti + sumOf(Object.values(formule), ({ importo }) => importo);
  const open = (before.pagamenti ?? []).filter((checkout) => !paid.includes(checkout));
  const asked = new Set(open.flatMap(({ righe }) => righe.map((place) => places.indexOf(place))));
  /**
   * Some payment services confirm a checkout only by marking one of its lines as paid. If all its lines were removed,
   * this returns another unpaid line that they can mark.
   */
  const replacementFor = (gone: number[]) => {
    const place = now.lines.findIndex(
      ({ owed }, place) => owed > 0 && !asked.has(place) && !next.carrello[place]!.pagato_online,
    );
    if (!gone.length || place < 0) return [];
    asked.add(place);
    return [place];
  };
  return open.map((checkout) => {
    const left = checkout.righe.map((place) => places.indexOf(place)).filter((place) => place >= 0);
    const righe = left.length
      ? // Marked lines are already paid.
        left.filter((place) => !next.carrello[place]!.pagato_online)
      : replacementFor(checkout.righe);
    const owedBefore = sumOf(checkout.righe, (place) => was.lines[place]?.owed ?? 0);
    const owedNow = sumOf(righe, (place) => now.lines[place]?.owed ?? 0);
    const rest = stillOwed(now, checkout);
    const less = owedBefore + costOf(stillOwed(was, checkout)) - owedNow - costOf(rest);
    return { ...checkout, ...rest, righe, credito: exact(checkout.credito - less) };
  });
}

/** Applies `change` to the payments of an order. */
function withChangedPayments(
  order: BillableOrder,
  perCover: number,
  change: (was: Account) => Partial<Account>,
): Payments {
  // First assign new online payments, and money left over from earlier ones, to the items of the order.
  const before = { ...order, ...withPayments(order, perCover, order) };
  const was = accountOf(before, perCover);
  return withPayments(before, perCover, before, undefined, { ...was, ...change(was) });
}

/** Records that all that is owed was paid at the till, or cancels all payments at the till. */
export function settledAtTill(order: BillableOrder, isPaid: boolean, perCover: number): Payments {
  const paid = <T extends Charge>(one: T): T => ({ ...one, cassa: isPaid ? exact(one.cassa + one.owed) : 0 });
  return withChangedPayments(order, perCover, ({ lines, seats, covers, credit }) => ({
    lines: lines.map(paid),
    seats: seats.map(paid),
    covers: paid(covers),
    credit: isPaid ? credit : { ...credit, cassa: 0 },
  }));
}

/** Records a refund of `amount` at the till. */
const withRefund = (order: BillableOrder, amount: number, perCover: number) =>
  withChangedPayments(order, perCover, ({ credit, cassa }) => {
    const settled = Math.min(cassa, amount - Math.min(amount, Math.max(0, credit.online)));
    return {
      credit: { online: exact(credit.online - (amount - settled)), cassa: exact(credit.cassa - settled) },
    };
  });

/**
 * Records that the waiter has refunded the displayed surplus, unless a colleague has already recorded it. If this money
 * has paid for new dishes meanwhile, they are owed again.
 */
export function applySeenRefund(order: Order, seen: Account, perCover: number): Partial<Order> | undefined {
  const now = accountOf(order, perCover);
  const since = Math.max(0, exact(seen.online + seen.cassa - now.online - now.cassa));
  const amount = exact(seen.surplus - since);
  if (amount <= 0) return;
  const fields = withRefund(order, amount, perCover);
  const unpaid = { ...fields, stato_pagamento: 'da_pagare' } as const;
  return accountOf({ ...order, ...unpaid }, perCover).due > 0 ? unpaid : fields;
}
