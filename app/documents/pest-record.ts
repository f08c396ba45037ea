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

/** Where the pest-control firm has put its traps. */
interface TrapMap extends StoredFile {
  timestamp_aggiornamento: number;
}

/** A visit that looked for pests. */
export interface PestCheck {
  /** The calendar day of the visit. */
  data_intervento: string;
  /** Who has looked. */
  ditta: string;
  infestante: string;
  esito: string;
  azione: string;
  /** The photo of the report: its address, or `WAITING_FOR_NETWORK`. */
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

/** Whether nothing was found. All else is somebody's work to do. */
export const isNegative = (outcome: string) => /Negativo|Assenti|Absent/.test(outcome);

/** Puts a map in the place of the one before, whose file stays. */
export async function storeTrapMap(store: string, chosen: File, progress?: Progress) {
  const map = await compressImageFile(chosen);
  return storeFile(`locali/${store}/pest_control/mappa_${Date.now()}_${map.name}`, map, progress);
}

export const replaceTrapMap = (store: string, stored: StoredFile) =>
  setDoc(trapMapOf(store), { ...stored, timestamp_aggiornamento: +storeNow() });

/** Removes the map that somebody has seen. One that a colleague has put in its place meanwhile stays. */
export async function removeTrapMap(store: string, path: string) {
  await changeOnServer(async (transaction) => {
    const map = await transaction.get(trapMapOf(store));
    if (map.data()?.file_path === path) transaction.delete(map.ref);
  });
  if (path) await deleteFile(path);
}

/** Records a visit under an identifier drawn before, and in the same step the ticket for what it has found. */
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
