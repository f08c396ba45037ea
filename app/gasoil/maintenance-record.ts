import { type CollectionReference, doc } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { deleteFile } from '../ground/files';
import { follow } from '../ground/listeners';
import { newBatch } from '../ground/new-records';
import { onceAnswered, withId } from '../ground/reading';
import { asName, asText, asWhen, settled } from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { addToRegister } from '../register/register-record';
import { inField, storePhoto } from '../shell/photo-storage';
import { storeCollection } from '../stores/store-record';

/** The receipt of a technician who has worked on the gas plant. */
interface Maintenance {
  /** The work that the gas technician did, always in Italian. */
  tipo_intervento: string;
  ditta: string;
  file_url: string | null;
  file_path: string | null;
  timestamp: number;
  /** The full e-mail address of the user who recorded the receipt. */
  operatore: string;
}

export type ListedMaintenance = Maintenance & { id: string };

const maintenanceOf = (store: string): CollectionReference<Maintenance> =>
  storeCollection(store, 'gas_manutenzioni').withConverter(
    settled<Maintenance>(
      {},
      {
        tipo_intervento: asName,
        ditta: asName,
        file_url: (stored) => asText(stored) ?? null,
        file_path: (stored) => asText(stored) ?? null,
        timestamp: asWhen,
        operatore: asName,
      },
    ),
  );

/** Listens to the receipts for a store's gas maintenance, latest first. */
export const followMaintenance = (store: string, show: (filed: ListedMaintenance[]) => void) =>
  follow(
    'unsubGasManutenzioni',
    maintenanceOf(store),
    onceAnswered(({ docs }) => show(docs.map(withId).sort((one, other) => other.timestamp - one.timestamp))),
  );

/** Prepares a maintenance record, and uploads its file or queues it on this device. */
export async function beginMaintenance(store: string, file: File | undefined) {
  const record = doc(maintenanceOf(store));
  if (!file) return { record, file_url: null, file_path: null };
  const file_path = `locali/${store}/gas/${Date.now()}_${file.name}`;
  return { record, file_url: await storePhoto(file, file_path, [inField(record, 'file_url')]), file_path };
}

/** Saves a technician's receipt in the store and in the group register. */
export function fileMaintenance(
  store: string,
  { record, ...file }: Awaited<ReturnType<typeof beginMaintenance>>,
  tipo_intervento: string,
  ditta: string,
) {
  const batch = newBatch();
  const timestamp = +storeNow();
  batch.set(record, { tipo_intervento, ditta, ...file, timestamp, operatore: auth.currentUser?.email ?? '' });
  addToRegister(batch, {
    type: 'gas',
    locale: store,
    timestamp,
    esito: 'COMPLETED',
    macchinario: 'Impianto Gas/Spillatura',
    azione: `Intervento Tecnico: ${tipo_intervento} (${ditta})`,
  });
  return batch.commit();
}

/** Deletes one of a store's gas records, and then its file. The group register keeps its own record. */
export async function deleteFiled(store: string, collection: string, id: string, path?: string | null) {
  await changeOnServer(
    async (transaction) => void transaction.delete(doc(storeCollection(store, collection), id)),
  );
  if (path) await deleteFile(path);
}
