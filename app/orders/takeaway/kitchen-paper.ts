import { CONFIG_MENU } from '../../menu/menu-record';
import type { OpenOrder } from '../../ordering/order';
import { inTheKitchen, type Slip } from '../../ordering/sending';
import { printFor, printSlips } from '../../printing/print-routing';
import { operatorName } from '../../register/register-record';

/**
 * A kitchen that works from paper would cook what was removed, never what has come back, and for the hour that was wanted at
 * first.
 */
export async function tellKitchen(store: string, order: OpenOrder, news: Omit<Slip, 'lines'> = {}) {
  const lines = inTheKitchen(order, CONFIG_MENU.value);
  if (lines.length) await printSlips(store, order, [{ ...news, lines }]);
}

/** The same kitchen sees no display on which the order becomes urgent. */
export async function tellOfCustomer(store: string, order: OpenOrder) {
  const lines = inTheKitchen(order, CONFIG_MENU.value);
  if (lines.length) await printFor(store, lines, order.sala, order.tavolo, operatorName(), '', 'chiamata');
}
