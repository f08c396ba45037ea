import { doc, writeBatch } from 'firebase/firestore';
import { db } from '../../ground/database';
import { readIfArrived } from '../../ground/new-records';
import { isKnown } from '../../ground/reading';
import { NoAnswer } from '../../ground/timeouts';
import { changeOnServer } from '../../ground/writing';
import { registerRecords, type Writes } from '../../register/register-record';
import { type ChecklistRecord, checklistsOf, type StoredChecklist } from '../checklist-record';
import {
  chargedBills,
  correctStaleEntries,
  type Fridge,
  inventoryOf,
  type Named,
  settle,
  uncheckedInventory,
  withCurrentNames,
} from '../minibar/minibar';
import { billsAfter, fridgeOf, roomRecord } from '../minibar/minibar-record';
import { isSignedSince, recentRecords } from '../recent-records';
import type { Schedule } from '../schedule-record';
import type { OpenPhase } from './open-phase';
import { isSignedAt, type Signer, signedRecords } from './signature';

/** A new ID for both copies of a record. */
export const newRecord = (store: string) => doc(checklistsOf(store)).id;

/** Whether a signed record exists, as far as this device can tell now. */
export const isSigned = (store: string, record: string) => isKnown(doc(checklistsOf(store), record));

/** Another tab of this device has already signed the phase. */
export class AlreadySigned extends Error {}

/** Signs a phase: the store's copy and the one in the register, both or none. */
export function signPhase(open: OpenPhase, schedule: Schedule, signer: Signer, moment: Date) {
  const batch = writeBatch(db);
  addRecords(batch, open, signedRecords(open, schedule, signer, moment));
  return batch.commit().catch((error) => rethrowUnlessSigned(error, open, moment));
}

/**
 * Signs a phase of a hotel room and updates its minibar and bills, in one transaction. `products` come from
 * `minibarProducts`.
 */
export function signRoom(
  open: OpenPhase,
  schedule: Schedule,
  signer: Signer,
  moment: Date,
  products: readonly Named[],
) {
  const seenAt = open.fridgeBefore?.seenAt ?? +open.since;
  // Read these values now: when the server answers, the user may have opened another hotel room.
  const [records, isSeenSince] = [recentRecords.value, isSignedSince(seenAt)];
  return changeOnServer(async (transaction) => {
    const { store, minibar, record } = open;
    const [room, signed] = await Promise.all([
      transaction.get(roomRecord(store)),
      transaction.get(doc(checklistsOf(store), record)),
    ]);
    if (signed.exists()) return expectOwn(signed.data(), moment);
    const named = (fridge: Fridge) => ({
      ...fridge,
      inventory: withCurrentNames(fridge.inventory, products),
    });
    const now = named(fridgeOf(room.data(), seenAt, records));
    const before = open.fridgeBefore ? named(open.fridgeBefore) : now;
    const entered = withCurrentNames(minibar ?? {}, products);
    // What the minibar held when the user checked it. If no phase of the room has been signed since then, this is its
    // current content.
    const known = isSeenSince ? before : now;
    const settled = settle(correctStaleEntries(entered, before, known), known, now);
    if (room.exists())
      transaction.update(room.ref, {
        minibar_inventory: { ...uncheckedInventory(before, now, products), ...inventoryOf(settled) },
        ...billsAfter(room.data(), now, chargedBills(settled, now)),
      });
    addRecords(transaction, open, signedRecords(open, schedule, signer, moment, settled));
  }).catch((error) => rethrowUnlessSigned(error, open, moment));
}

/** A write can be saved although it seems to have failed: the server's answer was lost, or the write was sent twice. */
async function rethrowUnlessSigned(error: Error, open: OpenPhase, moment: Date) {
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
