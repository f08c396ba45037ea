import { completePage } from '../frame/deferred-drawing';
import { applyRolePermissions, hideAllScreens, MANAGEMENT_VIEWS } from '../frame/screens';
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

/** Opens one of the three workspaces of an office user. */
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
  // Shows the tabs of the group view, and opens the control room.
  applyRolePermissions();
  operations.initSAGraphs();
}

/**
 * Opens the workspace "full management". It needs an open store: the central warehouse or, if there is none, the first
 * store.
 */
async function openManagement() {
  hide('topbar-locale-title');
  // Opens the options, and hides all other tabs.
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

/** Returns to the workspace menu. Users whose role has no such menu, such as `lettore`, are signed out. */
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

/** Returns from a store to the choice of stores. */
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
