import { doc, writeBatch } from 'firebase/firestore';
import { db } from '../../ground/database';
import { isKnown } from '../../ground/reading';
import { changeOnServer } from '../../ground/writing';
import { registerRecords, type Writes } from '../../register/register-record';
import { type ChecklistRecord, checklistsOf } from '../checklist-record';
import { chargedBill, inventoryOf, settle } from '../minibar/minibar';
import { billOf, fridgeOf, roomRecord } from '../minibar/minibar-record';
import type { Schedule } from '../schedule-record';
import type { OpenPhase } from './open-phase';
import { type Signer, signedRecords } from './signature';

/** An identifier for both copies of a record that is still to be signed. */
export const newRecord = (store: string) => doc(checklistsOf(store)).id;

/** Whether a phase has been signed under an identifier, as far as it can be known now. */
export const isSigned = (store: string, record: string) => isKnown(doc(checklistsOf(store), record));

/** Signs a phase: the store's copy and the one in the register, both or none. */
export function signPhase(open: OpenPhase, schedule: Schedule, signer: Signer, moment: Date) {
  const batch = writeBatch(db);
  addRecords(batch, open, signedRecords(open, schedule, signer, moment));
  return batch.commit();
}

/**
 * Signs a phase of a room, and with it what its guest has taken and what is in the fridge now: all or nothing. When an
 * earlier attempt has arrived, of which nobody knew, that one counts.
 */
export const signRoom = (open: OpenPhase, schedule: Schedule, signer: Signer, moment: Date) =>
  changeOnServer(async (transaction) => {
    const { store, minibar, fridge, record } = open;
    const [room, signed] = await Promise.all([
      transaction.get(roomRecord(store)),
      transaction.get(doc(checklistsOf(store), record)),
    ]);
    if (signed.exists()) return;
    const settled = settle(minibar ?? {}, fridge, fridgeOf(room.data()));
    if (room.exists())
      transaction.update(room.ref, {
        minibar_consumo_attuale: chargedBill(billOf(room.data()), settled),
        minibar_inventory: inventoryOf(settled),
      });
    addRecords(transaction, open, signedRecords(open, schedule, signer, moment, settled));
  });

function addRecords(
  writes: Writes,
  { store, record }: OpenPhase,
  { storeCopy, registerCopy }: ReturnType<typeof signedRecords>,
) {
  writes.set(doc(checklistsOf(store), record), storeCopy);
  writes.set(doc(registerRecords<ChecklistRecord>(), record), registerCopy);
}
