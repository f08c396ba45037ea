import { catalogue } from '../../goods/product-record';
import { storeNow } from '../../ground/clock';
import { operations } from '../../ground/operations';
import { readKnown } from '../../ground/reading';
import { select } from '../../ground/selection';
import { state } from '../../ground/state';
import { isTrueWithin } from '../../ground/timeouts';
import { CONFIG_MACCHINARI, equipmentRecords, inUse } from '../../readings/equipment-record';
import { JUST_MEASURED_MACHINES } from '../../readings/hand-off';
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

const PATIENCE = 6000;

/** The products that a phase asks for; a room has one list for all of its phases. */
const productsOf = (phase: string): PhaseProducts =>
  CONFIG_PRODUCTS.value[state.CURRENT_LOCALE_TYPE === 'rooms' ? 'APERTURA' : phase] ?? {
    random: false,
    items: [],
  };

const A_DAY = 86_400_000;

/** What belongs in a minibar now: its list, or a category on it, may be changed while a phase stands open. */
export const minibarProducts = (phase: string) => [
  ...askedProducts(productsOf(phase), catalogue.records),
  ...movedSince(+storeNow() - A_DAY, productsOf(phase), catalogue.records),
];

const namesCategory = ({ items }: PhaseProducts) => items.some(({ isCategory }) => isCategory);

/** Whether a phase can be put together as far as its machines are concerned: it may ask for none. */
const knowsMachines = (phase: string) =>
  equipmentRecords.value !== null || !asksForMachines(CONFIG_CHECKLISTS.value[phase] ?? []);

/**
 * Whether a module of the open store is switched off: nobody may be asked for what could only be taken off the list in its
 * hidden card. As long as nobody knows what the store uses, nothing is off.
 */
const isOff = (module: 'macchinari' | 'prodotti') => {
  const modules = state.CURRENT_LOCALE_FEATURES;
  return modules !== null && !modules[module];
};

/** A room is asked for its readings and its minibar whatever it uses. */
const isAskedFor = (module: 'macchinari' | 'prodotti') =>
  state.CURRENT_LOCALE_TYPE === 'rooms' || !isOff(module);

/** Reads the catalogue as soon as a store asks for whole categories of it: that takes a while. */
export const readCategories = (products: ProductChecks) =>
  Object.values(products).some(namesCategory) && catalogue.follow().catch(console.warn);

/**
 * Waits a moment for what the store has configured, and says whether it is there: a phase that asks for nothing, because
 * nothing is known yet, could be signed. In a room that would empty the minibar.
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
  return isTrueWithin(isThere, PATIENCE);
}

/** What the open store asks for in a phase, and what is known of it now. */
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
