import { doc, writeBatch } from 'firebase/firestore';
import { db } from '../../ground/database';
import { readIfArrived } from '../../ground/new-records';
import { isKnown } from '../../ground/reading';
import { NoAnswer } from '../../ground/timeouts';
import { changeOnServer } from '../../ground/writing';
import { registerRecords, type Writes } from '../../register/register-record';
import { type ChecklistRecord, checklistsOf, type StoredChecklist } from '../checklist-record';
import {
  asFound,
  besides,
  byNamesOfNow,
  chargedBills,
  type Fridge,
  inventoryOf,
  type Named,
  settle,
} from '../minibar/minibar';
import { billsAfter, fridgeOf, roomRecord } from '../minibar/minibar-record';
import { isSignedSince, recentRecords } from '../recent-records';
import type { Schedule } from '../schedule-record';
import type { OpenPhase } from './open-phase';
import { isSignedAt, type Signer, signedRecords } from './signature';

/** An identifier for both copies of a record that is still to be signed. */
export const newRecord = (store: string) => doc(checklistsOf(store)).id;

/** Whether a phase has been signed under an identifier, as far as it can be known now. */
export const isSigned = (store: string, record: string) => isKnown(doc(checklistsOf(store), record));

/** Another tab of this device has signed what was begun here. */
export class AlreadySigned extends Error {}

/** Signs a phase: the store's copy and the one in the register, both or none. */
export function signPhase(open: OpenPhase, schedule: Schedule, signer: Signer, moment: Date) {
  const batch = writeBatch(db);
  addRecords(batch, open, signedRecords(open, schedule, signer, moment));
  return batch.commit().catch((error) => unlessSigned(error, open, moment));
}

/**
 * Signs a phase of a room, and with it what its guest has taken and what is in the fridge now: all or nothing. `products` are
 * those that belong in there.
 */
export function signRoom(
  open: OpenPhase,
  schedule: Schedule,
  signer: Signer,
  moment: Date,
  products: readonly Named[],
) {
  const seenAt = open.fridgeBefore?.seenAt ?? +open.since;
  // By the time that the server answers, she may be in the next room.
  const [records, isSeenSince] = [recentRecords.value, isSignedSince(seenAt)];
  return changeOnServer(async (transaction) => {
    const { store, minibar, record } = open;
    const [room, signed] = await Promise.all([
      transaction.get(roomRecord(store)),
      transaction.get(doc(checklistsOf(store), record)),
    ]);
    if (signed.exists()) return expectOwn(signed.data(), moment);
    const named = (fridge: Fridge) => ({ ...fridge, inventory: byNamesOfNow(fridge.inventory, products) });
    const now = named(fridgeOf(room.data(), seenAt, records));
    const before = open.fridgeBefore ? named(open.fridgeBefore) : now;
    const entered = byNamesOfNow(minibar ?? {}, products);
    // What the server knew when she looked.
    const known = isSeenSince ? before : now;
    const settled = settle(asFound(entered, before, known), known, now);
    if (room.exists())
      transaction.update(room.ref, {
        minibar_inventory: { ...besides(before, now, products), ...inventoryOf(settled) },
        ...billsAfter(room.data(), now, chargedBills(settled, now)),
      });
    addRecords(transaction, open, signedRecords(open, schedule, signer, moment, settled));
  }).catch((error) => unlessSigned(error, open, moment));
}

/** What has failed may be written all the same: its answer was lost, or it was sent twice and refused the second time. */
async function unlessSigned(error: Error, open: OpenPhase, moment: Date) {
  if (error instanceof AlreadySigned || (error instanceof NoAnswer && error.outcome !== 'unknown'))
    throw error;
  expectOwn(await readIfArrived(doc(checklistsOf(open.store), open.record), error), moment);
}

function expectOwn(stored: StoredChecklist, moment: Date) {
  if (!isSignedAt(stored, moment)) throw new AlreadySigned();
}

function addRecords(
  writes: Writes,
  { store, record }: OpenPhase,
  { storeCopy, registerCopy }: ReturnType<typeof signedRecords>,
) {
  writes.set(doc(checklistsOf(store), record), storeCopy);
  writes.set(doc(registerRecords<ChecklistRecord>(), record), registerCopy);
}
