import {
  type Account,
  accountOf,
  arrivedCheckouts,
  type Billed,
  type Charge,
  exact,
  newReceipts,
  sumOf,
} from './account';
import type { Checkout, Money, Order, OrderLine, Received, Takings } from './order';

/** The fields that say what is paid. */
type Payments = Pick<Order, 'carrello' | 'formula_ayce' | 'pagamenti' | 'incassato'>;

/**
 * The order as the staff write it. What has been paid stays with what it was for; what was paid for a dish that is gone goes to
 * the one that has taken its place, then to whatever is owed, and what is left is given back. What owes a remainder loses its
 * mark, so that the payment service can mark it again. `places` says for each line where it was before, `was` what is paid.
 */
export function withPayments(
  next: Billed,
  perCover: number,
  before?: Billed,
  places: (number | undefined)[] = next.carrello.map((_, place) => place),
  was = before && accountOf(before, perCover),
): Payments {
  if (!before || !was) return { carrello: next.carrello, formula_ayce: next.formula_ayce };
  const unpaid: Partial<Billed> = { stato_pagamento: 'da_pagare', pagamenti: [], pagamenti_ricevuti: [] };
  const cost = accountOf({ ...next, ...unpaid, incassato: null }, perCover);
  const left = { ...was.credit };
  const changed = new Set<string>();

  /** Keeps what a thing costs of what was paid for it. */
  const kept = (cost: number, had: Money = { online: 0, cassa: 0 }, dish?: OrderLine): Received => {
    const online = Math.min(had.online, cost);
    const cassa = Math.min(had.cassa, exact(cost - online));
    left.online = exact(left.online + had.online - online);
    left.cassa = exact(left.cassa + had.cassa - cassa);
    if (dish && online + cassa < had.online + had.cassa) changed.add(dish.id);
    return { online, cassa };
  };
  const fill = (cost: number, money: Received) => {
    const missing = Math.min(exact(cost - money.online - money.cassa), exact(left.online + left.cassa));
    if (missing <= 0) return;
    const online = Math.min(missing, Math.max(0, left.online));
    money.online = exact(money.online + online);
    money.cassa = exact(money.cassa + missing - online);
    left.online = exact(left.online - online);
    left.cassa = exact(left.cassa - missing + online);
  };

  for (const [place, line] of before.carrello.entries())
    if (!places.includes(place)) kept(0, was.lines[place], line);
  const righe = cost.lines.map(({ cost }, place) => {
    const known = places[place];
    return kept(cost, known === undefined ? undefined : was.lines[known], next.carrello[place]);
  });
  const seats = cost.seats.map(({ nome, cost }) => ({
    nome,
    cost,
    money: kept(
      cost,
      was.seats.find((one) => one.nome === nome),
    ),
  }));
  for (const one of was.seats) if (!seats.some(({ nome }) => nome === one.nome)) kept(0, one);
  const coperti = kept(cost.covers.cost, was.covers);

  const isSame = (place: number) => changed.has(next.carrello[place]!.id);
  const all = cost.lines.map(({ cost }, place) => ({ cost, money: righe[place]!, isSame: isSame(place) }));
  for (const { cost, money } of [...all.filter((one) => one.isSame), ...all, ...seats]) fill(cost, money);
  fill(cost.covers.cost, coperti);
  // A dish that became dearer while somebody was paying for it owes the difference, and what was ordered while money was given
  // back for another owes what that had paid of it.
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
      // A mark that has come for seats since taken away would pay for the next ones.
      return [nome, sold ? marked({ ...entry, pagato_online }, sold.cost, sold.money) : entry];
    }),
  );
  const formule = Object.fromEntries(seats.map(({ nome, money }) => [nome, money]));

  const moneys = [...righe, ...Object.values(formule), coperti, left];
  const isAnyPaid = moneys.some(({ online, cassa, segnato }: Received) => online || cassa || segnato);
  const arrived = arrivedCheckouts(before).map(({ quando }) => String(quando));
  const contati = [
    ...new Set([...(before.incassato?.contati ?? []), ...arrived, ...newReceipts(before).keys()]),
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
  return { ...payments, pagamenti: stillOpen(before, accountOf(before, perCover), payments, now, places) };
}

/** An order with what is known to be paid, before something is added to it. One that says that it is paid is paid whole. */
export function paidSoFar(order: Billed | null | undefined, perCover: number): Partial<Billed> {
  const { carrello, formula_ayce, incassato, pagamenti }: Partial<Payments> =
    order?.stato_pagamento === 'pagato' ? settledAtTill(order, true, perCover) : (order ?? {});
  return { carrello, formula_ayce, incassato, pagamenti, pagamenti_ricevuti: order?.pagamenti_ricevuti };
}

/** A thing with the mark of the payment service where all of it is paid, and where the mark was, or all of it came online. */
function marked<T extends { pagato_online?: boolean }>(thing: T, cost: number, money: Received): T {
  const { pagato_online: isMarked, ...unmarked } = thing;
  const isPaid = exact(money.online + money.cassa) >= cost;
  if (!isPaid || !(isMarked || (cost > 0 && money.online >= cost))) return unmarked as T;
  money.segnato = true;
  return { ...thing, pagato_online: true };
}

/**
 * The checkouts that may still be paid, also those of which nothing is left on the order. What they have asked for, and is owed no
 * more, since it was taken away or paid at the till meanwhile, is given back then.
 */
function stillOpen(
  before: Billed,
  was: Account,
  next: Payments,
  now: Account,
  places: (number | undefined)[],
): Checkout[] {
  const arrived = arrivedCheckouts(before);
  /** What a checkout still asks for beside the dishes. */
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
  const open = (before.pagamenti ?? []).filter((checkout) => !arrived.includes(checkout));
  const asked = new Set(open.flatMap(({ righe }) => righe.map((place) => places.indexOf(place))));
  /** Without a line the service would have nothing to mark: another that is owed takes the place of those that are gone. */
  const inPlaceOf = (gone: number[]) => {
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
      ? // Another one has paid for those that are marked.
        left.filter((place) => !next.carrello[place]!.pagato_online)
      : inPlaceOf(checkout.righe);
    const owedBefore = sumOf(checkout.righe, (place) => was.lines[place]?.owed ?? 0);
    const owedNow = sumOf(righe, (place) => now.lines[place]?.owed ?? 0);
    const rest = stillOwed(now, checkout);
    const less = owedBefore + costOf(stillOwed(was, checkout)) - owedNow - costOf(rest);
    return { ...checkout, ...rest, righe, credito: exact(checkout.credito - less) };
  });
}

/** An order of which something else is paid than before. */
function paidAnew(order: Billed, perCover: number, change: (was: Account) => Partial<Account>): Payments {
  // What has come from the payment service since, or was left of an earlier payment, is used first.
  const before = { ...order, ...withPayments(order, perCover, order) };
  const was = accountOf(before, perCover);
  return withPayments(before, perCover, before, undefined, { ...was, ...change(was) });
}

/** An order that was paid at the till, with all that it comes to, or of which that is taken back. */
export function settledAtTill(order: Billed, isPaid: boolean, perCover: number): Payments {
  const paid = <T extends Charge>(one: T): T => ({ ...one, cassa: isPaid ? exact(one.cassa + one.owed) : 0 });
  return paidAnew(order, perCover, ({ lines, seats, covers, credit }) => ({
    lines: lines.map(paid),
    seats: seats.map(paid),
    covers: paid(covers),
    credit: isPaid ? credit : { ...credit, cassa: 0 },
  }));
}

/** An order of which so much was given back at the till. */
const givenBack = (order: Billed, amount: number, perCover: number) =>
  paidAnew(order, perCover, ({ credit, cassa }) => {
    const settled = Math.min(cassa, amount - Math.min(amount, Math.max(0, credit.online)));
    return {
      credit: { online: exact(credit.online - (amount - settled)), cassa: exact(credit.cassa - settled) },
    };
  });

/**
 * An order whose surplus was given back as somebody has seen it at the till. Where a colleague has noted the same money
 * meanwhile, nothing more was given. What was ordered since is owed.
 */
export function givenBackAsSeen(order: Order, seen: Account, perCover: number): Partial<Order> | undefined {
  const now = accountOf(order, perCover);
  const since = Math.max(0, exact(seen.online + seen.cassa - now.online - now.cassa));
  const amount = exact(seen.surplus - since);
  if (amount <= 0) return;
  const fields = givenBack(order, amount, perCover);
  const unpaid = { ...fields, stato_pagamento: 'da_pagare' } as const;
  return accountOf({ ...order, ...unpaid }, perCover).due > 0 ? unpaid : fields;
}
