import { openStore } from '../ground/state';
import { display } from '../kitchen/display-state';
import { suonaNotifica } from '../kitchen/notification-sounds';
import { CONFIG_MENU } from '../menu/menu-record';
import { stationOf } from '../ordering/menu';
import type { OpenOrder, OrderLine } from '../ordering/order';
import { CURRENT_COMANDA_TAB } from './current-tab';
import { soundOf } from './feed-sounds';
import { areOrdersRead, COMANDE_ATTIVE_MAP, followOpenOrders, openOrder, ordersByKey } from './order-record';

/** Follows the open orders. What shows them says so with `COMANDE_ATTIVE_MAP.whenSet`. */
export function startComandeAttiveListener() {
  const store = openStore();
  if (!store) return;
  followOpenOrders(store, (orders, changed) => {
    // Compared with what the map still holds.
    for (const sound of new Set(changed.map(soundOfChange))) if (sound) suonaNotifica(sound);
    areOrdersRead.value = true;
    COMANDE_ATTIVE_MAP.value = ordersByKey(orders);
  });
}

function soundOfChange(order: OpenOrder) {
  const station = display.KDS_PARTITA_ATTIVA;
  const isOwn = (line: OrderLine) => stationOf(CONFIG_MENU.value, line.id, line) === station;
  return soundOf(order, openOrder(order.id), {
    tab: CURRENT_COMANDA_TAB.value,
    isOwn: station ? isOwn : undefined,
  });
}
