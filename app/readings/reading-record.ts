import type { CollectionReference, Timestamp } from 'firebase/firestore';
import { readMany, readManyOnServer } from '../ground/bulk';
import { during } from '../ground/selection';
import { asLine, asName, asNumber, asStory, asText, settled } from '../ground/stored';
import type { PoolCheck, ThermalCycle } from '../register/register-record';
import { storeCollection } from '../stores/store-record';

/**
 * The store's copy of a reading. Written by the reading screen, by the registration of an oil change, and by sensors
 * (`is_iot`), which send only some of the fields.
 */
export interface StoredReading extends Partial<PoolCheck>, Partial<ThermalCycle> {
  /** The name of the equipment. */
  macchinario: string;
  /** The measured temperature in °C; for a fryer, the share of polar compounds in its oil, in %. */
  temperatura?: number;
  timestamp: Timestamp;
  uid?: string;
  email?: string;
  cloro?: number | null;
  ph?: number | null;
  /** The value that was read from the photo. */
  temp_ocr?: number | null;
  /** The outcome of the reading as text, such as "✅ CONFORME". */
  stato?: string;
  azione_correttiva?: string | null;
  note?: string;
  /** Address of the photo, or `WAITING_FOR_NETWORK`. */
  url_immagine?: string | null;
  /** Whether the user has unlocked the value field, or the value differs from the one that was read from the photo. */
  is_edited?: boolean;
  data_stringa?: string;
  /** The operator's name, for records without an e-mail address. */
  operatore?: string;
  is_iot?: boolean;
  /** Some sensors send their value under this name. */
  valore?: number;
  umidita?: number | string;
  lux?: number | string;
}

/** Reads a value that sensors send as a number or as a text. */
const asSent = (stored: unknown) => (typeof stored === 'number' ? stored : asLine(stored));

export const readingsOf = (store: string): CollectionReference<StoredReading> =>
  storeCollection(store, 'registrazioni').withConverter(
    settled<StoredReading>(
      {
        temperatura: asNumber,
        cloro: asNumber,
        ph: asNumber,
        minuti_ciclo: asNumber,
        umidita: asSent,
        lux: asSent,
        stato: asLine,
        azione_correttiva: asStory,
        note: asStory,
        url_immagine: asText,
        data_stringa: asLine,
        email: asLine,
        operatore: asLine,
      },
      {
        macchinario: asName,
        timestamp: (stored) => stored as Timestamp,
      },
    ),
  );

/** A machine's readings in a period, oldest first. `names` are its current name and the former ones. */
export async function readingsOfMachine(store: string, names: string[], from: Date, to: Date) {
  const rows = await Promise.all(
    names.map((name) =>
      readMany({
        from: readingsOf(store),
        where: [['macchinario', '==', name], ...during(from, to)],
        orderBy: [['timestamp', 'asc']],
      }),
    ),
  );
  return rows
    .flat()
    .map(({ data }) => data)
    .sort((one, other) => one.timestamp.toMillis() - other.timestamp.toMillis());
}

/** The photo addresses in a store's readings, or `WAITING_FOR_NETWORK` before the upload. */
export async function readPhotoAddresses(store: string): Promise<string[]> {
  const rows = await readManyOnServer({ from: readingsOf(store), where: [['url_immagine', '>', '']] });
  return rows.map(({ data }) => data.url_immagine ?? '');
}
