import { companyMoment } from '../ground/clock';
import { isTakeaway, type Order } from '../ordering/order';
import { calendarDay } from '../shell/dates';
import { sellingDay } from '../workflow/working-day';

const MINUTE = 60_000;

/** How long before its pick-up time a takeaway usually appears among the dishes to cook. */
const MAX_LEAD_TIME = 120 * MINUTE;
/** A takeaway due within this time is prepared at once. */
const URGENT_TIME = 5 * MINUTE;
/** How long a late takeaway usually stays among the urgent orders. */
const MAX_OVERDUE = 60 * MINUTE;
/** How long finished courses stay visible after the last change of their order. */
const DONE_VISIBLE_TIME = 180 * MINUTE;

/** Whether the order is a takeaway or a delivery. */
export const isForCustomer = (order: Order) => order.tipo_ordine === 'asporto' || isTakeaway(order);

/** When the customer wants the order, if known. */
function pickUpMoment(order: Order, now: number): number | undefined {
  if (!isForCustomer(order) || !order.orario_ritiro) return;
  const moment = +companyMoment(order.data_ritiro || calendarDay(now), order.orario_ritiro);
  return Number.isNaN(moment) ? undefined : moment;
}

/** Whether it is too early to prepare the order. */
export function isForLater(order: Order, now: number): boolean {
  const moment = pickUpMoment(order, now);
  if (moment === undefined || moment - now <= MAX_LEAD_TIME) return false;
  const isOfToday = calendarDay(moment) === calendarDay(now) || sellingDay(moment) === sellingDay(now);
  return !(order.forza_chiamata_asporto && isOfToday);
}

/** Whether a customer's order is to be prepared at once. */
export function isCalled(order: Order, now: number): boolean {
  const moment = pickUpMoment(order, now);
  return order.forza_chiamata_asporto === true || (moment !== undefined && moment - now <= URGENT_TIME);
}

function isUrgent(order: Order, now: number): boolean {
  if (!isForCustomer(order)) return Boolean(order.ultima_chiamata);
  const moment = pickUpMoment(order, now);
  const isAwaited = moment !== undefined && moment - now <= URGENT_TIME && now - moment < MAX_OVERDUE;
  return order.forza_chiamata_asporto === true || isAwaited;
}

/** Sorts orders by urgency, then by the time when they are due or, if that is unknown, when they were sent. */
export function byUrgency(now: number) {
  const rank = (order: Order) => Number(!isUrgent(order, now));
  const due = (order: Order) => pickUpMoment(order, now) ?? order.timestamp_invio;
  return (one: Order, other: Order) => rank(one) - rank(other) || due(one) - due(other);
}

export const isJustDone = (order: Order, now: number) => now - order.timestamp_modifica <= DONE_VISIBLE_TIME;
