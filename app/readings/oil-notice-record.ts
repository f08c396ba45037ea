import { type CollectionReference, doc, Timestamp, updateDoc, type WriteBatch } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { newBatch } from '../ground/new-records';
import { readSoon, withId } from '../ground/reading';
import { select } from '../ground/selection';
import { asName, asNumber, asTime, readAs } from '../ground/stored';
import { MAX_BATCH_SIZE } from '../ground/writing';
import { addToRegister, type TemperatureRecord } from '../register/register-record';
import { legalDateText } from '../shell/dates';
import { text } from '../shell/dictionary';
import { storeCollection } from '../stores/store-record';
import { currentName, readEquipmentWithDeleted } from './equipment-record';
import { readingsOf } from './reading-record';

/** A notice that a fryer's oil should be changed soon. */
export interface OilNotice {
  tipo: 'CAMBIO_OLIO';
  /** The fryer. */
  macchinario: string;
  /** Polar compounds in %; `null` if unknown. */
  valore_tpm: number | null;
  data_rilevazione: Timestamp;
  risolto: boolean;
  data_risoluzione?: Timestamp;
}

const noticesOf = (store: string): CollectionReference<OilNotice> =>
  storeCollection(store, 'avvisi_pendenti').withConverter(
    readAs<OilNotice>((stored) => ({
      ...stored,
      tipo: 'CAMBIO_OLIO',
      valore_tpm: asNumber(stored.valore_tpm) ?? null,
      risolto: stored.risolto === true,
      macchinario: asName(stored.macchinario),
      data_rilevazione: asTime(stored.data_rilevazione) ?? new Timestamp(0, 0),
    })),
  );

/** Reads a store's open notices that a fryer needs new oil, latest first. Leaves out deleted fryers. */
export async function readOilNotices(store: string): Promise<(OilNotice & { id: string })[]> {
  const open = select({
    from: noticesOf(store),
    where: [
      ['risolto', '==', false],
      ['tipo', '==', 'CAMBIO_OLIO'],
    ],
  });
  const { docs } = await readSoon(open);
  if (!docs.length) return [];
  const equipment = await readEquipmentWithDeleted(store);
  return docs
    .map(withId)
    .map((notice) => ({ ...notice, macchinario: currentName(notice.macchinario, equipment) }))
    .filter(({ macchinario }) => equipment[macchinario]?.deleted !== true)
    .sort((one, other) => other.data_rilevazione.toMillis() - one.data_rilevazione.toMillis());
}

/** Adds a notice to the batch of the reading that caused it. */
export const raiseOilNotice = (
  batch: WriteBatch,
  store: string,
  { fryer, share, moment }: { fryer: string; share: number; moment: Date },
) =>
  batch.set(doc(noticesOf(store)), {
    tipo: 'CAMBIO_OLIO',
    macchinario: fryer,
    valore_tpm: share,
    data_rilevazione: Timestamp.fromDate(moment),
    risolto: false,
  });

/** Marks a fryer's notices up to now as done. If the cache has no notices, this waits for the server. */
export async function settleOilNotices(store: string, fryer: string) {
  const now = storeNow().getTime();
  for (const { id, macchinario, data_rilevazione } of await readOilNotices(store))
    if (macchinario === fryer && data_rilevazione.toMillis() <= now)
      updateDoc(doc(noticesOf(store), id), { risolto: true }).catch(console.warn);
}

/** Records an oil change of a fryer, and marks the given notices as done. */
export async function addOilChange(store: string, fryer: string, notices: string[]) {
  const user = auth.currentUser!;
  const moment = storeNow();
  const batch = newBatch();
  batch.set(doc(readingsOf(store)), {
    uid: user.uid,
    email: user.email ?? '',
    macchinario: fryer,
    temperatura: 0,
    stato: `✅ ${text('js_cambio_effettuato')}`,
    azione_correttiva: text('js_sost_programmata'),
    note: text('js_cambio_req_sis'),
    timestamp: Timestamp.fromDate(moment),
    data_stringa: legalDateText(moment),
  });
  addToRegister<TemperatureRecord>(batch, {
    type: 'temperature',
    locale: store,
    timestamp: moment.getTime(),
    esito: text('js_cambio_olio_esito'),
    macchinario: fryer,
    valore: 0,
    azione: text('js_sost_programmata'),
  });
  const settled = { risolto: true, data_risoluzione: Timestamp.fromDate(moment) };
  const [together, later] = [notices.slice(0, MAX_BATCH_SIZE - 2), notices.slice(MAX_BATCH_SIZE - 2)];
  for (const notice of together) batch.update(doc(noticesOf(store), notice), settled);
  await batch.commit();
  await Promise.all(later.map((notice) => updateDoc(doc(noticesOf(store), notice), settled)));
}
