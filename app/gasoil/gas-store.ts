import { type ModuleMap, perStore } from '../ground/state';
import { text } from '../shell/dictionary';
import type { Stock } from './stock';

/** The store whose gases are shown, and where its cylinders come from. */
export interface GasStore {
  name: string;
  /** It has tanks of its own alone: its cylinders lie in the store that serves it. */
  isServed: boolean;
  /** The store in whose stock its cylinders are. */
  source: string;
  /** How that one is named to people. */
  sourceName: string;
}

/** The store's modules, as they were when its gases were last loaded. */
export const CURRENT_DOC_FEATURES = perStore<ModuleMap>(() => ({}));

/** The store whose gases are on the screen; `null` until its record has been read: before that nothing is changed. */
export const gasStore = perStore<GasStore | null>(() => null);

/** What there is of each gas, as that store sees it. */
export const LOCAL_GAS_STOCK = perStore<Stock>(() => ({}));

/** A served store for which nobody has named another one draws from what it has itself. */
export function gasStoreFrom(name: string, { gas_hub_mode, gas_hub_servente }: ModuleMap): GasStore {
  const isServed = gas_hub_mode === 'SLAVE';
  const hub = isServed ? gas_hub_servente : name;
  return { name, isServed, source: hub || name, sourceName: hub || text('js_gas_mag_centrale') };
}
