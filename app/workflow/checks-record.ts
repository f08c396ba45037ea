import type { Transaction } from 'firebase/firestore';
import { follow } from '../ground/listeners';
import { readOnServer } from '../ground/reading';
import { openStore, perStore, type StoreType, state } from '../ground/state';
import { asEntries, asMap, asText, changeable } from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { storeConfig } from '../stores/store-record';
import { phasesOf } from './phases';

/** A check that staff do in a phase: a question, or readings of equipment. */
export interface Check {
  text: string;
  /**
   * `standard` is a question; the others ask for readings: of all equipment (`temp_control`), of one type
   * (`tipo_…`) or of one machine (`macchinario_…`).
   */
  type: string;
}

/** Type of a check that asks for readings of all machines. */
export const ALL_MACHINES = 'temp_control';

/** Type prefix of a check that asks for the reading of one machine; the machine's name follows. */
export const ONE_MACHINE = 'macchinario_';

/**
 * If a check asks for readings of all equipment of one type, the check's own type begins with this. The equipment type
 * follows.
 */
export const MACHINES_OF_TYPE = 'tipo_';

/** The checks of each phase, by phase key. */
export type Checklists = Record<string, Check[]>;

/** The open store's checklists. Users cannot change them before `checklistLoaded`. */
export const CONFIG_CHECKLISTS = perStore<Checklists>(() => ({}));
export const checklistLoaded = perStore(() => false);

const checklistsOf = (store: string) => storeConfig<Checklists>(store, 'checklist');

/** Listens to the open store's checklists. A store without checklists gets empty ones. */
export function loadChecklistConfig() {
  const store = openStore();
  if (!store) return;
  checklistLoaded.value = false;
  follow('unsubscribeChecklist', checklistsOf(store), (snapshot) => {
    CONFIG_CHECKLISTS.value = checklistsFrom(snapshot.data(), state.CURRENT_LOCALE_TYPE);
    checklistLoaded.value = true;
  });
}

/** Reads any store's checklists from the server. */
export const readChecklists = async (store: string) =>
  checklistsFrom((await readOnServer(checklistsOf(store))).data(), null);

/** Converts stored checklists for the screens. In older ones, a question is a plain text. */
const checklistsFrom = (stored: Checklists | undefined, type: StoreType | null): Checklists =>
  ofEachPhase(stored ?? emptyLists(type), (checks) => asEntries(checks, checkFrom));

const emptyLists = (type: StoreType | null): Checklists =>
  Object.fromEntries(phasesOf(type === 'rooms' ? 'fisso' : type).map((phase) => [phase, []]));

const ofEachPhase = <From, To>(lists: Record<string, From>, read: (list: From, phase: string) => To) =>
  Object.fromEntries(Object.entries(lists).map(([phase, list]) => [phase, read(list, phase)]));

function checkFrom(stored: unknown): Check | undefined {
  const { text, type } = asMap<Partial<Check>>(stored) ?? { text: stored };
  const question = asText(text ?? (asMap(stored) && ''));
  return question === undefined ? undefined : { text: question, type: asText(type) ?? 'standard' };
}

/** Changes a store's checklists in a transaction, so that simultaneous changes by two users are kept. */
export const changeChecklists = (
  store: string,
  type: StoreType | null,
  change: (checklists: Checklists) => Checklists,
) =>
  changeOnServer(async (transaction) => {
    const record = checklistsOf(store);
    const stored = (await transaction.get(record)).data() ?? emptyLists(type);
    transaction.set(record, changedLists(stored, change));
  });

/** Applies a change to stored checklists. The rest stays as stored, even entries that cannot be read. */
export function changedLists(stored: Checklists, change: (checklists: Checklists) => Checklists) {
  const lists = ofEachPhase(stored, (checks) => changeable(checks, checkFrom));
  const after = change(ofEachPhase(lists, ({ entries }) => entries));
  return ofEachPhase(after, (checks, phase) => lists[phase]?.storedAs(checks) ?? checks) as Checklists;
}

/** Returns the checklists after a machine was renamed: checks that ask for its reading get the new name. */
export const withMachineRenamed = (lists: Checklists, before: string, name: string): Checklists =>
  ofEachPhase(lists, (checks) =>
    checks.map((check) =>
      check.type === ONE_MACHINE + before ? { ...check, type: ONE_MACHINE + name } : check,
    ),
  );

/** Renames a machine in a store's checklists, in the same transaction as the machine itself. */
export async function renameInChecklists(
  transaction: Transaction,
  store: string,
  before: string,
  name: string,
) {
  const record = checklistsOf(store);
  const stored = (await transaction.get(record)).data();
  if (stored)
    transaction.set(
      record,
      changedLists(stored, (lists) => withMachineRenamed(lists, before, name)),
    );
}
