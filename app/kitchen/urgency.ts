import { companyMoment } from '../ground/clock';
import { isTakeaway, type Order } from '../ordering/order';
import { calendarDay } from '../shell/dates';
import { sellingDay } from '../workflow/working-day';

const MINUTE = 60_000;

/** What is fetched later than this is not begun yet. */
const AHEAD = 120 * MINUTE;
/** So long before its time an order has to be prepared at once. */
const CALLED = 5 * MINUTE;
/** For so long after its time an order still goes before all others. */
const AWAITED = 60 * MINUTE;
/** For so long a finished course stays in sight. */
const DONE = 180 * MINUTE;

/** Whether somebody fetches the order or has it delivered. */
export const isForCustomer = (order: Order) => order.tipo_ordine === 'asporto' || isTakeaway(order);

/** When the customer wants it, as far as that was said. */
function pickUpMoment(order: Order, now: number): number | undefined {
  if (!isForCustomer(order) || !order.orario_ritiro) return;
  const moment = +companyMoment(order.data_ritiro || calendarDay(now), order.orario_ritiro);
  return Number.isNaN(moment) ? undefined : moment;
}

/** Whether nobody has to think of it yet. A customer who has come early is waiting already. */
export function isForLater(order: Order, now: number): boolean {
  const moment = pickUpMoment(order, now);
  if (moment === undefined || moment - now <= AHEAD) return false;
  const isOfToday = calendarDay(moment) === calendarDay(now) || sellingDay(moment) === sellingDay(now);
  return !(order.forza_chiamata_asporto && isOfToday);
}

/** Whether a customer's order is to be prepared at once. */
export function isCalled(order: Order, now: number): boolean {
  const moment = pickUpMoment(order, now);
  return order.forza_chiamata_asporto === true || (moment !== undefined && moment - now <= CALLED);
}

function isUrgent(order: Order, now: number): boolean {
  if (!isForCustomer(order)) return Boolean(order.ultima_chiamata);
  const moment = pickUpMoment(order, now);
  const isAwaited = moment !== undefined && moment - now <= CALLED && now - moment < AWAITED;
  return order.forza_chiamata_asporto === true || isAwaited;
}

/** What is urgent comes first, then what is wanted or was ordered first. */
export function byUrgency(now: number) {
  const rank = (order: Order) => Number(!isUrgent(order, now));
  const due = (order: Order) => pickUpMoment(order, now) ?? order.timestamp_invio;
  return (one: Order, other: Order) => rank(one) - rank(other) || due(one) - due(other);
}

export const isJustDone = (order: Order, now: number) => now - order.timestamp_modifica <= DONE;
