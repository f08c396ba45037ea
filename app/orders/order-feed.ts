import { openStore } from '../ground/state';
import { display } from '../kitchen/display-state';
import { suonaNotifica } from '../kitchen/notification-sounds';
import { CONFIG_MENU } from '../menu/menu-record';
import { stationOf } from '../ordering/menu';
import type { OrderLine } from '../ordering/order';
import { CURRENT_COMANDA_TAB } from './current-tab';
import { soundOf } from './feed-sounds';
import { areOrdersBack, type Change, followOpenOrders, ordersTrouble } from './order-record';

/** So long after a refusal the server is asked again. */
const PAUSE = 15_000;
let nextLook: ReturnType<typeof setTimeout> | undefined;

/** Follows the open orders. What shows them says so with `COMANDE_ATTIVE_MAP.whenSet`. */
export function startComandeAttiveListener() {
  const store = openStore();
  if (!store) return;
  followOpenOrders(
    store,
    (changes) => {
      for (const sound of new Set(changes.map(soundOfChange))) if (sound) suonaNotifica(sound);
    },
    () => lookAgain(store),
  );
}

function lookAgain(store: string) {
  clearTimeout(nextLook);
  nextLook = setTimeout(async () => {
    if (store !== openStore() || ordersTrouble.value !== 'refused') return;
    if (await areOrdersBack(store)) startComandeAttiveListener();
    else lookAgain(store);
  }, PAUSE);
}

function soundOfChange({ order, before }: Change) {
  const station = display.KDS_PARTITA_ATTIVA;
  const isOwn = (line: OrderLine) => stationOf(CONFIG_MENU.value, line.id, line) === station;
  return soundOf(order, before, {
    tab: CURRENT_COMANDA_TAB.value,
    isOwn: station ? isOwn : undefined,
  });
}
