import { CONFIG_MENU } from '../../menu/menu-record';
import type { OpenOrder } from '../../ordering/order';
import { inTheKitchen, type Slip } from '../../ordering/sending';
import { printFor, printSlips } from '../../printing/print-routing';
import { operatorName } from '../../register/register-record';

/** Prints changes for a kitchen that works from paper: an order was deleted, restored, or has another name or time. */
export async function tellKitchen(store: string, order: OpenOrder, news: Omit<Slip, 'lines'> = {}) {
  const lines = inTheKitchen(order, CONFIG_MENU.value);
  if (lines.length) await printSlips(store, order, [{ ...news, lines }]);
}

/** Prints a ticket in the kitchen: the customer of a takeaway has arrived. */
export async function tellOfCustomer(store: string, order: OpenOrder) {
  const lines = inTheKitchen(order, CONFIG_MENU.value);
  if (lines.length) await printFor(store, lines, order.sala, order.tavolo, operatorName(), '', 'chiamata');
}
