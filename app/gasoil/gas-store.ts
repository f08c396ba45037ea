import { type ModuleMap, perStore } from '../ground/state';
import { text } from '../shell/dictionary';
import type { Stock } from './stock';

/** The store whose gases are shown, and where its cylinders come from. */
export interface GasStore {
  name: string;
  /**
   * Whether this store is set up to get its cylinders from another one. Until a user has chosen that store, `source` is
   * this store.
   */
  isServed: boolean;
  /** The store whose stock has the cylinders. */
  source: string;
  /** Name of the store `source`, as the screen shows it. */
  sourceName: string;
}

/** The store's settings for the modules of the application, as last read by the gas screen. */
export const CURRENT_DOC_FEATURES = perStore<ModuleMap>(() => ({}));

/** The store on the screen; `null` until its modules are known, so that nothing can be changed before. */
export const gasStore = perStore<GasStore | null>(() => null);

/** The gases of the store on the screen, including the cylinders of a store that supplies it. */
export const LOCAL_GAS_STOCK = perStore<Stock>(() => ({}));

/** Returns which store keeps the cylinders: this one, or the one that supplies it. */
export function gasStoreFrom(name: string, { gas_hub_mode, gas_hub_servente }: ModuleMap): GasStore {
  const isServed = gas_hub_mode === 'SLAVE';
  const hub = isServed ? gas_hub_servente : name;
  return { name, isServed, source: hub || name, sourceName: hub || text('js_gas_mag_centrale') };
}
