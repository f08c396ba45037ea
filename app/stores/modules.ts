import type { StoreCard } from '../frame/subsystem';
import type { ModuleMap, ModuleSwitch, StoreType } from '../ground/state';
import { changesOf } from '../ground/stored';
import type { TextKey } from '../shell/dictionary';

/** A switch on the configuration screen: its module, element ID, icon and name. */
export type Offer = [
  module: ModuleSwitch,
  id: string,
  icon: string,
  name: TextKey | [italian: string, english: string],
];

export const DAILY_WORK: Offer[] = [
  ['merci', 'feat-switch-merci', '📦', 'opt_mod_merci_testo'],
  ['macchinari', 'feat-switch-macchinari', '❄️', 'opt_mod_macc_testo'],
  ['prodotti', 'feat-switch-prodotti', '🥩', 'opt_mod_prod_testo'],
  ['buffet', 'feat-switch-buffet', '🥐', 'opt_mod_buffet_testo'],
  ['hotel_laundry', 'feat-switch-laundry', '🧺', 'opt_mod_lavanderia_testo'],
  ['gas', 'feat-switch-gas', '💨', 'opt_mod_gas_testo'],
  ['smaltimento', 'feat-switch-smaltimento', '🛢️', 'opt_mod_oli_testo'],
  ['scarti', 'feat-switch-scarti', '🗑️', 'opt_mod_scarti_testo'],
  ['pulizie', 'feat-switch-pulizie', '🧹', 'opt_mod_pulizie_testo'],
  ['tamponi', 'feat-switch-tamponi', '🔬', 'opt_mod_tamponi_testo'],
  ['allergeni', 'feat-switch-allergeni', '🌾', 'opt_mod_allergeni_testo'],
  ['comande', 'feat-switch-comande', '📝', ['Modulo Comande & KDS', 'Orders & KDS Module']],
  ['etichette', 'feat-switch-etichette', '🏷️', 'opt_mod_etichette_testo'],
];

export const DOCUMENTS: Offer[] = [
  ['sicurezza', 'feat-switch-sicurezza', '🦺', 'opt_mod_sicurezza_testo'],
  ['sds', 'feat-switch-sds', '🧪', 'opt_mod_chimici_testo'],
  ['pest_control', 'feat-switch-pest', '🐭', 'opt_mod_pest_testo'],
];

const ON_UNLESS_SWITCHED_OFF: ModuleSwitch[] = ['allergeni', 'sds', 'pest_control'];

/** Whether a module's switch is on. If the store's record does not say so, a default applies. */
export const isSwitchedOn = (modules: ModuleMap, module: ModuleSwitch, type: StoreType | null): boolean =>
  modules[module] ??
  (ON_UNLESS_SWITCHED_OFF.includes(module) ||
    (module === 'etichette' && type !== 'rooms' && type !== 'mobile'));

/** These modules have no switch on the screen, and are stored as off. */
const WITHOUT_SWITCH = { hotel_housekeeping: false, hotel_spa: false, hotel_minibar: false };

/**
 * Returns which modules of a store are on, according to the switches on the screen. The store's record keeps them in
 * this form.
 */
export const moduleMapOf = (
  isOn: (id: string) => boolean,
  gasHub: Required<Pick<ModuleMap, 'gas_hub_mode' | 'gas_hub_servente'>>,
): ModuleMap => ({
  ...WITHOUT_SWITCH,
  ...Object.fromEntries([...DAILY_WORK, ...DOCUMENTS].map(([module, id]) => [module, isOn(id)])),
  pos_only: isOn('feat-switch-pos-only'),
  ...gasHub,
});

/** Returns a store's modules as the configuration screen shows them, with defaults for missing ones. */
export const withDefaults = (modules: ModuleMap, type: StoreType | null): ModuleMap => ({
  ...Object.fromEntries(
    [...DAILY_WORK, ...DOCUMENTS].map(([module]) => [module, isSwitchedOn(modules, module, type)]),
  ),
  ...WITHOUT_SWITCH,
  pos_only: modules.pos_only === true,
  gas_hub_mode: modules.gas_hub_mode || 'MASTER',
  gas_hub_servente: modules.gas_hub_servente ?? '',
});

/**
 * Returns only the modules that the user has switched: a colleague may have changed others meanwhile. If none are
 * stored yet, returns all.
 */
export const changedModules = (switches: ModuleMap, stored: ModuleMap | undefined, type: StoreType | null) =>
  stored ? changesOf(switches, withDefaults(stored, type)) : switches;

/** The module on which a configuration card depends. Cards that are missing here do not depend on modules. */
const MODULE_OF_CARD: Partial<Record<StoreCard, ModuleSwitch>> = {
  'loc-config-merci-card': 'merci',
  'card-config-prodotti': 'prodotti',
  'loc-config-laundry-card': 'hotel_laundry',
  'card-config-macchinari': 'macchinari',
  'loc-config-gas-card': 'gas',
  'loc-config-olio-card': 'smaltimento',
  'loc-config-pulizie-card': 'pulizie',
  'loc-config-stampanti-card': 'comande',
};

/**
 * Returns each configuration card that depends on a module of the store, and whether to show it. A hotel room always
 * shows the equipment card, which lists its pools.
 */
export const moduleCards = (modules: ModuleMap, type: StoreType | null): [StoreCard, boolean][] =>
  (Object.entries(MODULE_OF_CARD) as [StoreCard, ModuleSwitch][]).map(([card, module]) => [
    card,
    modules[module] === true || (module === 'macchinari' && type === 'rooms'),
  ]);
