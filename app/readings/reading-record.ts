import type { Timestamp } from 'firebase/firestore';
import type { PoolCheck, ThermalCycle } from '../register/register-record';
import { storeCollection } from '../stores/store-record';

/**
 * The store's copy of a reading. Three write them: the reading screen, the registration of an oil change, and the
 * sensors' own feed (`is_iot`), which sends only some of the fields.
 */
export interface StoredReading extends Partial<PoolCheck>, Partial<ThermalCycle> {
  /** The name of the equipment. */
  macchinario: string;
  /** °C, or the share of polar compounds in % for a fryer. */
  temperatura: number;
  timestamp: Timestamp;
  uid?: string;
  email?: string;
  cloro?: number | null;
  ph?: number | null;
  /** The value that was read from the photo. */
  temp_ocr?: number | null;
  /** The outcome, in the words that were shown. */
  stato?: string;
  azione_correttiva?: string | null;
  note?: string;
  /** Address of the photo, or `WAITING_FOR_NETWORK`. */
  url_immagine?: string | null;
  /** The value was typed although the photo should have given it. */
  is_edited?: boolean;
  data_stringa?: string;
  /** Who took it, where the record names no account. */
  operatore?: string;
  is_iot?: boolean;
  /** Some sensors send their value under this name. */
  valore?: number;
  umidita?: number | string;
  lux?: number | string;
}

export const readingsOf = (store: string) => storeCollection<StoredReading>(store, 'registrazioni');
