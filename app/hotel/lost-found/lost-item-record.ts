import { type CollectionReference, type DocumentReference, doc } from 'firebase/firestore';
import { storeNow } from '../../ground/clock';
import { newBatch } from '../../ground/new-records';
import { readSoon, withId } from '../../ground/reading';
import { select } from '../../ground/selection';
import { asDay, asMoment, asText, asWords, readAs } from '../../ground/stored';
import { changeOnServer } from '../../ground/writing';
import {
  addToRegister,
  operatorName,
  type RegisterRecord,
  type Writes,
} from '../../register/register-record';
import { storeCollection } from '../../stores/store-record';

/** Whether a lost item is in storage, or back with its owner. */
export type LostState = 'IN_GIACENZA' | 'RESTITUITO';

/** What a guest has left behind. */
interface LostItem {
  /** The calendar day on which the item was found. */
  data_ritrovamento: string;
  /** The room, or another place in the house. */
  camera: string;
  descrizione: string;
  /** Where the item is stored. */
  posizione_magazzino: string;
  stato: LostState;
  /** The photo: its address, or `WAITING_FOR_NETWORK`. */
  file_url: string | null;
  file_path: string | null;
  /** When the item was recorded, in epoch ms. */
  timestamp: number;
  operatore_ritrovamento: string;
  data_restituzione?: number;
  note_restituzione?: string;
  operatore_restituzione?: string;
}

export type ListedLostItem = LostItem & { id: string };

const lostItemsOf = (store: string): CollectionReference<LostItem> =>
  storeCollection(store, 'oggetti_smarriti').withConverter(
    readAs<LostItem>((stored) => ({
      ...stored,
      stato: stored.stato === 'RESTITUITO' ? 'RESTITUITO' : 'IN_GIACENZA',
      file_url: asText(stored.file_url) ?? null,
      file_path: asText(stored.file_path) ?? null,
      timestamp: asMoment(stored.timestamp) ?? 0,
      operatore_ritrovamento: asWords(stored.operatore_ritrovamento),
      data_ritrovamento: asDay(stored.data_ritrovamento) ?? '',
      camera: asWords(stored.camera),
      descrizione: asWords(stored.descrizione),
      posizione_magazzino: asWords(stored.posizione_magazzino),
      note_restituzione: asWords(stored.note_restituzione),
      operatore_restituzione: asWords(stored.operatore_restituzione),
      data_restituzione: asMoment(stored.data_restituzione),
    })),
  );

export const newLostItem = (store: string) => doc(lostItemsOf(store));

/**
 * A store's lost items, latest first, optionally of one state. Sorted here, because a query would omit items without a
 * timestamp.
 */
export async function readLostItems(store: string, state?: LostState): Promise<ListedLostItem[]> {
  const from = lostItemsOf(store);
  const found = await readSoon(state ? select({ from, where: [['stato', '==', state]] }) : from);
  return found.docs.map(withId).sort((one, other) => other.timestamp - one.timestamp);
}

const staffName = () => operatorName() || 'Staff';

/** The group register only records that an item was found or returned. The item's own record belongs to the store. */
const addToGroupRegister = (
  writes: Writes,
  store: string,
  { timestamp, macchinario, azione }: Pick<RegisterRecord, 'timestamp' | 'macchinario' | 'azione'>,
) =>
  addToRegister(writes, {
    type: 'audit',
    locale: store,
    timestamp,
    esito: 'COMPLETED',
    macchinario,
    operatore: staffName(),
    azione,
  });

type NewItem = Omit<LostItem, 'stato' | 'timestamp' | 'operatore_ritrovamento'>;

/** Adds an item to the store, and a record to the register: both or neither. */
export function addLostItem(store: string, record: DocumentReference<LostItem>, found: NewItem) {
  const timestamp = +storeNow();
  const batch = newBatch();
  batch.set(record, { ...found, stato: 'IN_GIACENZA', timestamp, operatore_ritrovamento: staffName() });
  addToGroupRegister(batch, store, {
    timestamp,
    macchinario: `Camera: ${found.camera}`,
    azione: `Registrato Oggetto Smarrito: ${found.descrizione}. Posizionato in: ${found.posizione_magazzino}`,
  });
  return batch.commit();
}

/** The item has already been returned, or no longer exists. */
export class GivenBackAlready extends Error {}

/**
 * Marks a lost item as returned. Throws if it was already returned or deleted. `withoutNote` is stored if the note is
 * empty.
 */
export const returnLostItem = (store: string, id: string, note: string, withoutNote: string) =>
  changeOnServer(async (transaction) => {
    const record = doc(lostItemsOf(store), id);
    const item = (await transaction.get(record)).data();
    if (!item || item.stato === 'RESTITUITO') throw new GivenBackAlready();
    const timestamp = +storeNow();
    transaction.update(record, {
      stato: 'RESTITUITO',
      data_restituzione: timestamp,
      note_restituzione: note || withoutNote,
      operatore_restituzione: staffName(),
    });
    addToGroupRegister(transaction, store, {
      timestamp,
      macchinario: 'Reception',
      azione: `Restituito Oggetto Smarrito: ${item.descrizione}. Note: ${note || 'N/D'}`,
    });
  });
