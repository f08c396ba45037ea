import type { Subsystem } from '../frame/subsystem';
import { keepDaily } from '../ground/page';
import './hotel.css';
import { GLOBAL_LAUNDRY_CATALOG, initGlobalLaundryListener, whenCatalogueChanges } from './laundry/catalogue';
import {
  addGlobalLaundryDest,
  addGlobalLaundryItem,
  linenCatalogueView,
  openLaundryManagement,
  removeGlobalLaundryDest,
  removeGlobalLaundryItem,
  renderGlobalLaundryItems,
  saveGlobalLaundryCatalog,
} from './laundry/catalogue-view';
import { followEndOfMovements, loadRegistroLaundry, showChosenMovements } from './laundry/laundry-register';
import { laundryScreen } from './laundry/laundry-screen';
import {
  autoFillHubStock,
  initLaundryUI,
  modQty,
  refreshForm,
  saveLaundryMovement,
  updateLaundryTheme,
} from './laundry/movement-form';
import { LOCAL_LAUNDRY_CONFIG, loadLaundryConfig, loadLocalLaundryAdminConfig } from './laundry/store-items';
import {
  addLocalLaundryItem,
  removeLocalLaundryItem,
  renderLocalLaundryConfig,
  saveLocalLaundryConfig,
  storeLinenCard,
} from './laundry/store-items-card';
import { renderLegionellaDocsUI, saveLegionellaDoc } from './legionella/documents-tab';
import { loadLegionellaLogs } from './legionella/history';
import {
  inChargeView,
  initLegionellaAdminConfig,
  openLegionellaManagement,
  saveLegionellaAdminConfig,
} from './legionella/in-charge-view';
import { legionellaScreen, switchLegionellaTab } from './legionella/legionella-screen';
import {
  appendLegionellaRoom,
  renderLegionellaChecklistUI,
  saveLegionellaChecklist,
} from './legionella/prevention-tab';
import { renderLegionellaTempUI, saveLegionellaTemp } from './legionella/temperature-tab';
import {
  closeAddOggettoModal,
  lostItemForm,
  openAddOggettoModal,
  saveOggettoSmarrito,
} from './lost-found/lost-item-form';
import { loadOggettiSmarriti, restituisciOggetto } from './lost-found/lost-items';
import { visualizzaFotoSmarrito } from './lost-found/photo-viewer';
import { closeRoomsManagement, openRoomsManagement, reception, switchRoomsTab } from './rooms/reception';
import {
  clearRoomBooking,
  forceCheckIn,
  forceCheckOut,
  loadRoomsGrid,
  saveRoomBooking,
} from './rooms/room-view';

/** Rooms, laundry, lost property and the legionella register. */
export const hotel = {
  screens: [laundryScreen, legionellaScreen],
  // Later dialogs lie above earlier ones.
  sheets: [reception, lostItemForm],
  managementViews: [linenCatalogueView, inChargeView],
  storeCards: { 'loc-config-laundry-card': storeLinenCard },
  storeValues: { LOCAL_LAUNDRY_CONFIG },
  operations: {
    openRoomsManagement,
    openAddOggettoModal,
    initGlobalLaundryListener,
    loadLaundryConfig,
    loadLocalLaundryAdminConfig,
  },
  outside: {
    closeRoomsManagement,
    switchRoomsTab,
    loadRoomsGrid,
    saveRoomBooking,
    forceCheckIn,
    forceCheckOut,
    clearRoomBooking,
    closeAddOggettoModal,
    saveOggettoSmarrito,
    loadOggettiSmarriti,
    visualizzaFotoSmarrito,
    restituisciOggetto,
    get GLOBAL_LAUNDRY_CATALOG() {
      return GLOBAL_LAUNDRY_CATALOG;
    },
    openLaundryManagement,
    renderGlobalLaundryItems,
    addGlobalLaundryItem,
    removeGlobalLaundryItem,
    addGlobalLaundryDest,
    removeGlobalLaundryDest,
    saveGlobalLaundryCatalog,
    renderLocalLaundryConfig,
    addLocalLaundryItem,
    removeLocalLaundryItem,
    saveLocalLaundryConfig,
    initLaundryUI,
    updateLaundryTheme,
    modQty,
    autoFillHubStock,
    saveLaundryMovement,
    loadRegistroLaundry,
    openLegionellaManagement,
    initLegionellaAdminConfig,
    saveLegionellaAdminConfig,
    switchLegionellaTab,
    renderLegionellaTempUI,
    renderLegionellaChecklistUI,
    renderLegionellaDocsUI,
    appendLegionellaRoom,
    saveLegionellaTemp,
    saveLegionellaChecklist,
    saveLegionellaDoc,
    loadLegionellaLogs,
  },
  ready() {
    for (const show of [renderGlobalLaundryItems, renderLocalLaundryConfig, refreshForm])
      whenCatalogueChanges(show);
    for (const show of [renderLocalLaundryConfig, refreshForm]) LOCAL_LAUNDRY_CONFIG.whenSet(show);
    followEndOfMovements();
    keepDaily('laundry-registry-list', showChosenMovements);
  },
} satisfies Subsystem;
