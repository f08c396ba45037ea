import type { RegisterView } from '../frame/subsystem';
import { markTab } from '../frame/tab-marks';
import { operations } from '../ground/operations';
import { element, hide, keepFresh, show } from '../ground/page';
import { may } from '../ground/rights';
import { state } from '../ground/state';
import { hasNewDayBegun, type Preset, registerDays } from './period';

/** The views of a store's register, such as the one for deliveries, in the order of their tabs. */
let views: RegisterView[] = [];

/** The ID of the open view. */
export let CURRENT_REG_TAB: RegisterView['id'] = 'temp';

const ORDER: RegisterView['id'][] = ['temp', 'checklist', 'buffet', 'merci', 'fornitori', 'pulizie'];

/** Sets which views the register has, such as readings and deliveries. Returns them in the order of their tabs. */
export function setViews(brought: RegisterView[]) {
  views = brought.toSorted((one, other) => ORDER.indexOf(one.id) - ORDER.indexOf(other.id));
  return views;
}

const openView = () => views.find(({ id }) => id === CURRENT_REG_TAB)!;

export function switchRegistroView(id: RegisterView['id']) {
  CURRENT_REG_TAB = id;
  for (const view of views) {
    show(`view-reg-${view.id}`, view.id === id);
    show(`filters-${view.id}`, view.id === id);
  }
  const { tab, ofPeriod, opened, load } = openView();
  show('local-reg-controls', ofPeriod);
  markTab(element(tab.id)!);
  opened?.();
  load();
}

/** Reloads the open view for the selected days. */
export const applyCorrectFilter = () => openView().load();

const MINUTE = 60_000;

/** Reloads an open register when a new day begins, unless the user has typed the days. */
export const keepDaysCurrent = () =>
  keepFresh('local-reg-tabs-container', () => hasNewDayBegun() && applyCorrectFilter(), MINUTE);

export function setLocalRegPreset(preset: Preset) {
  registerDays.choose(preset);
  applyCorrectFilter();
}

const OF_STORE = ['local-reg-controls', 'local-stats-panel', 'local-print-panel', 'local-reg-tabs-container'];
const OF_GROUP = ['sa-register-controls', 'sa-global-graph-panel'];

/** Shows the register of the open store, or of all stores if the user has opened the view of the whole company. */
export function openRegister() {
  const ofGroup = state.SUPERADMIN_MODE === 'VIEW' && may('seeGroup');
  for (const id of OF_STORE) show(id, !ofGroup);
  for (const id of OF_GROUP) show(id, ofGroup);
  if (ofGroup) {
    hide(...views.map(({ id }) => `view-reg-${id}`));
    show('view-reg-temp');
    operations.loadGlobalRegister();
  } else if (state.CURRENT_LOCALE) {
    switchRegistroView('temp');
    operations.startTicketListener('LOCALE');
  } else console.info('Registro: nessun locale aperto.');
}
