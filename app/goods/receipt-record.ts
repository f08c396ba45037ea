import { type DocumentData, doc, type Timestamp } from 'firebase/firestore';
import { readManyOnServer } from '../ground/bulk';
import { follow } from '../ground/listeners';
import { newBatch } from '../ground/new-records';
import { followPeriod } from '../ground/period-records';
import { type Listed, onceAnswered, withId } from '../ground/reading';
import { during, select } from '../ground/selection';
import { asMap, asName, asNumber, asRecords, asStory, readAs } from '../ground/stored';
import { addToRegister, type RegisterRecord } from '../register/register-record';
import { endOfDay, startOfDay } from '../shell/dates';
import { storeCollection } from '../stores/store-record';
import type { Outcome } from './compliance';

/** One product of a delivery. */
export interface ReceiptLine {
  typeName: string;
  /** In °C; `null` for products without a temperature. */
  temp: number | null;
  isNoTemp: boolean;
  lotto: string;
  compliant: boolean;
  /** The ideal temperature for this type of product, in °C. */
  limitRef: number | null;
}

export interface VisualCheck {
  name: string;
  checked: boolean;
}

/** The lorry's temperatures for frozen and fresh goods, in °C. */
export interface VehicleCheck {
  controllato: boolean;
  temp_gelo: number | null;
  temp_fresco: number | null;
}

/** What was done with non-compliant goods. */
export interface ReturnHandling {
  azione: 'MERCE NON ACCETTATA' | 'MERCE ACCETTATA CON RISERVE' | 'MERCE ACCETTATA IN PARTE';
  motivazione: string;
  /** Whether the supplier gets a letter of complaint. */
  segnalato_fornitore: boolean;
  annotato_su_ddt: boolean;
}

/** The fields of a delivery, both in the store's records and in the group register. */
export interface Delivery {
  type: 'merci';
  locale: string;
  data_stringa: string;
  uid: string;
  email: string;
  operatore: string;
  fornitore: string;
  /** Numbers of the supplier's delivery note and of the store's order; empty if there is none. */
  ddt: string;
  bi: string;
  prodotti: ReceiptLine[];
  controlli_visivi: VisualCheck[];
  info_mezzo: VehicleCheck;
  esito: Outcome;
  /** The delivery's outcome as text. If it was not compliant, the text also says what was done with the goods. */
  esito_globale: string;
  gestione_reso?: ReturnHandling;
}

/** A delivery in the store's records. */
export interface GoodsReceipt extends Delivery {
  timestamp: Timestamp;
}

export type ListedReceipt = Listed<GoodsReceipt>;

/** A delivery in the group register. */
type ReceiptInRegister = Delivery & RegisterRecord & { type: 'merci' };

const receiptsOf = (store: string) =>
  storeCollection<GoodsReceipt>(store, 'merci').withConverter(readAs(receiptFrom));

/**
 * Converts a delivery, from the store's records or the group register, to today's format: old ones have other field
 * names.
 */
export const receiptFrom = (stored: DocumentData): GoodsReceipt => ({
  ...stored,
  type: 'merci',
  // The time is a `Timestamp` in the store's records, but a number of milliseconds in the group register.
  timestamp: stored.timestamp,
  uid: asName(stored.uid),
  operatore: asName(stored.operatore),
  esito: asName(stored.esito) as Outcome,
  locale: asName(stored.locale),
  fornitore: asName(stored.fornitore),
  ddt: asName(stored.ddt),
  email: asName(stored.email),
  data_stringa: asName(stored.data_stringa),
  esito_globale: asName(stored.esito_globale),
  bi: asName(stored.bi),
  info_mezzo: vehicleFrom(asMap(stored.info_mezzo), asMap(stored.vehicle_temps)),
  ...(asMap(stored.gestione_reso) && { gestione_reso: handlingFrom(stored.gestione_reso) }),
  prodotti: asRecords(stored.prodotti).map(lineFrom),
  controlli_visivi: asRecords(stored.controlli_visivi).map(checkFrom),
});

const vehicleFrom = (
  now?: Partial<VehicleCheck>,
  before?: { frozen?: number; fresh?: number },
): VehicleCheck => ({
  controllato: now ? now.controllato === true : Boolean(before),
  temp_gelo: asNumber(now ? now.temp_gelo : before?.frozen) ?? null,
  temp_fresco: asNumber(now ? now.temp_fresco : before?.fresh) ?? null,
});

const handlingFrom = (stored: DocumentData): ReturnHandling => ({
  ...stored,
  azione: asName(stored.azione) as ReturnHandling['azione'],
  motivazione: asStory(stored.motivazione) ?? '',
  segnalato_fornitore: stored.segnalato_fornitore === true,
  annotato_su_ddt: stored.annotato_su_ddt === true,
});

const checkFrom = (stored: DocumentData): VisualCheck => ({
  ...stored,
  name: asName(stored.name),
  checked: stored.checked === true,
});

const lineFrom = (stored: DocumentData): ReceiptLine => ({
  ...stored,
  typeName: asName(stored.typeName ?? stored.type),
  temp: asNumber(stored.temp) ?? null,
  lotto: asStory(stored.lotto) ?? '',
  limitRef: asNumber(stored.limitRef) ?? null,
  isNoTemp: stored.isNoTemp === true,
  compliant: stored.compliant === true,
});

/** Saves a delivery in the store's records and in the group register, in one batch. */
export function addReceipt(receipt: GoodsReceipt) {
  const batch = newBatch();
  batch.set(doc(receiptsOf(receipt.locale)), receipt);
  addToRegister<ReceiptInRegister>(batch, { ...receipt, timestamp: receipt.timestamp.toMillis() });
  return batch.commit();
}

/** Listens to today's deliveries of a store, newest first. */
export const followTodaysReceipts = (store: string, show: (receipts: ListedReceipt[]) => void) =>
  follow(
    'unsubMerciToday',
    select({
      from: receiptsOf(store),
      where: during(startOfDay(), endOfDay()),
      orderBy: [['timestamp', 'desc']],
    }),
    onceAnswered(({ docs }) => show(docs.map(withId))),
  );

/** Shows a store's deliveries of a period, newest first. */
export const followReceipts = (
  store: string,
  period: { from: Date; to: Date },
  show: (receipts: ListedReceipt[]) => void,
  failed: () => void,
) => followPeriod('unsubRegistroMerci', receiptsOf(store), period, show, failed);

/**
 * Returns all deliveries of a period, oldest first. Fails without a network: the cache may have only some of them, and
 * the ratings would be wrong.
 */
export async function readReceipts(store: string, from: Date, to: Date) {
  const rows = await readManyOnServer({ from: receiptsOf(store), where: during(from, to) });
  return rows.map(({ data }) => data);
}
