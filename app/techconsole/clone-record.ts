import { type DocumentReference, doc, serverTimestamp, type Transaction } from 'firebase/firestore';
import { readOnServer } from '../ground/reading';
import { attemptAt, beginCopies, type Change, isNameFree, nameTaken } from '../stores/new-name-record';
import { storeCollection, storeConfig, storeRecord } from '../stores/store-record';

/** The configuration documents that are copied to the new store. */
const CONFIGURATION = ['checklist', 'turni', 'prodotti', 'merci', 'lavanderia'];

/**
 * Creates a store with the main settings of another one, but without its history. The record is written last, so that a
 * store in the list is always complete. Returns the store's type.
 */
export async function cloneStore(source: string, name: string) {
  if (!(await isNameFree(name))) throw nameTaken(name);
  const [record, equipment, sheets, configuration] = await Promise.all([
    readOnServer(storeRecord(source)),
    readOnServer(storeCollection<object>(source, 'macchinari')),
    readOnServer(storeCollection(source, 'allergeni_attivi')),
    Promise.all(CONFIGURATION.map((part) => readOnServer(storeConfig<object>(source, part)))),
  ]);
  const { write } = await beginCopies(name);
  const copy =
    <T>(place: DocumentReference<T>, fields: T): Change =>
    (writes: Transaction) =>
      writes.set(place, fields);
  await write([
    ...equipment.docs.map((machine) =>
      copy(doc(storeCollection(name, 'macchinari')), withoutSensor(machine.data())),
    ),
    ...configuration.flatMap((found) =>
      found.exists() ? [copy(storeConfig(name, found.id), found.data())] : [],
    ),
    ...sheets.docs.map((sheet) =>
      copy(doc(storeCollection(name, 'allergeni_attivi'), sheet.id), sheet.data()),
    ),
  ]);
  const { type, features, security_pin } = record.data() ?? {};
  await write([
    copy(storeRecord(name), {
      type: type ?? 'fisso',
      features: features ?? { merci: false, macchinari: true, prodotti: true },
      attivo: true,
      creato_il: serverTimestamp() as never,
      security_pin: security_pin ?? '',
    }),
    (writes) => writes.delete(attemptAt(name)),
  ]);
  return type;
}

/**
 * Removes the sensor's ID from a machine that is copied to another store. Otherwise, the sensor's readings would also
 * count for the copy.
 */
const withoutSensor = (machine: object) => ('iot_id' in machine ? { ...machine, iot_id: null } : machine);
