import { type ModuleMap, perStore } from '../ground/state';
import { text } from '../shell/dictionary';
import type { Stock } from './stock';

/** The store whose gases are shown, and where its cylinders come from. */
export interface GasStore {
  name: string;
  /** It only has its own tanks: its cylinders are in the store that serves it. */
  isServed: boolean;
  /** The store in whose stock its cylinders are. */
  source: string;
  /** Display name of that store. */
  sourceName: string;
}

/** The store's modules, as they were when its gases were last loaded. */
export const CURRENT_DOC_FEATURES = perStore<ModuleMap>(() => ({}));

/** The store on the screen; `null` until its record has been read, so that nothing can be changed before. */
export const gasStore = perStore<GasStore | null>(() => null);

/** The stock of each gas, as that store sees it. */
export const LOCAL_GAS_STOCK = perStore<Stock>(() => ({}));

/** A served store without a chosen `gas_hub_servente` uses its own stock. */
export function gasStoreFrom(name: string, { gas_hub_mode, gas_hub_servente }: ModuleMap): GasStore {
  const isServed = gas_hub_mode === 'SLAVE';
  const hub = isServed ? gas_hub_servente : name;
  return { name, isServed, source: hub || name, sourceName: hub || text('js_gas_mag_centrale') };
}
