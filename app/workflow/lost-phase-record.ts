import {
  type DocumentData,
  type DocumentReference,
  doc,
  setDoc,
  Timestamp,
  writeBatch,
} from 'firebase/firestore';
import { readManyOnServer } from '../ground/bulk';
import { settings } from '../ground/cloud';
import { db } from '../ground/database';
import { readOnServer } from '../ground/reading';
import { during, type Selection, select } from '../ground/selection';
import { changeOnServer, inPortions } from '../ground/writing';
import { registerRecords } from '../register/register-record';
import { calendarDay, endOfDay, startOfDay } from '../shell/dates';
import { spoken } from '../shell/dictionary';
import {
  type ChecklistRecord,
  checklistsOf,
  dayInGreenwich,
  originOf,
  type StoredChecklist,
} from './checklist-record';
import { deadlineOf } from './phases';

/** A phase that nobody has done on one day. */
export interface LostPhase {
  store: string;
  phase: string;
  /** The hour at which it ended. */
  end: number;
  /** Any moment of its day. */
  day: Date;
  isDaily: boolean;
}

/** Both copies of the record of a lost phase. Every device and the head office give it the same identifiers. */
export function lostPhaseRecords(lost: LostPhase, systemEmail: string) {
  const { store, phase, end, day, isDaily } = lost;
  // A record lies in the day that it tells of, where later checks find it.
  const moment = new Date(Math.min(deadlineOf(day, end).getTime(), endOfDay(day).getTime()));
  const name = `${phase}_${calendarDay(day)}`;
  const inBoth = { fase: phase, is_daily_mode: isDaily, note: '', is_lost: true, giustificata: false };
  const storeCopy: StoredChecklist = {
    ...inBoth,
    uid: 'SYSTEM',
    email: systemEmail,
    checklist: {},
    controlli_eseguiti: ['❌ FASE NON ESEGUITA (Tempo scaduto)'],
    timestamp: Timestamp.fromDate(moment),
    data_stringa: moment.toLocaleString(),
    firmato: false,
    is_late: true,
  };
  const registerCopy: ChecklistRecord = {
    ...inBoth,
    ...originOf(store, moment, 'SISTEMA'),
    esito: 'PERSA',
    dati: [{ task: 'Controllo Workflow', esito: 0, valore: 'Fase non eseguita.', tipo: 'check' }],
  };
  const storeId = `LOST_${name}`;
  return { storeId, storeCopy, registerId: registerIdOf(store, storeId), registerCopy };
}

/** The register's copy is named as the store's own, with the store's letters and figures in it. */
const registerIdOf = (store: string, storeId: string) =>
  storeId.replace('LOST', `LOST_${store.replace(/[^A-Za-z0-9]/g, '')}`);

const recordsOf = ({ store, phase, day }: LostPhase): Selection<StoredChecklist> => ({
  from: checklistsOf(store),
  where: [['fase', '==', phase], ...during(startOfDay(day), endOfDay(day))],
});

/** Whether the server knows any record of a phase on a day, signed or lost. */
export const isRecorded = async (lost: LostPhase): Promise<boolean> =>
  !(await readOnServer(select(recordsOf(lost)))).empty;

/** The same for who looks at hundreds of stores, and which it is: signed, lost, or none. */
export async function whatIsRecorded(lost: LostPhase): Promise<'signed' | 'lost' | null> {
  const found = await readManyOnServer(recordsOf(lost));
  if (!found.length) return null;
  return found.every(({ data }) => data.is_lost) ? 'lost' : 'signed';
}

/** Writes down that a phase was not done. However often and on however many devices, it is there once. */
export async function recordLostPhase(lost: LostPhase) {
  const { storeId, storeCopy, registerId, registerCopy } = lostPhaseRecords(lost, settings.system ?? '');
  const inStore = doc(checklistsOf(lost.store), storeId);
  const batch = writeBatch(db);
  batch.set(inStore, storeCopy, { merge: true });
  batch.set(doc(registerRecords<ChecklistRecord>(), registerId), registerCopy, { merge: true });
  try {
    await batch.commit();
  } catch (error) {
    // Staff may add to the register, but change nothing in it: a copy is there already.
    if ((error as { code?: string }).code !== 'permission-denied') throw error;
    await setDoc(inStore, storeCopy, { merge: true });
  }
}

/** Accepts why a phase was not done: in both copies of its record, or in none. */
export const justifyLostPhase = (store: string, storeId: string, reason: string, operator: string) =>
  justifyOnce(
    [
      [doc(checklistsOf(store), storeId), inStoreCopy(reason, operator)],
      [
        doc(registerRecords<ChecklistRecord>(), registerIdOf(store, storeId)),
        inRegisterCopy(reason, operator),
      ],
    ],
    reason,
  );

/**
 * The same, from the register's copy. Older copies of the store have other identifiers: what they share with it is the
 * phase and the day, as the register writes it, in Greenwich.
 */
export async function justifyInRegister(
  { id, store, phase, day }: { id: string; store: string; phase: string; day: string },
  reason: string,
  operator: string,
) {
  const unjustified = select({
    from: checklistsOf(store),
    where: [
      ['fase', '==', phase],
      ['is_lost', '==', true],
      ['giustificata', '==', false],
    ],
  });
  const copies = (await readOnServer(unjustified)).docs
    .filter((copy) => dayInGreenwich(copy.data().timestamp.toDate()) === day)
    .map(({ ref }): Justified => [ref, inStoreCopy(reason, operator)]);
  const record: Justified = [doc(registerRecords<ChecklistRecord>(), id), inRegisterCopy(reason, operator)];
  for (const portion of inPortions([record, ...copies])) await justifyOnce(portion, reason);
}

type Justified = [copy: DocumentReference, justification: DocumentData];

/**
 * Justifies a record, which comes first, and its other copies as far as they are lost too. The first reason stays: a
 * second one, from the store or from the head office, would leave copies that say different things.
 */
const justifyOnce = (copies: Justified[], reason: string) =>
  changeOnServer(
    async (transaction) => {
      const found = await Promise.all(copies.map(([copy]) => transaction.get(copy)));
      const records = found.map((copy) => copy.data());
      if (records[0]?.giustificata)
        throw new Error(
          spoken(
            `la fase è già stata giustificata da ${records[0].giustificata_da}.`,
            `the phase has already been justified by ${records[0].giustificata_da}.`,
          ),
        );
      copies.forEach(([copy, justification], place) => {
        const { is_lost, giustificata } = records[place] ?? {};
        if (place === 0 || (is_lost && !giustificata)) transaction.update(copy, justification);
      });
    },
    [copies[0]![0].path, reason],
  );

const inRegisterCopy = (reason: string, operator: string) => ({
  giustificata: true,
  giustificata_da: operator,
  note: reason,
  esito: 'GIUSTIFICATA' as const,
});

const inStoreCopy = (reason: string, operator: string) => ({
  giustificata: true,
  giustificata_da: operator,
  giustificazione_note: reason,
  timestamp_giustificazione: Date.now(),
});
