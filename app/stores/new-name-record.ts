import { doc, type Transaction } from 'firebase/firestore';
import { readOnServer } from '../ground/reading';
import { WHOLE_GROUP } from '../ground/state';
import { changeOnServer, inBatches } from '../ground/writing';
import { spoken } from '../shell/dictionary';
import { storeCollection, storeRecord, storeRecords } from './store-record';

/** Names that no store may have. A user who is assigned to `ALL`, for example, can enter every store. */
const RESERVED = ['.', '..', WHOLE_GROUP, 'ALL'];

/** Names that the database reserves. */
const DATABASE_NAME = /^__.*__$/;

/** Whether no store has this name, regardless of case. Throws if the name is invalid. */
export async function isNameFree(name: string): Promise<boolean> {
  if (name.includes('/'))
    throw new Error(spoken('il nome non può contenere "/".', 'the name must not contain "/".'));
  if (RESERVED.includes(name) || DATABASE_NAME.test(name))
    throw new Error(spoken('questo nome è riservato al sistema.', 'this name is reserved for the system.'));
  const stores = await readOnServer(storeRecords());
  return !stores.docs.some((store) => store.id.toLowerCase() === name.toLowerCase());
}

/** If a store is created as a copy of another one, documents are copied into these collections. */
const COPIED_COLLECTIONS = ['macchinari', 'config', 'allergeni_attivi'] as const;

/**
 * While a store is being copied, this document reserves the new name, and contains the ID of the attempt. If another
 * attempt takes the name, the first one stops.
 */
export const attemptAt = (name: string) =>
  doc(storeCollection<{ tentativo: string }>(name, 'clonazione'), 'in_corso');

export type Change = (transaction: Transaction) => unknown;

interface Attempt {
  id: string;
  /** Applies these changes to the new store. Throws if another attempt to create a store has taken its name. */
  write(copies: Change[]): Promise<void>;
}

/**
 * Reserves the name of a new store, and deletes documents that a failed attempt to copy a store may have left there.
 */
export async function beginCopies(name: string): Promise<Attempt> {
  const { id } = doc(storeRecords());
  const isFree = await changeOnServer(async (transaction) => {
    if ((await transaction.get(storeRecord(name))).exists()) return false;
    transaction.set(attemptAt(name), { tentativo: id });
    return true;
  });
  if (!isFree) throw nameTaken(name);

  const write = async (changes: Change[]) => {
    for (const portion of inBatches(changes, 1))
      await changeOnServer(async (transaction) => {
        if ((await transaction.get(attemptAt(name))).data()?.tentativo !== id) throw nameTaken(name);
        for (const change of portion) change(transaction);
      });
  };
  const leftovers = await Promise.all(
    COPIED_COLLECTIONS.map((part) => readOnServer(storeCollection(name, part))),
  );
  await write(
    leftovers.flatMap(({ docs }) =>
      docs.map(
        ({ ref }) =>
          (writes: Transaction) =>
            writes.delete(ref),
      ),
    ),
  );
  return { id, write };
}

/**
 * If an attempt to copy a store to this name has failed, deletes what it has left. Then also reserves the name for a
 * new attempt, and returns the new attempt's ID.
 */
export async function deleteLeftovers(name: string): Promise<string | undefined> {
  const hasBegun = (await readOnServer(attemptAt(name))).exists();
  return hasBegun ? (await beginCopies(name)).id : undefined;
}

/** Whether a name is still free: no store has it, and no other attempt has reserved it. */
export const isStillFree = async (transaction: Transaction, name: string, attempt?: string) =>
  !(await transaction.get(storeRecord(name))).exists() &&
  (await transaction.get(attemptAt(name))).data()?.tentativo === attempt;

export const nameTaken = (name: string) =>
  new Error(
    spoken(
      `L'unità operativa "${name}" è già presente a sistema. Scegli un nome differente.`,
      `"${name}" already exists. Choose a different name.`,
    ),
  );
