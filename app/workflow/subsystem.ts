import type { Subsystem } from '../frame/subsystem';
import { catalogue } from '../goods/product-record';
import { whenClockStateChanges } from '../ground/clock';
import { equipmentRecords } from '../readings/equipment-record';
import { setWorkingDayStart } from '../register/period';
import { setOnePhaseCheck } from '../shell/print-texts';
import { checklistView, loadRegistroChecklist } from './archive/checklist-view';
import { currentDashboardLogs, dayLog, openLocaleChecklist, viewDailyLogDetails } from './archive/day-log';
import { salvaGiustificazione } from './archive/justification';
import { loadGlobalProductsForDropdown, refillCatalogueSelects } from './catalogue-selects';
import {
  addLocaleCheckitem,
  checksCard,
  deleteChecklistItem,
  renderChecklistAdmin,
  saveChecklistToDB,
} from './checks-card';
import { CONFIG_CHECKLISTS, checklistLoaded, loadChecklistConfig } from './checks-record';
import { COMPLETED_TODAY } from './completed-today';
import { checkDailyStatus, hasAskedServer, repeatDailyCheck } from './daily-status';
import { dashboard, markPhaseComplete, resetChips, updateDashboard } from './dashboard';
import { updatePhaseDropdowns } from './phase-selects';
import {
  addProductItem,
  deleteProductItem,
  loadProductConfig,
  productChecksCard,
  renderProductConfig,
  saveProductDB,
  saveProductGlobalSettings,
  toggleProdAddMode,
} from './product-checks-card';
import { CONFIG_PRODUCTS, productConfigLoaded } from './product-checks-record';
import { recentRecords } from './recent-records';
import {
  gestisciMasterSwitch,
  gestisciSwitchTurno,
  loadTurniConfig,
  riempiOrariInput,
  salvaFase,
  salvaSoloOrari,
  scheduleCard,
  showSchedule,
  toggleDailyH24,
  toggleDailyModeUI,
} from './schedule-card';
import { CONFIG_FASI } from './schedule-record';
import { workingDay, workingHours } from './working-day';
import './workflow.css';

/** A store's working day: its phases, their checks, and the home screen. */
export const workflow = {
  screens: [
    {
      mode: 'dashboard',
      heading: ['tab_dashboard', '🏠 Dashboard'],
      content: dashboard,
      opened: updateDashboard,
    },
  ],
  registerViews: [checklistView],
  sheets: [dayLog],
  storeValues: {
    CONFIG_FASI,
    CONFIG_CHECKLISTS,
    checklistLoaded,
    CONFIG_PRODUCTS,
    productConfigLoaded,
    COMPLETED_TODAY,
  },
  storeCards: {
    'card-config-turni': scheduleCard,
    'card-config-checklist': checksCard,
    'card-config-prodotti': productChecksCard,
  },
  operations: {
    loadTurniConfig,
    loadChecklistConfig,
    loadProductConfig,
    loadProductSafe: loadProductConfig,
    loadGlobalProductsForDropdown,
    renderChecklistAdmin,
    updatePhaseDropdowns,
    checkDailyStatus,
    updateDashboard,
  },
  outside: {
    loadRegistroChecklist,
    salvaGiustificazione,
    openLocaleChecklist,
    viewDailyLogDetails,
    get currentDashboardLogs() {
      return currentDashboardLogs;
    },
    markPhaseComplete,
    resetChips,
    loadChecklistSafe: loadChecklistConfig,
    toggleDailyModeUI,
    toggleDailyH24,
    riempiOrariInput,
    gestisciMasterSwitch,
    gestisciSwitchTurno,
    salvaSoloOrari,
    salvaFase,
    addLocaleCheckitem,
    deleteChecklistItem,
    saveChecklistToDB,
    renderProductConfig,
    toggleProdAddMode,
    addProductItem,
    deleteProductItem,
    saveProductGlobalSettings,
    saveProductDB,
    get GLOBAL_PRODUCTS_FOR_SELECT() {
      return Object.fromEntries(catalogue.records.map((product) => [product.code, product]));
    },
  },
  ready() {
    setOnePhaseCheck(() => CONFIG_FASI.value.daily_mode === true);
    setWorkingDayStart(() => workingHours(workingDay())[0]);
    CONFIG_FASI.whenSet(showSchedule);
    CONFIG_FASI.whenSet(repeatDailyCheck);
    whenClockStateChanges(repeatDailyCheck);
    whenClockStateChanges(updateDashboard);
    for (const shown of [CONFIG_FASI, COMPLETED_TODAY, recentRecords, hasAskedServer])
      shown.whenSet(updateDashboard);
    for (const shown of [CONFIG_CHECKLISTS, checklistLoaded, equipmentRecords])
      shown.whenSet(renderChecklistAdmin);
    for (const shown of [CONFIG_PRODUCTS, productConfigLoaded]) shown.whenSet(renderProductConfig);
    catalogue.whenChanged(refillCatalogueSelects);
  },
} satisfies Subsystem;
