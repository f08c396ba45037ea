import { show } from '../ground/page';
import { may } from '../ground/rights';
import {
  isInsideOperationalUnit,
  type ModuleMap,
  openStore,
  type Role,
  type StoreType,
  state,
  type WorkspaceMode,
} from '../ground/state';

/** For each module's tab, whether a store shows it. */
const MODULE_TABS: Record<string, (modules: ModuleMap, type: StoreType | null) => boolean | undefined> = {
  'tab-labels': (modules, type) => modules.etichette ?? (type !== 'rooms' && type !== 'mobile'),
  'tab-merci': (modules, type) => modules.merci && type !== 'mobile' && type !== 'rooms',
  'tab-rilevazione': (modules, type) => modules.macchinari || type === 'rooms',
  'tab-laundry': (modules) => modules.hotel_laundry,
  'tab-legionella': (modules) => modules.legionella_control,
  'tab-scarti': (modules) => modules.scarti,
  'tab-gas': (modules) => modules.gas,
  'tab-smaltimento': (modules) => modules.smaltimento,
  'tab-pulizie': (modules) => modules.pulizie,
  'tab-tamponi': (modules) => modules.tamponi,
  'tab-buffet': (modules) => modules.buffet,
  'tab-allergeni': (modules) => modules.allergeni,
  'tab-comande': (modules) => modules.comande,
};

/** The values that decide which entries the sidebar shows. */
export interface SidebarContext {
  role: Role;
  mode: WorkspaceMode | null;
  inStore: boolean;
  type: StoreType | null;
  modules: ModuleMap | null;
}

export const sidebarContext = (): SidebarContext => ({
  role: state.CURRENT_ROLE,
  mode: state.SUPERADMIN_MODE,
  inStore: openStore() !== null,
  type: state.CURRENT_LOCALE_TYPE,
  modules: state.CURRENT_LOCALE_FEATURES,
});

/**
 * The module tabs that a store offers. Until the store's record has arrived, a hotel room has only the tab for
 * readings, and other stores have none.
 */
export function moduleTabs(type: StoreType | null, modules: ModuleMap | null): Set<string> {
  if (!modules) return new Set(type === 'rooms' ? ['tab-rilevazione'] : []);
  return new Set(Object.keys(MODULE_TABS).filter((tab) => MODULE_TABS[tab]!(modules, type)));
}

/** Tabs inside the register that only a store with goods receipt has. */
const REGISTERS_OF_GOODS = ['btn-reg-merci', 'btn-reg-fornitori'];

/** Shows the module tabs of the store in which the user works, and none in the group view or full management. */
export function showModuleTabs() {
  const offered = isInsideOperationalUnit()
    ? moduleTabs(state.CURRENT_LOCALE_TYPE, state.CURRENT_LOCALE_FEATURES)
    : new Set<string>();
  for (const tab of Object.keys(MODULE_TABS)) show(tab, offered.has(tab));
  for (const tab of REGISTERS_OF_GOODS) show(tab, offered.has('tab-merci'));
}

const OTHER_ENTRIES = [
  'btn-back-sa-app',
  'tab-dashboard',
  'tab-parco',
  'tab-registro',
  'tab-report',
  'tab-opzioni',
];

/** All entries that the sidebar can show. */
export const SIDEBAR = [...OTHER_ENTRIES, ...Object.keys(MODULE_TABS)];

/** Whether a store is only a till: its staff see the orders, but neither a home screen nor the register. */
export const isTill = (modules: ModuleMap | null | undefined) =>
  modules?.comande === true && modules.pos_only === true;

/** Whether the user works in a store that is only a till. */
export const isTillOnly = ({ mode, inStore, modules }: SidebarContext) =>
  mode !== 'FULL' && mode !== 'VIEW' && inStore && isTill(modules);

/** The sidebar entries that a user sees. */
export function sidebarFor(context: SidebarContext): Set<string> {
  const { role, mode } = context;
  const manages = may('setUpStore', role);
  const entries = new Set<string>();
  if (may('chooseWorkspace', role)) entries.add('btn-back-sa-app');

  if (mode === 'VIEW' && may('seeGroup', role))
    return entries.add('tab-parco').add('tab-registro').add('tab-report');
  if (mode === 'FULL' && manages) return entries.add('tab-opzioni');

  for (const tab of moduleTabs(context.type, context.modules)) entries.add(tab);
  if (!isTillOnly(context)) {
    entries.add('tab-dashboard').add('tab-registro');
    if (manages) entries.add('tab-report');
  }
  if (manages && mode !== 'LOCALE') entries.add('tab-opzioni');
  return entries;
}
