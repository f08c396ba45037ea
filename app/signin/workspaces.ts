import { applyRolePermissions, hideAllScreens, MANAGEMENT_VIEWS } from '../frame/screens';
import { completePage } from '../frame/whole-page';
import { clearAllListeners } from '../ground/listeners';
import { operations } from '../ground/operations';
import { element, focusOn, hide, show } from '../ground/page';
import { readSoon } from '../ground/reading';
import { may } from '../ground/rights';
import { state, stay, WHOLE_GROUP, type WorkspaceMode } from '../ground/state';
import { showCustomAlert } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { CENTRAL_WAREHOUSE, storeRecords } from '../stores/store-record';
import { forgetAccount } from './sign-out';
import { selectLocale } from './store-entry';
import { loadLocalesForSelection } from './store-picker';

/** Takes an office user from the workspace menu to one of the three ways to work. */
export function enterSuperadminMode(mode: WorkspaceMode) {
  completePage();
  state.SUPERADMIN_MODE = mode;
  hide('superadmin-menu-card', 'tab-parco', 'tab-report');
  show('app-tabs', mode !== 'LOCALE');
  if (mode === 'VIEW') openGroupView();
  else if (mode === 'FULL') openManagement();
  else openStoreChoice();
}

function openGroupView() {
  state.CURRENT_LOCALE = WHOLE_GROUP;
  hide('topbar-locale-title');
  // The permissions of the group view show its tabs and open the control room.
  applyRolePermissions();
  operations.initSAGraphs();
}

/** Total management works above the stores while the central warehouse, or else the first store, stands open. */
async function openManagement() {
  hide('topbar-locale-title');
  // The permissions of total management leave its tab alone and open the options.
  applyRolePermissions();
  setTimeout(() => operations.loadCompanyData(), 500);
  const mine = stay;
  try {
    const stores = (await readSoon(storeRecords())).docs.map((store) => store.id);
    if (mine !== stay) return;
    if (stores.length === 0) showCustomAlert(text('js_err_nessun_locale_sys'), text('js_sistema_vuoto'));
    else await selectLocale(stores.includes(CENTRAL_WAREHOUSE) ? CENTRAL_WAREHOUSE : stores[0]!, true);
  } catch (error) {
    console.error(error);
  }
}

/** Leads back to the workspace menu; whoever has none, such as a reader, is signed out. */
export async function backToSuperadminMenu() {
  if (!may('chooseWorkspace')) {
    await forgetAccount();
    return;
  }
  leaveStore();
  hide('location-select-card');
  show('superadmin-menu-card');
  state.SUPERADMIN_MODE = null;
  element('app')?.scrollTo({ top: 0, behavior: 'smooth' });
  focusOn('#superadmin-menu-card h1');
}

/** Leads from a store back to the choice of stores. */
export function backToStoreChoice() {
  leaveStore();
  hide('superadmin-menu-card');
  if (may('chooseWorkspace')) state.SUPERADMIN_MODE = 'LOCALE';
  openStoreChoice();
}

function leaveStore() {
  clearAllListeners();
  hideAllScreens();
  hide('app-tabs', 'topbar-locale-title', ...MANAGEMENT_VIEWS);
  state.CURRENT_LOCALE = null;
}

function openStoreChoice() {
  show('location-select-card');
  focusOn('#location-select-card h1');
  loadLocalesForSelection();
}
