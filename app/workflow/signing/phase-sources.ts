import { followCatalogue, GLOBAL_PRODUCTS_CACHE } from '../../goods/product-record';
import { operations } from '../../ground/operations';
import { readKnown } from '../../ground/reading';
import { select } from '../../ground/selection';
import { pause } from '../../ground/silence';
import { state } from '../../ground/state';
import { CONFIG_MACCHINARI, equipmentRecords, inUse } from '../../readings/equipment';
import { JUST_MEASURED_MACHINES } from '../../readings/hand-off';
import { readingsOf } from '../../readings/reading-record';
import { startOfDay } from '../../shell/dates';
import { CONFIG_CHECKLISTS, checklistLoaded } from '../checks-record';
import { fridgeOf, readRoom } from '../minibar/minibar-record';
import { CONFIG_PRODUCTS, productConfigLoaded } from '../product-checks-record';
import { CONFIG_FASI, isRead } from '../schedule-record';
import { machineStatuses, readingsCountFrom } from './machine-status';
import type { PhaseSources } from './open-phase';

const LONGEST = 2000;
const A_MOMENT = 50;

/**
 * Waits a moment for what the store has configured, and says whether it is there: a phase that asks for nothing, because
 * nothing is known yet, could be signed. A module that is switched off is waited for, but not insisted on.
 */
export async function isConfigured(): Promise<boolean> {
  const modules = state.CURRENT_LOCALE_FEATURES ?? {};
  const insisted = () =>
    isRead(CONFIG_FASI.value) &&
    checklistLoaded.value &&
    (productConfigLoaded.value || !modules.prodotti) &&
    (equipmentRecords.value !== null || !modules.macchinari);
  const all = () => insisted() && productConfigLoaded.value && equipmentRecords.value !== null;

  if (!productConfigLoaded.value) operations.loadProductConfig();
  operations.loadMacchinariConfig();
  for (let waited = 0; !all() && waited < LONGEST; waited += A_MOMENT) await pause(A_MOMENT);
  return insisted();
}

/** What the open store asks for in a phase, and what is known of it now. */
export async function sourcesOf(store: string, phase: string): Promise<PhaseSources> {
  const now = new Date();
  const isRoom = state.CURRENT_LOCALE_TYPE === 'rooms';
  const products = CONFIG_PRODUCTS.value[isRoom ? 'APERTURA' : phase] ?? { random: false, items: [] };
  const ofToday = select({ from: readingsOf(store), where: [['timestamp', '>=', startOfDay(now)]] });
  const [readings, room] = await Promise.all([
    readKnown(ofToday),
    isRoom ? readRoom(store).catch(console.warn) : undefined,
    products.items.some(({ isCategory }) => isCategory) && followCatalogue().catch(console.warn),
  ]);
  const from = readingsCountFrom(phase, CONFIG_FASI.value, now);
  return {
    checks: CONFIG_CHECKLISTS.value[phase] ?? [],
    products,
    catalogue: GLOBAL_PRODUCTS_CACHE,
    equipment: inUse(CONFIG_MACCHINARI.value),
    statuses: machineStatuses(
      readings.docs.map((reading) => reading.data()),
      from,
      JUST_MEASURED_MACHINES.value,
    ),
    inventory: isRoom ? fridgeOf(room || undefined) : null,
  };
}
