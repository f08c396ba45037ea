import { type Account, accountOf, arrivedCheckouts, type Billed, exact, sumOf } from './account';
import { counterparts } from './lines';
import type { Checkout, OrderLine } from './order';

/** For so long a checkout keeps others from asking for the same: two who pay at once would both pay it. */
const JUST_ASKED = 5 * 60_000;

/** What a guest pays at once: the new lines by their places, the new seats of the formulas, and no more covers than were shown. */
export interface Wish {
  places: number[];
  seats: Record<string, number>;
  covers?: number;
}

/** What phones are paying for at this moment, but for those of one's own. */
export function askedByOthers(order: Billed, now: number, own: number[] = []): Checkout[] {
  const arrived = arrivedCheckouts(order);
  return (order.pagamenti ?? []).filter(
    // Anybody can note one, also for the year 3000.
    (one) => !arrived.includes(one) && Math.abs(now - one.quando) < JUST_ASKED && !own.includes(one.quando),
  );
}

/**
 * What a checkout asks for: all that is owed, or what somebody has just ordered with the covers that nobody has paid. What no
 * line and no formula can carry, since all of them are paid, is asked at the till.
 */
export function checkoutOf(
  order: Billed,
  perCover: number,
  now: number,
  wish?: Wish,
  own: number[] = [],
  account: Account = accountOf(order, perCover),
): Checkout {
  const others = askedByOthers(order, now, own);
  const taken = new Set(others.flatMap(({ righe }) => righe));
  /** One mark can tell of one payment only. Where it stands already, it has told of another one. */
  const isCarriedBy = ({ formule }: Checkout, nome: string) =>
    formule[nome]?.segnata === false && !order.formula_ayce[nome]?.pagato_online;
  const formule: Checkout['formule'] = {};
  for (const { nome, owed, prezzo } of account.seats) {
    if (others.some((one) => one.righe.length === 0 && isCarriedBy(one, nome))) continue;
    const asked = sumOf(others, (one) => one.formule[nome]?.importo ?? 0);
    const wanted = wish ? (wish.seats[nome] ?? 0) * prezzo : Number.POSITIVE_INFINITY;
    const importo = exact(Math.min(wanted, owed - asked));
    if (importo > 0) formule[nome] = { importo, segnata: Boolean(order.formula_ayce[nome]!.pagato_online) };
  }
  const righe = (wish?.places ?? account.lines.map((_, place) => place)).filter((place) => {
    const line = order.carrello[place];
    if (!line || line.pagato_online || taken.has(place)) return false;
    const { owed, cost } = account.lines[place]!;
    return owed > 0 || (cost === 0 && (wish || Object.hasOwn(formule, line.ayce_formula ?? '')));
  });
  const isCarried =
    righe.length > 0 ||
    Object.entries(formule).some(
      ([nome, { segnata }]) => !segnata && !others.some((one) => isCarriedBy(one, nome)),
    );
  const unasked = account.covers.owed - sumOf(others, ({ coperti }) => coperti);
  const coperti = isCarried ? Math.max(0, exact(Math.min(unasked, wish?.covers ?? unasked))) : 0;
  const all =
    sumOf(righe, (place) => account.lines[place]!.owed) +
    sumOf(Object.values(formule), ({ importo }) => importo) +
    coperti;
  const credito = exact(Math.min(all, Math.max(0, account.credit.online + account.credit.cassa)));
  const isPriceKnown =
    order.incassato?.costo_coperto !== undefined ||
    arrivedCheckouts(order).some(({ costo_coperto }) => costo_coperto !== undefined);
  return {
    quando: now,
    importo: isCarried ? exact(all - credito) : 0,
    righe,
    formule,
    coperti,
    ...(coperti > 0 && !isPriceKnown && { costo_coperto: perCover }),
    credito,
  };
}

/** Where lines stand in the order that somebody has just sent: not where another has paid or is paying for the same dish. */
export function placesOf(lines: OrderLine[], order: Billed, now: number, own?: number[]): number[] {
  const taken = new Set(askedByOthers(order, now, own).flatMap(({ righe }) => righe));
  const free = order.carrello.filter((line, place) => !line.pagato_online && !taken.has(place));
  return counterparts(lines, free.toReversed()).flatMap((line) => (line ? order.carrello.indexOf(line) : []));
}
