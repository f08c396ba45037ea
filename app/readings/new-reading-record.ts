import { type DocumentReference, Timestamp } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { newBatch } from '../ground/new-records';
import {
  addToRegister,
  type PoolCheck,
  type TemperatureRecord,
  type ThermalCycle,
} from '../register/register-record';
import { openTicket } from '../tickets/ticket-record';
import type { Equipment } from './equipment-record';
import { isOilChangeDue, type Judgement } from './judgement';
import { raiseOilNotice } from './oil-notice-record';
import type { StoredReading } from './reading-record';

/** A complete reading that can be saved. */
export interface NewReading {
  store: string;
  equipment: Equipment;
  value: number;
  /** Chlorine and pH are only measured in pools: `null` for other equipment. */
  chlorine: number | null;
  ph: number | null;
  judgement: Judgement;
  /** The corrective action; `null` if the reading is compliant. */
  action: string | null;
  note: string;
  extra: Partial<PoolCheck & ThermalCycle>;
  /** Resolves to the scaled photo, or to `null` if there is none. */
  photo: Promise<string | null>;
  originalOcrValue: number | null;
  isManualOverride: boolean;
}

/**
 * Saves a reading in the store and in the company register, with its oil notice or fault ticket if there is one, in one
 * batch.
 */
export function addReading(
  record: DocumentReference<StoredReading>,
  reading: NewReading,
  photoAddress: string | null,
) {
  const { store, equipment, value, judgement, action, note } = reading;
  const user = auth.currentUser!;
  const moment = storeNow();
  // With a photo, a value that differs from the recognised one counts as edited.
  const isBesidePhoto = photoAddress !== null && reading.originalOcrValue !== value;
  const inBoth = {
    macchinario: equipment.name,
    cloro: reading.chlorine,
    ph: reading.ph,
    is_edited: reading.isManualOverride || isBesidePhoto,
    url_immagine: photoAddress,
    ...reading.extra,
  } satisfies Partial<StoredReading>;
  const batch = newBatch();
  batch.set(record, {
    uid: user.uid,
    email: user.email ?? '',
    temperatura: value,
    temp_ocr: reading.originalOcrValue,
    stato: judgement.words,
    azione_correttiva: action,
    note,
    timestamp: Timestamp.fromDate(moment),
    data_stringa: moment.toLocaleString(),
    ...inBoth,
  });
  addToRegister<TemperatureRecord>(batch, {
    type: 'temperature',
    locale: store,
    timestamp: moment.getTime(),
    esito: judgement.words,
    azione: action,
    valore: value,
    ...inBoth,
  });
  if (equipment.type === 'olio') {
    if (isOilChangeDue(value, equipment))
      raiseOilNotice(batch, store, { fryer: equipment.name, share: value, moment });
  } else if (action) {
    openTicket(
      batch,
      {
        locale: store,
        macchinario: equipment.name,
        temperatura_rilevata: value,
        ...(equipment.type === 'spa' && { cloro: reading.chlorine, ph: reading.ph }),
        stato_rilevamento: judgement.words,
        azione_immediata: action,
        note_aggiuntive: note,
        operatore_apertura: user.email ?? '',
        data_stringa_apertura: moment.toLocaleString(),
      },
      moment,
    );
  }
  return batch.commit();
}
