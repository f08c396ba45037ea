import { doc, type Transaction } from 'firebase/firestore';
import { readOnServer } from '../ground/reading';
import { WHOLE_GROUP } from '../ground/state';
import { changeOnServer, inBatches } from '../ground/writing';
import { spoken } from '../shell/dictionary';
import { storeCollection, storeRecord, storeRecords } from './store-record';

/** Names that mean something else where a store's name can stand; `ALL` would open every store to its staff. */
const RESERVED = ['.', '..', WHOLE_GROUP, 'ALL'];

/** Names that the database keeps for itself. */
const OF_DATABASE = /^__.*__$/;

/** Whether a new store can have this name: not when it is taken, in whatever letters. What can be no name fails. */
export async function isNameFree(name: string): Promise<boolean> {
  if (name.includes('/'))
    throw new Error(spoken('il nome non può contenere "/".', 'the name must not contain "/".'));
  if (RESERVED.includes(name) || OF_DATABASE.test(name))
    throw new Error(spoken('questo nome è riservato al sistema.', 'this name is reserved for the system.'));
  const stores = await readOnServer(storeRecords());
  return !stores.docs.some((store) => store.id.toLowerCase() === name.toLowerCase());
}

/** What a new store can have from another one. */
const COPIED = ['macchinari', 'config', 'allergeni_attivi'] as const;

/**
 * The configuration of a store is copied under a new name in portions, and the new store's record comes last. Until then
 * this document says whose copies lie there. Whoever begins later, or creates a store of this name, takes the place, and
 * the earlier attempt writes no more.
 */
export const attemptAt = (name: string) =>
  doc(storeCollection<{ tentativo: string }>(name, 'clonazione'), 'in_corso');

export type Change = (transaction: Transaction) => unknown;

interface Attempt {
  id: string;
  /** Writes copies, for as long as the place is not taken by somebody else. */
  write(copies: Change[]): Promise<void>;
}

/** Takes the place under a new name, and removes what an attempt that failed has left there. */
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
  const remains = await Promise.all(COPIED.map((part) => readOnServer(storeCollection(name, part))));
  await write(
    remains.flatMap(({ docs }) =>
      docs.map(
        ({ ref }) =>
          (writes: Transaction) =>
            writes.delete(ref),
      ),
    ),
  );
  return { id, write };
}

/** Removes what a failed attempt has left under a name, if there was one, and says whose place it is now. */
export async function clearRemains(name: string): Promise<string | undefined> {
  const hasBegun = (await readOnServer(attemptAt(name))).exists();
  return hasBegun ? (await beginCopies(name)).id : undefined;
}

/** Whether a store can be created under a name at this moment: no store has it, and nobody else copies one there. */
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
