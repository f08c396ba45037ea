import { type CollectionReference, doc } from 'firebase/firestore';
import { companyDay, companyPeriod } from '../../ground/clock';
import { newBatch } from '../../ground/new-records';
import { storeLog } from '../../ground/store-log';
import { asMeasure, asName, asNumber, asStory, isUnknown, readAs } from '../../ground/stored';
import { readWatched } from '../../ground/watched';
import { addToRegister, type RegisterRecord, registerRecords } from '../../register/register-record';
import { filledText } from '../../shell/dictionary';
import { figures } from '../../shell/prices';
import { storeCollection } from '../../stores/store-record';

/** Why a product was lost, in the words that the records keep. */
export type WasteReason =
  | 'Scaduto / Data Superata'
  | 'Rottura / Caduta Accidentale'
  | 'Errore di Produzione / Cottura'
  | 'Alterazione Organolettica'
  | 'Reso Cliente (Lamentela)'
  | 'Altro';

/** A lost product, as its store keeps it: what it was called and what it cost on that day. */
export interface Waste {
  product_code: string;
  product_name: string;
  um: string;
  qty: number;
  reason: WasteReason;
  /** In euro, not rounded; 0 where the product has no cost, and unknown where nobody can read it. */
  cost: number;
  notes: string;
  operatore: string;
  /** Epoch milliseconds. */
  timestamp: number;
  locale: string;
}

export type ListedWaste = Waste & { id: string };

/** The same in the group register, where one sentence tells quantity, cost, reason and notes. */
export interface WasteRecord extends RegisterRecord {
  type: 'scarti';
  esito: 'NON CONFORME';
  macchinario: string;
  azione: string;
}

const wasteOf = (store: string): CollectionReference<Waste> =>
  storeCollection(store, 'scarti_log').withConverter(
    readAs<Waste>((stored) => ({
      ...stored,
      locale: store,
      product_code: asName(stored.product_code),
      product_name: asName(stored.product_name),
      um: asName(stored.um),
      qty: asNumber(stored.qty) ?? 0,
      reason: asName(stored.reason) as WasteReason,
      cost: asMeasure(stored.cost) ?? 0,
      notes: asStory(stored.notes) ?? '',
      operatore: asName(stored.operatore),
      timestamp: asNumber(stored.timestamp) ?? 0,
    })),
  );

export const WASTE_SLOT = 'unsubScartiLogs';

/** What the open store has lost. */
export const losses = storeLog<Waste>(WASTE_SLOT);

export const followWaste = (store: string, since: Date) =>
  losses.followSince(wasteOf(store), since.getTime());

/** Enters a loss in the store's log and in the group register: both, or neither. */
export function addWaste(waste: Waste) {
  const batch = newBatch();
  batch.set(doc(wasteOf(waste.locale)), waste);
  addToRegister<WasteRecord>(batch, {
    type: 'scarti',
    locale: waste.locale,
    timestamp: waste.timestamp,
    esito: 'NON CONFORME',
    macchinario: waste.product_name,
    operatore: waste.operatore,
    azione: sentenceOf(waste),
  });
  return batch.commit();
}

/** What all stores have lost since a moment, the latest first, as the group register has it. */
export async function readWasteSince(from: Date): Promise<WasteRecord[]> {
  const found = await readWatched('waste', {
    from: registerRecords<WasteRecord>(),
    where: [
      ['type', '==', 'scarti'],
      ['timestamp', '>=', from.getTime()],
    ],
  });
  const to = companyPeriod(companyDay())[1].getTime();
  return found
    .map(({ data }) => data)
    .filter(({ timestamp }) => timestamp <= to)
    .sort((one, other) => other.timestamp - one.timestamp);
}

/** What the register says of a loss, in the language of whoever enters it. The reason is one of the stored words. */
export const sentenceOf = ({ qty, um, cost, reason, notes }: Waste) =>
  filledText('js_scarti_azione_log', {
    qty,
    um,
    costo: figures(cost),
    causale: reason,
    note: notes || 'N/A',
  });

/** What a loss in the group register has cost, in euro: its sentence alone tells it. */
export function costOf({ azione }: Pick<RegisterRecord, 'azione'>) {
  const told = azione?.match(/(?:Danno|Loss): € ([\d.]+|\?)/)?.[1] ?? '';
  return told === '?' ? Number.NaN : Number.parseFloat(told) || 0;
}

/** The sum of what is known of some costs, in whole cents each, as the log shows them and the head office adds them up. */
export const knownSum = (costs: readonly number[]) =>
  costs.reduce((sum, cost) => sum + (Number(cost.toFixed(2)) || 0), 0);

/** What stands behind such a sum where it is not all. */
export const unknownRest = (costs: readonly number[]) => (costs.some(isUnknown) ? ' + ?' : '');
