import type { Subsystem } from '../frame/subsystem';
import { element, hide } from '../ground/page';
import { whenStoreIsLeft } from '../ground/state';
import { CONFIG_MENU } from '../menu/menu-record';
import { CURRENT_COMANDA_TAB } from './current-tab';
import { CONFIG_COMANDE_PREFS, loadComandeConfig, markOrders } from './options/options-record';
import {
  apriOpzioniComande,
  optionsSheet,
  refreshOptions,
  salvaOpzioniComande,
  toggleComandeTimeout,
  toggleOpzioniMenuDigitale,
} from './options/options-sheet';
import { startComandeAttiveListener } from './order-feed';
import { COMANDE_ATTIVE_MAP, ordersTrouble } from './order-record';
import { aggiornaMappaSeVisibile, initComandeUI, ordersScreen, switchComandeTab } from './orders-screen';
import {
  apriLibroPrenotazioni,
  apriModificaPrenotazioneTavolo,
  eliminaPrenotazioneTavolo,
  FILTRO_PRENOTAZIONI,
  filtraPrenotazioni,
  ID_PRENOTAZIONE_IN_MODIFICA,
  refreshBook,
  refreshTables,
  reservationBook,
  salvaNuovaPrenotazione,
} from './room/reservation-book';
import { avviaAscoltoPrenotazioni, getOggiLocaleIso, PRENOTAZIONI_MAP } from './room/reservation-record';
import {
  addSalaComande,
  aggiungiTavoloSala,
  openConfiguraTavoli,
  refreshRoomsEditor,
  removeSalaComande,
  renderSaleConfigList,
  rinominaTavolo,
  roomsEditor,
  saveSaleConfigToDB,
  spostaSala,
  spostaTavolo,
} from './room/rooms-editor';
import { CONFIG_SALE } from './room/rooms-record';
import { renderViewSala, segnaRitiratoVeloce, spegniChiamataCameriere } from './room/table-map';

/** Redraw interval in ms. Keeps the displayed minutes and, after midnight, today's reservations up to date. */
const REFRESH_INTERVAL = 10_000;

const sheets = [reservationBook, roomsEditor, optionsSheet];

/** Closes the dialogs, and empties their forms: unfinished input must not be saved in the next store. */
function closeSheets() {
  for (const { id } of sheets) {
    hide(id);
    element(id)!.querySelector('form')?.reset();
  }
}

/** A restaurant's tables, reservations and orders. */
export const orders = {
  screens: [
    {
      mode: 'comande',
      heading: [null, '📝 Comande & KDS'],
      content: ordersScreen,
      opened: initComandeUI,
      needsServer: true,
    },
  ],
  sheets,
  operations: { markOrders },
  storeValues: {
    CURRENT_COMANDA_TAB,
    COMANDE_ATTIVE_MAP,
    CONFIG_SALE,
    CONFIG_MENU,
    CONFIG_COMANDE_PREFS,
    PRENOTAZIONI_MAP,
  },
  outside: {
    get ID_PRENOTAZIONE_IN_MODIFICA() {
      return ID_PRENOTAZIONE_IN_MODIFICA;
    },
    get FILTRO_PRENOTAZIONI() {
      return FILTRO_PRENOTAZIONI;
    },
    initComandeUI,
    switchComandeTab,
    startComandeAttiveListener,
    aggiornaMappaSeVisibile,
    loadComandeConfig,
    renderViewSala,
    avviaAscoltoPrenotazioni,
    getOggiLocaleIso,
    segnaRitiratoVeloce,
    spegniChiamataCameriere,
    apriLibroPrenotazioni,
    apriModificaPrenotazioneTavolo,
    salvaNuovaPrenotazione,
    filtraPrenotazioni,
    eliminaPrenotazioneTavolo,
    openConfiguraTavoli,
    renderSaleConfigList,
    addSalaComande,
    aggiungiTavoloSala,
    rinominaTavolo,
    spostaSala,
    spostaTavolo,
    removeSalaComande,
    saveSaleConfigToDB,
    apriOpzioniComande,
    toggleComandeTimeout,
    toggleOpzioniMenuDigitale,
    salvaOpzioniComande,
  },
  ready() {
    for (const shown of [
      COMANDE_ATTIVE_MAP,
      ordersTrouble,
      CONFIG_SALE,
      PRENOTAZIONI_MAP,
      CONFIG_COMANDE_PREFS,
    ])
      shown.whenSet(aggiornaMappaSeVisibile);
    PRENOTAZIONI_MAP.whenSet(refreshBook);
    for (const refresh of [refreshTables, refreshRoomsEditor]) CONFIG_SALE.whenSet(refresh);
    CONFIG_COMANDE_PREFS.whenSet(refreshOptions);
    whenStoreIsLeft(closeSheets);
    setInterval(() => {
      aggiornaMappaSeVisibile();
      refreshBook();
    }, REFRESH_INTERVAL);
  },
} satisfies Subsystem;
