import type { User } from 'firebase/auth';
import { type DocumentReference, Timestamp, type WriteBatch, writeBatch } from 'firebase/firestore';
import { db } from '../ground/database';
import {
  addToRegister,
  type PoolCheck,
  type TemperatureRecord,
  type ThermalCycle,
} from '../register/register-record';
import { openTicket } from '../tickets/ticket-record';
import type { Equipment } from './equipment';
import { isOilChangeDue, type Judgement } from './judgement';
import { raiseOilNotice } from './oil-notice-record';
import type { StoredReading } from './reading-record';
import type { taken } from './taken-photo';

/** A reading as it was taken, ready to be written. */
export interface Reading {
  store: string;
  user: User;
  machine: string;
  equipment: Equipment;
  value: number;
  /** Of a pool; `null` for all other equipment. */
  chlorine: number | null;
  ph: number | null;
  judgement: Judgement;
  /** What was done at once, as it was chosen; empty when nothing was. */
  action: string;
  note: string;
  extra: Partial<PoolCheck & ThermalCycle>;
  /** The photo, the value read from it, and whether another one was typed. */
  seen: typeof taken.value;
}

/** Writes all that follows from a reading at once: either everything is there later, or nothing. */
export function writeReading(
  reading: Reading,
  storeCopy: DocumentReference<StoredReading>,
  photo: string | null,
) {
  const { store, user, machine, equipment, value, judgement, note } = reading;
  const moment = new Date();
  const action = judgement.compliant ? null : reading.action;
  const inBoth = {
    cloro: reading.chlorine,
    ph: reading.ph,
    is_edited: reading.seen.isManualOverride,
    url_immagine: photo,
    ...reading.extra,
  };
  const batch = writeBatch(db);
  batch.set(storeCopy, {
    uid: user.uid,
    email: user.email ?? '',
    macchinario: machine,
    temperatura: value,
    temp_ocr: reading.seen.originalOcrValue,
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
    macchinario: machine,
    azione: action,
    valore: value,
    ...inBoth,
  });
  if (equipment.type === 'olio') {
    if (isOilChangeDue(value, equipment))
      raiseOilNotice(batch, store, { fryer: machine, share: value, moment });
  } else if (!judgement.compliant) openTicketFor(reading, batch, moment);
  return batch.commit();
}

const openTicketFor = (reading: Reading, batch: WriteBatch, moment: Date) =>
  openTicket(
    batch,
    {
      locale: reading.store,
      macchinario: reading.machine,
      temperatura_rilevata: reading.value,
      stato_rilevamento: reading.judgement.words,
      azione_immediata: reading.action,
      note_aggiuntive: reading.note,
      operatore_apertura: reading.user.email ?? '',
      data_stringa_apertura: moment.toLocaleString(),
    },
    moment,
  );
