import { type CollectionReference, type DocumentReference, doc, setDoc } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { deleteFile, type Progress, type StoredFile, storeFile } from '../ground/files';
import { newBatch } from '../ground/new-records';
import { auth } from '../ground/project';
import { asDay, asMoment, asName, asText, asWords, readAs } from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { text } from '../shell/dictionary';
import { compressImageFile } from '../shell/pictures';
import { storeCollection } from '../stores/store-record';
import { openTicket } from '../tickets/ticket-record';
import { removeWithFile } from './removal-record';

/** The map of a store's pest traps. */
interface TrapMap extends StoredFile {
  timestamp_aggiornamento: number;
}

/** A visit by pest control. */
export interface PestCheck {
  /** The calendar day on which pest control came. */
  data_intervento: string;
  /** Name of the technician or the firm. */
  ditta: string;
  infestante: string;
  esito: string;
  azione: string;
  /** The photo of the report: its URL, or `WAITING_FOR_NETWORK`. */
  file_url: string | null;
  file_path: string | null;
  timestamp: number;
}

export const trapMapOf = (store: string): DocumentReference<TrapMap> =>
  doc(
    storeCollection<TrapMap>(store, 'pest_control').withConverter(
      readAs((stored) => ({
        file_url: asText(stored.file_url) ?? '',
        file_path: asText(stored.file_path) ?? '',
        timestamp_aggiornamento: asMoment(stored.timestamp_aggiornamento) ?? 0,
      })),
    ),
    'planimetria',
  );

export const pestChecksOf = (store: string): CollectionReference<PestCheck> =>
  storeCollection(store, 'pest_control_interventi').withConverter(
    readAs((stored) => ({
      data_intervento: asDay(stored.data_intervento) ?? '',
      ditta: asWords(stored.ditta),
      infestante: asWords(stored.infestante),
      esito: asName(stored.esito),
      azione: asWords(stored.azione),
      file_url: asText(stored.file_url) ?? null,
      file_path: asText(stored.file_path) ?? null,
      timestamp: asMoment(stored.timestamp) ?? 0,
    })),
  );

export const newPestCheck = (store: string) => doc(pestChecksOf(store));

/** Whether no pests were found. All other outcomes open a ticket. */
export const isNegative = (outcome: string) => /Negativo|Assenti|Absent/.test(outcome);

/** Uploads a new trap map. The file of the previous map is not deleted. */
export async function storeTrapMap(store: string, chosen: File, progress?: Progress) {
  const map = await compressImageFile(chosen);
  return storeFile(`locali/${store}/pest_control/mappa_${Date.now()}_${map.name}`, map, progress);
}

export const replaceTrapMap = (store: string, stored: StoredFile) =>
  setDoc(trapMapOf(store), { ...stored, timestamp_aggiornamento: +storeNow() });

/**
 * Deletes the map of pest traps that the user sees. If a colleague has uploaded a newer map meanwhile, the newer one
 * stays.
 */
export async function removeTrapMap(store: string, path: string) {
  await changeOnServer(async (transaction) => {
    const map = await transaction.get(trapMapOf(store));
    if (map.data()?.file_path === path) transaction.delete(map.ref);
  });
  if (path) await deleteFile(path);
}

/** Saves a visit by pest control as `record`. Any outcome except "no pests" also opens a ticket. */
export function addPestCheck(
  store: string,
  record: DocumentReference<PestCheck>,
  check: Omit<PestCheck, 'timestamp'>,
) {
  const now = storeNow();
  const batch = newBatch();
  batch.set(record, { ...check, timestamp: now.getTime() });
  if (!isNegative(check.esito))
    openTicket(
      batch,
      {
        locale: store,
        macchinario: `🐀 PEST: ${check.infestante}`,
        stato_rilevamento: check.esito,
        azione_immediata: check.azione || text('js_segnalato'),
        operatore_apertura: auth.currentUser?.email ?? '',
      },
      now,
    );
  return batch.commit();
}

export const removePestCheck = (store: string, id: string, path?: string | null) =>
  removeWithFile(doc(pestChecksOf(store), id), path);
