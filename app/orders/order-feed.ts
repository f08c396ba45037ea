import { openStore } from '../ground/state';
import { display } from '../kitchen/display-state';
import { suonaNotifica } from '../kitchen/notification-sounds';
import { CONFIG_MENU } from '../menu/menu-record';
import { stationOf } from '../ordering/menu';
import type { OrderLine } from '../ordering/order';
import { CURRENT_COMANDA_TAB } from './current-tab';
import { soundOf } from './feed-sounds';
import { type Change, followOpenOrders } from './order-record';

/** Follows the open orders. What shows them says so with `COMANDE_ATTIVE_MAP.whenSet`. */
export function startComandeAttiveListener() {
  const store = openStore();
  if (!store) return;
  followOpenOrders(store, (changes) => {
    for (const sound of new Set(changes.map(soundOfChange))) if (sound) suonaNotifica(sound);
  });
}

function soundOfChange({ order, before }: Change) {
  const station = display.KDS_PARTITA_ATTIVA;
  const isOwn = (line: OrderLine) => stationOf(CONFIG_MENU.value, line.id, line) === station;
  return soundOf(order, before, {
    tab: CURRENT_COMANDA_TAB.value,
    isOwn: station ? isOwn : undefined,
  });
}
