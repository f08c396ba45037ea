import { type CollectionReference, doc } from 'firebase/firestore';
import { companyDay, companyPeriod } from '../../ground/clock';
import { newBatch } from '../../ground/new-records';
import { storeLog } from '../../ground/store-log';
import { asMeasure, asName, asNumber, asStory, isUnknown, readAs } from '../../ground/stored';
import { readWatched } from '../../ground/watched';
import { addToRegister, type RegisterRecord, registerRecords } from '../../register/register-record';
import { filledText } from '../../shell/dictionary';
import { formatAmount } from '../../shell/prices';
import { storeCollection } from '../../stores/store-record';

/** Why a product was thrown away, as stored. */
export type WasteReason =
  | 'Scaduto / Data Superata'
  | 'Rottura / Caduta Accidentale'
  | 'Errore di Produzione / Cottura'
  | 'Alterazione Organolettica'
  | 'Reso Cliente (Lamentela)'
  | 'Altro';

/** Wasted goods in the store's log, with the product's name and cost on that day. */
export interface Waste {
  product_code: string;
  product_name: string;
  um: string;
  qty: number;
  reason: WasteReason;
  /** The cost of the waste in euros, not rounded. 0 if the product has no cost, `NaN` if its cost is unreadable. */
  cost: number;
  notes: string;
  operatore: string;
  /** Epoch milliseconds. */
  timestamp: number;
  locale: string;
}

export type ListedWaste = Waste & { id: string };

/**
 * Wasted goods as recorded in the group register. One sentence (`azione`) contains quantity, cost, reason and notes.
 */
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

/** The open store's log of wasted goods. */
export const losses = storeLog<Waste>(WASTE_SLOT);

export const followWaste = (store: string, since: Date) =>
  losses.followSince(wasteOf(store), since.getTime());

/** Saves a loss in the store's log and in the group register, in one batch. */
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

/** Returns the losses of all stores from a moment until the end of today, newest first, from the group register. */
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

/** Returns the sentence about a loss for the group register, in the user's language. The reason is not translated. */
export const sentenceOf = ({ qty, um, cost, reason, notes }: Waste) =>
  filledText('js_scarti_azione_log', {
    qty,
    um,
    costo: formatAmount(cost),
    causale: reason,
    note: notes || 'N/A',
  });

/** Reads the cost of a loss, in euro, from its sentence in the group register. */
export function costOf({ azione }: Pick<RegisterRecord, 'azione'>) {
  const told = azione?.match(/(?:Danno|Loss): € ([\d.]+|\?)/)?.[1] ?? '';
  return told === '?' ? Number.NaN : Number.parseFloat(told) || 0;
}

/**
 * Adds up the known costs. Rounds each to cents first, so that the store's log and the head office get the same sum.
 */
export const knownSum = (costs: readonly number[]) =>
  costs.reduce((sum, cost) => sum + (Number(cost.toFixed(2)) || 0), 0);

/** Returns " + ?", to be shown after a sum, if some of the costs are unknown. */
export const unknownRest = (costs: readonly number[]) => (costs.some(isUnknown) ? ' + ?' : '');
