import { openStore } from '../ground/state';
import { display } from '../kitchen/display-state';
import { suonaNotifica } from '../kitchen/notification-sounds';
import { CONFIG_MENU } from '../menu/menu-record';
import { stationOf } from '../ordering/menu';
import type { OrderLine } from '../ordering/order';
import { CURRENT_COMANDA_TAB } from './current-tab';
import { soundOf } from './feed-sounds';
import { areOrdersBack, type Change, followOpenOrders, ordersTrouble } from './order-record';

/** Delay before the orders are read again, in ms, after the server has refused access to them. */
const RETRY_DELAY = 15_000;
let retryTimer: ReturnType<typeof setTimeout> | undefined;

/** Listens to the open orders, and plays sounds for changes. Screens subscribe with `COMANDE_ATTIVE_MAP.whenSet`. */
export function startComandeAttiveListener() {
  const store = openStore();
  if (!store) return;
  followOpenOrders(
    store,
    (changes) => {
      for (const sound of new Set(changes.map(soundOfChange))) if (sound) suonaNotifica(sound);
    },
    () => retryLater(store),
  );
}

function retryLater(store: string) {
  clearTimeout(retryTimer);
  retryTimer = setTimeout(async () => {
    if (store !== openStore() || ordersTrouble.value !== 'refused') return;
    if (await areOrdersBack(store)) startComandeAttiveListener();
    else retryLater(store);
  }, RETRY_DELAY);
}

function soundOfChange({ order, before }: Change) {
  const station = display.KDS_PARTITA_ATTIVA;
  const isOwn = (line: OrderLine) => stationOf(CONFIG_MENU.value, line.id, line) === station;
  return soundOf(order, before, {
    tab: CURRENT_COMANDA_TAB.value,
    isOwn: station ? isOwn : undefined,
  });
}
