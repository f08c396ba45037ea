import { clearAllListeners } from '../ground/listeners';
import { operations } from '../ground/operations';
import { element, focusOn, hide, isDisplayed, show } from '../ground/page';
import { may } from '../ground/rights';
import { isInsideOperationalUnit, openStore, state } from '../ground/state';
import { entryActions } from './subsystem';
import { markTab, unmarkAllTabs } from './tab-marks';
import { isTillOnly, SIDEBAR, showModuleTabs, sidebarContext, sidebarFor } from './tabs';

const markTabOf = (id: string) => {
  const tab = element(id);
  if (tab) markTab(tab);
};

export const hideAllScreens = () => {
  for (const screen of document.querySelectorAll('.mode')) screen.classList.add('hidden');
  unmarkAllTabs();
};

/** Shows one screen, and hides the others. Also shows the module tabs that the open store offers. */
export function setMode(mode: string) {
  document.querySelector('.app-workspace')?.scrollTo(0, 0);
  document.body.classList.toggle('lock-tabs', !isInsideOperationalUnit());
  hideAllScreens();
  entryActions.get(mode)?.();
  show(`mode-${mode}`);
  markTabOf(`tab-${mode}`);
  showModuleTabs();
  focusOn(`#mode-${mode} > h1`);
}

/** The views of the options screen, the list of stores first. Only one of them is shown. */
export const MANAGEMENT_VIEWS = [
  'admin-view-locali',
  'admin-view-config-locale',
  'admin-view-users',
  'admin-view-allergeni',
  'admin-view-labels',
  'admin-view-company-settings',
  'admin-view-laundry-global',
  'admin-view-legionella-global',
  'admin-view-global-docs',
  'admin-view-global-products',
  'admin-view-global-suppliers',
];

/** Shows one view of the options screen from its top, and hides the others. */
export function showManagementView(view: string) {
  hide(...MANAGEMENT_VIEWS);
  show(view);
  document.querySelector('.app-workspace')?.scrollTo({ top: 0, behavior: 'smooth' });
  focusOn(`#${view} h2`);
}

/**
 * Opens the options: a store's administrator configures that store, and the head office gets the list of all stores.
 */
export function openOptions() {
  const store = openStore();
  const ofOneStore = may('setUpStore') && !may('manageStores') && store !== null;
  if (ofOneStore) operations.configureLocale(store);
  else {
    if (may('manageStores') && state.SUPERADMIN_MODE !== 'FULL') leaveStoreForManagement();
    if (may('manageStores') || state.SUPERADMIN_MODE === 'FULL') showManagementView('admin-view-locali');
  }
  show('btn-back-locali-list', !ofOneStore);
}

function leaveStoreForManagement() {
  clearAllListeners();
  state.CURRENT_LOCALE = null;
  state.SUPERADMIN_MODE = 'FULL';
  hide('topbar-locale-title');
  showSidebar(sidebarFor(sidebarContext()));
}

const showSidebar = (entries: Set<string>) => {
  for (const entry of SIDEBAR) show(entry, entries.has(entry));
};

/**
 * Shows the sidebar for the user's role, workspace and store. Also opens the first screen of the group view, of full
 * management, and of a till.
 */
export function applyRolePermissions() {
  const now = sidebarContext();
  const entries = sidebarFor(now);
  const hadHome = isDisplayed('tab-dashboard');
  showSidebar(entries);

  if (entries.has('tab-parco')) return setMode('parco');
  // A store that is only a till has no home screen, so open the orders instead.
  if (isTillOnly(now) && (isDisplayed('mode-dashboard') || (hadHome && isDisplayed('mode-opzioni'))))
    setTimeout(() => isTillOnly(sidebarContext()) && setMode('comande'), 150);
  if (now.mode === 'FULL' && entries.has('tab-opzioni') && !isDisplayed('mode-opzioni')) setMode('opzioni');
  if (now.mode !== 'LOCALE') show('tile-user-management', may('manageStaff', now.role));
}
