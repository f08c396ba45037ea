import { markTab } from '../../frame/tab-marks';
import { operations } from '../../ground/operations';
import { element, keepFresh, show } from '../../ground/page';
import { loadRegistroBuffet } from '../buffet/buffet-register';
import { refreshStoreTrend } from '../trend/store-trend';
import { choosePreset, isDayOver, type Preset } from './period';
import { loadRegistro } from './reading-list';

interface View {
  tab: string;
  /** Runs when the view is opened, and when the days change. */
  load: () => void;
  /** Shows what happened on the days of the register, and not something of its own choice. */
  ofPeriod: boolean;
}

/** The views of the store's register. The folders that own the other four bring their content and their loaders. */
const VIEWS = {
  temp: { tab: 'btn-reg-temp', load: loadRegistro, ofPeriod: true },
  checklist: { tab: 'btn-reg-check', load: () => operations.loadRegistroChecklist?.(), ofPeriod: true },
  buffet: { tab: 'btn-reg-buffet', load: loadRegistroBuffet, ofPeriod: true },
  merci: { tab: 'btn-reg-merci', load: () => operations.loadRegistroMerci?.(), ofPeriod: true },
  fornitori: { tab: 'btn-reg-fornitori', load: () => operations.loadAlboFornitori?.(), ofPeriod: false },
  pulizie: { tab: 'btn-reg-pulizie', load: () => operations.loadRegistroPulizie?.(), ofPeriod: false },
} satisfies Record<string, View>;

export type RegisterView = keyof typeof VIEWS;

/** The view that is open, by its given name. */
export let CURRENT_REG_TAB: RegisterView = 'temp';

export function switchRegistroView(view: RegisterView) {
  CURRENT_REG_TAB = view;
  const { tab, load, ofPeriod } = VIEWS[view];
  for (const name of Object.keys(VIEWS)) show(`view-reg-${name}`, name === view);
  show('local-reg-controls', ofPeriod);
  show('register-machine-filters', view === 'temp');
  markTab(element(tab)!);
  if (view === 'temp') refreshStoreTrend();
  load();
}

/** Shows the view that is open for the days that are chosen now. */
export const applyCorrectFilter = () => VIEWS[CURRENT_REG_TAB].load();

const MINUTE = 60_000;

/** A register that was left open over night goes on with the new day. */
export const keepDaysTrue = () =>
  keepFresh('local-reg-controls', () => isDayOver() && applyCorrectFilter(), MINUTE);

export function setLocalRegPreset(preset: Preset) {
  choosePreset(preset);
  applyCorrectFilter();
}
