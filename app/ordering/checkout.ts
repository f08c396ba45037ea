import { type Account, accountOf, type BillableOrder, exact, paidCheckouts, sumOf } from './account';
import { counterparts } from './lines';
import type { Checkout, OrderLine } from './order';

/** How long a checkout reserves its items, in ms, so that two guests don't pay for the same dish. */
const RESERVATION_TIME = 5 * 60_000;

/**
 * The items that a guest pays for when ordering. `places`: positions of the new lines. `seats`: new seats of each
 * formula. `covers`: the total cover charge that the guest was shown. The guest never pays more for it.
 */
interface ItemsToPay {
  places: number[];
  seats: Record<string, number>;
  covers?: number;
}

/** Checkouts that other phones may be paying at this moment. */
export function askedByOthers(order: BillableOrder, now: number, own: number[] = []): Checkout[] {
  const paid = paidCheckouts(order);
  return (order.pagamenti ?? []).filter(
    // `quando` comes from the guest's phone. If its clock is wrong, this time can lie in the future.
    (one) =>
      !paid.includes(one) && Math.abs(now - one.quando) < RESERVATION_TIME && !own.includes(one.quando),
  );
}

/**
 * Creates a checkout for the items in `wish`, or else for all that is owed. Leaves out what other phones may be paying.
 * The amount is 0 if the payment service would have nothing to mark as paid.
 */
export function checkoutOf(
  order: BillableOrder,
  perCover: number,
  now: number,
  wish?: ItemsToPay,
  own: number[] = [],
  account: Account = accountOf(order, perCover),
): Checkout {
  const others = askedByOthers(order, now, own);
  const taken = new Set(others.flatMap(({ righe }) => righe));
  /**
   * Whether the payment service can still confirm a checkout by marking this formula as paid. It cannot if the formula
   * is already marked.
   */
  const canConfirm = ({ formule }: Checkout, nome: string) =>
    formule[nome]?.segnata === false && !order.formula_ayce[nome]?.pagato_online;
  const formule: Checkout['formule'] = {};
  for (const { nome, owed, prezzo } of account.seats) {
    if (others.some((one) => one.righe.length === 0 && canConfirm(one, nome))) continue;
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
  const isConfirmable =
    righe.length > 0 ||
    Object.entries(formule).some(
      ([nome, { segnata }]) => !segnata && !others.some((one) => canConfirm(one, nome)),
    );
  const unasked = account.covers.owed - sumOf(others, ({ coperti }) => coperti);
  const coperti = isConfirmable ? Math.max(0, exact(Math.min(unasked, wish?.covers ?? unasked))) : 0;
  const all =
    sumOf(righe, (place) => account.lines[place]!.owed) +
    sumOf(Object.values(formule), ({ importo }) => importo) +
    coperti;
  const credito = exact(Math.min(all, Math.max(0, account.credit.online + account.credit.cassa)));
  const isPriceKnown =
    order.incassato?.costo_coperto !== undefined ||
    paidCheckouts(order).some(({ costo_coperto }) => costo_coperto !== undefined);
  return {
    quando: now,
    importo: isConfirmable ? exact(all - credito) : 0,
    righe,
    formule,
    coperti,
    ...(coperti > 0 && !isPriceKnown && { costo_coperto: perCover }),
    credito,
  };
}

/** Finds the positions of just sent lines. Skips equal lines that are paid, or that another phone is paying. */
export function placesOf(lines: OrderLine[], order: BillableOrder, now: number, own?: number[]): number[] {
  const taken = new Set(askedByOthers(order, now, own).flatMap(({ righe }) => righe));
  const free = order.carrello.filter((line, place) => !line.pagato_online && !taken.has(place));
  return counterparts(lines, free.toReversed()).flatMap((line) => (line ? order.carrello.indexOf(line) : []));
}
