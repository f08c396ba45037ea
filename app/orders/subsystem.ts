import type { Subsystem } from '../frame/subsystem';
import { CONFIG_MENU } from '../menu/menu-record';
import { CURRENT_COMANDA_TAB } from './current-tab';
import { CONFIG_COMANDE_PREFS, loadComandeConfig } from './options/options-record';
import { startComandeAttiveListener } from './order-feed';
import { COMANDE_ATTIVE_MAP } from './order-record';
import { aggiornaMappaSeVisibile, initComandeUI, ordersScreen, switchComandeTab } from './orders-screen';
import { avviaAscoltoPrenotazioni, getOggiLocaleIso, PRENOTAZIONI_MAP } from './room/reservation-record';
import { CONFIG_SALE } from './room/rooms-record';
import { renderViewSala } from './room/table-map';

/** Minutes pass also while nobody orders. */
const REFRESH = 10_000;

/** The floor of a restaurant: its tables, their orders and the takeaway. */
export const orders = {
  screens: [
    { mode: 'comande', heading: [null, '📝 Comande & KDS'], content: ordersScreen, opened: initComandeUI },
  ],
  storeValues: {
    CURRENT_COMANDA_TAB,
    COMANDE_ATTIVE_MAP,
    CONFIG_SALE,
    CONFIG_MENU,
    CONFIG_COMANDE_PREFS,
    PRENOTAZIONI_MAP,
  },
  outside: {
    initComandeUI,
    switchComandeTab,
    startComandeAttiveListener,
    aggiornaMappaSeVisibile,
    loadComandeConfig,
    renderViewSala,
    avviaAscoltoPrenotazioni,
    getOggiLocaleIso,
  },
  ready() {
    for (const shown of [COMANDE_ATTIVE_MAP, CONFIG_SALE, PRENOTAZIONI_MAP, CONFIG_COMANDE_PREFS])
      shown.whenSet(aggiornaMappaSeVisibile);
    setInterval(aggiornaMappaSeVisibile, REFRESH);
  },
} satisfies Subsystem;
