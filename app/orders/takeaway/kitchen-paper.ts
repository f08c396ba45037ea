import { CONFIG_MENU } from '../../menu/menu-record';
import type { OpenOrder } from '../../ordering/order';
import { inTheKitchen, type Slip } from '../../ordering/sending';
import { printSlips } from '../../printing/print-routing';

/**
 * A kitchen that works from paper would cook what was removed, never what has come back, and for the hour that was wanted at
 * first.
 */
export async function tellKitchen(store: string, order?: OpenOrder, news: Omit<Slip, 'lines'> = {}) {
  const lines = order ? inTheKitchen(order, CONFIG_MENU.value) : [];
  if (order && lines.length) await printSlips(store, order, [{ ...news, lines }]);
}
