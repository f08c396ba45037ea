import { openStore } from '../../ground/state';
import { CONFIG_MENU } from '../../menu/menu-record';
import type { OpenOrder } from '../../ordering/order';
import { inTheKitchen, type Slip } from '../../ordering/sending';
import { printSlips } from '../../printing/print-routing';

/**
 * A kitchen that works from paper would cook what was removed, never what has come back, and for the hour that was wanted at
 * first. Whoever has gone on to another store meanwhile would print there.
 */
export async function tellKitchen(store: string, order?: OpenOrder, news: Omit<Slip, 'lines'> = {}) {
  if (store !== openStore()) return;
  const lines = order ? inTheKitchen(order, CONFIG_MENU.value) : [];
  if (order && lines.length) await printSlips(order, [{ ...news, lines }]);
}
