import { catalogue } from '../../goods/product-record';
import { storeNow } from '../../ground/clock';
import { operations } from '../../ground/operations';
import { readKnown } from '../../ground/reading';
import { select } from '../../ground/selection';
import { state } from '../../ground/state';
import { isTrueWithin } from '../../ground/timeouts';
import { CONFIG_MACCHINARI, equipmentRecords, inUse } from '../../readings/equipment-record';
import { JUST_MEASURED_MACHINES } from '../../readings/just-measured';
import { readingsOf } from '../../readings/reading-record';
import { CONFIG_CHECKLISTS, checklistLoaded } from '../checks-record';
import { fridgeOf, readRoom } from '../minibar/minibar-record';
import {
  CONFIG_PRODUCTS,
  type PhaseProducts,
  type ProductChecks,
  productConfigLoaded,
} from '../product-checks-record';
import { lastVehicleSignature } from '../recent-records';
import { CONFIG_FASI, isRead } from '../schedule-record';
import { machineStatuses, readingsCountFrom, sensorsCountFrom } from './machine-status';
import type { Opening, PhaseSources } from './open-phase';
import { askedProducts, asksForMachines, isQuestion, movedSince } from './phase-tasks';

const CONFIGURATION_TIMEOUT = 6000;

/** The products that a phase asks for. A hotel room has one list for all of its phases. */
const productsOf = (phase: string): PhaseProducts =>
  CONFIG_PRODUCTS.value[state.CURRENT_LOCALE_TYPE === 'rooms' ? 'APERTURA' : phase] ?? {
    random: false,
    items: [],
  };

const DAY = 86_400_000;

/**
 * A minibar's products. Those moved to another category in the last day are included: an open phase may still list
 * them.
 */
export const minibarProducts = (phase: string) => [
  ...askedProducts(productsOf(phase), catalogue.records),
  ...movedSince(+storeNow() - DAY, productsOf(phase), catalogue.records),
];

const namesCategory = ({ items }: PhaseProducts) => items.some(({ isCategory }) => isCategory);

/** Whether the store's machines have loaded. Also `true` if the phase asks for no readings. */
const knowsMachines = (phase: string) =>
  equipmentRecords.value !== null || !asksForMachines(CONFIG_CHECKLISTS.value[phase] ?? []);

/** Whether a module of the open store is switched off; `false` while the modules are unknown. */
const isOff = (module: 'macchinari' | 'prodotti') => {
  const modules = state.CURRENT_LOCALE_FEATURES;
  return modules !== null && !modules[module];
};

/** Hotel rooms always have readings and a minibar, even if the modules for them are switched off. */
const isAskedFor = (module: 'macchinari' | 'prodotti') =>
  state.CURRENT_LOCALE_TYPE === 'rooms' || !isOff(module);

/** Loads the catalogue early if a phase asks for all products of a category, as loading takes a while. */
export const readCategories = (products: ProductChecks) =>
  Object.values(products).some(namesCategory) && catalogue.follow().catch(console.warn);

/**
 * Waits for the store's configuration, and returns whether it has loaded. Without it, a user could sign a phase without
 * its tasks.
 */
export async function isConfigured(phase: string): Promise<boolean> {
  const isThere = () =>
    isRead(CONFIG_FASI.value) &&
    checklistLoaded.value &&
    (!isAskedFor('prodotti') ||
      (productConfigLoaded.value && (catalogue.isRead || !namesCategory(productsOf(phase))))) &&
    (!isAskedFor('macchinari') || knowsMachines(phase));

  if (!productConfigLoaded.value) operations.loadProductConfig();
  operations.loadMacchinariConfig();
  return isTrueWithin(isThere, CONFIGURATION_TIMEOUT);
}

/** Collects the configuration and the current data of a phase. */
export async function sourcesOf({ store, phase, since, day }: Opening): Promise<PhaseSources> {
  const isRoom = state.CURRENT_LOCALE_TYPE === 'rooms';
  const checks = CONFIG_CHECKLISTS.value[phase] ?? [];
  const ofPhase = readingsCountFrom(phase, CONFIG_FASI.value, day, since);
  const from = phase === 'DESTINAZIONE' ? new Date(Math.max(+ofPhase, lastVehicleSignature() + 1)) : ofPhase;
  const sensorsFrom = sensorsCountFrom(ofPhase, from, storeNow());
  const counting = select({ from: readingsOf(store), where: [['timestamp', '>=', sensorsFrom]] });
  const [readings, room] = await Promise.all([
    readKnown(counting),
    isRoom ? readRoom(store).catch(console.warn) : undefined,
  ]);
  return {
    checks: isAskedFor('macchinari') ? checks : checks.filter(isQuestion),
    products: isAskedFor('prodotti') ? productsOf(phase) : { random: false, items: [] },
    catalogue: catalogue.records,
    equipment: inUse(CONFIG_MACCHINARI.value),
    statuses: machineStatuses(
      readings.docs.map((reading) => reading.data()),
      from,
      JUST_MEASURED_MACHINES.value,
      CONFIG_MACCHINARI.value,
      sensorsFrom,
    ),
    fridge: isRoom ? fridgeOf(room || undefined) : null,
  };
}
