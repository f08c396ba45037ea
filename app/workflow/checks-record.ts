import type { Transaction } from 'firebase/firestore';
import { follow } from '../ground/listeners';
import { readOnServer } from '../ground/reading';
import { openStore, perStore, type StoreType, state } from '../ground/state';
import { changeOnServer } from '../ground/writing';
import { storeConfig } from '../stores/store-record';
import { phasesOf } from './phases';

/** One thing that staff confirm when they complete a phase. */
export interface Check {
  text: string;
  /**
   * `standard` is a question; the others ask for readings: of all equipment (`temp_control`), of one type
   * (`tipo_…`) or of one machine (`macchinario_…`).
   */
  type: string;
}

/** What a check that asks for one machine begins with; the machine's name follows. */
export const ONE_MACHINE = 'macchinario_';

/** The checks of each phase, by phase key. */
export type Checklists = Record<string, Check[]>;

/** The open store's checklists, and whether they have been read: before that nobody may change them. */
export const CONFIG_CHECKLISTS = perStore<Checklists>(() => ({}));
export const checklistLoaded = perStore(() => false);

const checklistsOf = (store: string) => storeConfig<Checklists>(store, 'checklist');

/** Follows the checklists of the open store. One that has none works with empty ones. */
export function loadChecklistConfig() {
  const store = openStore();
  if (!store) return;
  checklistLoaded.value = false;
  follow('unsubscribeChecklist', checklistsOf(store), (snapshot) => {
    CONFIG_CHECKLISTS.value = checklistsFrom(snapshot.data(), state.CURRENT_LOCALE_TYPE);
    checklistLoaded.value = true;
  });
}

/** The checklists of any store, as the server has them. */
export const readChecklists = async (store: string) =>
  checklistsFrom((await readOnServer(checklistsOf(store))).data(), null);

/** Stored checklists as the screens use them. In older ones, a question is a plain text. */
function checklistsFrom(stored: Checklists | undefined, type: StoreType | null): Checklists {
  const phases =
    stored ?? Object.fromEntries(phasesOf(type === 'rooms' ? 'fisso' : type).map((phase) => [phase, []]));
  return Object.fromEntries(
    Object.entries(phases).map(([phase, checks]) => [
      phase,
      Array.isArray(checks) ? checks.map(checkFrom) : [],
    ]),
  );
}

const checkFrom = (stored: Partial<Check> | string | null): Check =>
  typeof stored === 'object' && stored
    ? { text: String(stored.text ?? ''), type: String(stored.type ?? 'standard') }
    : { text: String(stored ?? ''), type: 'standard' };

/** Changes the checklists of a store as the server has them now, so that what two people do at once is kept. */
export const changeChecklists = (
  store: string,
  type: StoreType | null,
  change: (checklists: Checklists) => Checklists,
) =>
  changeOnServer(async (transaction) => {
    const record = checklistsOf(store);
    const stored = await transaction.get(record);
    transaction.set(record, change(checklistsFrom(stored.data(), type)));
  });

/** The same checklists, which ask for a machine under its new name. */
const withMachineRenamed = (lists: Checklists, before: string, name: string): Checklists =>
  Object.fromEntries(
    Object.entries(lists).map(([phase, checks]) => [
      phase,
      checks.map((check) =>
        check.type === ONE_MACHINE + before ? { ...check, type: ONE_MACHINE + name } : check,
      ),
    ]),
  );

/** Changes the name of a machine in the checklists of a store, together with the machine itself. */
export async function renameInChecklists(
  transaction: Transaction,
  store: string,
  before: string,
  name: string,
) {
  const record = checklistsOf(store);
  const stored = (await transaction.get(record)).data();
  if (stored) transaction.set(record, withMachineRenamed(checklistsFrom(stored, null), before, name));
}
