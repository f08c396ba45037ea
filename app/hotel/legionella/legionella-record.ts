import { type CollectionReference, type DocumentReference, doc } from 'firebase/firestore';
import { storeNow } from '../../ground/clock';
import { follow } from '../../ground/listeners';
import { newBatch } from '../../ground/new-records';
import { isAnswer, withId } from '../../ground/reading';
import { during, select } from '../../ground/selection';
import { asMoment, asNumber, asTexts, asWords, readAs } from '../../ground/stored';
import { addToRegister, operatorName, type RegisterRecord } from '../../register/register-record';
import { legalDateText } from '../../shell/dates';
import { storeCollection } from '../../stores/store-record';
import type { WaterTemperatures } from './water';

export type EntryKind = 'temperature' | 'checklist' | 'documento';

/** A water check, a treatment of standing water, or a document. Each kind uses only some of the fields. */
interface LegionellaEntry extends Partial<WaterTemperatures> {
  tipo: EntryKind;
  esito: string;
  note?: string;
  operazioni?: string[];
  doc_type?: string;
  /** Address of the file, or `WAITING_FOR_NETWORK`. */
  file_url?: string | null;
  file_path?: string | null;
  operatore: string;
  /** When the entry was recorded, in epoch ms. */
  timestamp: number;
  data_stringa: string;
}

export type ListedEntry = LegionellaEntry & { id: string };

const asDegrees = (stored: unknown) => asNumber(stored) ?? null;

const entriesOf = (store: string): CollectionReference<LegionellaEntry> =>
  storeCollection(store, 'legionella_log').withConverter(
    readAs<LegionellaEntry>((stored) => ({
      ...stored,
      tipo: stored.tipo,
      timestamp: asMoment(stored.timestamp) ?? 0,
      data_stringa: asWords(stored.data_stringa),
      esito: asWords(stored.esito),
      note: asWords(stored.note),
      doc_type: asWords(stored.doc_type),
      operatore: asWords(stored.operatore),
      operazioni: asTexts(stored.operazioni ?? []).map(asWords),
      boiler: asDegrees(stored.boiler),
      ritorno: asDegrees(stored.ritorno),
      fredda: asDegrees(stored.fredda),
    })),
  );

export const newEntry = (store: string) => doc(entriesOf(store));

type Entered = Omit<LegionellaEntry, 'operatore' | 'timestamp' | 'data_stringa'>;
type InRegister = Pick<RegisterRecord, 'esito' | 'macchinario' | 'azione'>;

/**
 * Adds a legionella entry to the store and to the group register: both or neither. `inRegister` has the texts for the
 * register.
 */
export function addEntry(
  store: string,
  entered: Entered,
  inRegister: InRegister,
  record: DocumentReference<LegionellaEntry> = newEntry(store),
) {
  const timestamp = +storeNow();
  const batch = newBatch();
  batch.set(record, {
    ...entered,
    operatore: operatorName(),
    timestamp,
    data_stringa: legalDateText(timestamp),
  });
  addToRegister(batch, { type: 'legionella', locale: store, timestamp, ...inRegister });
  return batch.commit();
}

const MAX_ENTRIES = 50;

/** Listens to the latest legionella entries of one kind in a period. */
export const followEntries = (
  store: string,
  kind: EntryKind,
  { from, to }: { from: number; to: number },
  show: (found: ListedEntry[]) => void,
) =>
  follow(
    'unsubLegionellaHistory',
    select({
      from: entriesOf(store),
      where: [['tipo', '==', kind], ...during(from, to)],
      orderBy: [['timestamp', 'desc']],
      limit: MAX_ENTRIES,
    }),
    (found) => isAnswer(found) && show(found.docs.map(withId)),
  );
