import { type DocumentReference, doc, serverTimestamp, type Timestamp } from 'firebase/firestore';
import { auth } from '../../ground/cloud';
import { db } from '../../ground/database';
import { readSoon } from '../../ground/reading';
import { asLine } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import { defaultModules, storeRecord } from '../../stores/store-record';

/** Which store keeps the legionella register. */
interface StoreInCharge {
  /** The store that keeps the legionella register; empty if none has been chosen. */
  target_locale: string;
  ultimo_agg: Timestamp;
  /** E-mail address of the user who last chose which store keeps the legionella register. */
  operatore: string;
}

const place = () => doc(db, 'configurazione', 'legionella_globale') as DocumentReference<StoreInCharge>;

export const readStoreInCharge = async () => asLine((await readSoon(place())).data()?.target_locale) ?? '';

/** Thrown if the chosen store has been deleted meanwhile. */
export class StoreGone extends Error {}

/**
 * Puts a store in charge of the legionella register, and adds the register's screen to it. The previous store keeps its
 * own screen.
 */
export const putInCharge = (store: string) =>
  changeOnServer(async (transaction) => {
    const record = store ? (await transaction.get(storeRecord(store))).data() : undefined;
    if (store && !record) throw new StoreGone();
    transaction.set(
      place(),
      {
        target_locale: store,
        ultimo_agg: serverTimestamp(),
        operatore: auth.currentUser?.email ?? 'System',
      },
      { merge: true },
    );
    if (!record) return;
    // Change only the field of the legionella module: replacing all of `features` would switch off the modules that the
    // new value lacks.
    if (record.features) transaction.update(storeRecord(store), { 'features.legionella_control': true });
    else
      transaction.update(storeRecord(store), {
        features: { ...defaultModules(store, record.type ?? 'fisso'), legionella_control: true },
      });
  });
