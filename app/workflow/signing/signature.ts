import { Timestamp } from 'firebase/firestore';
import { companyPeriod } from '../../ground/clock';
import { doneAt, operatorName, type RegisterRow } from '../../register/register-record';
import { text } from '../../shell/dictionary';
import { type ChecklistRecord, originOf, type StoredChecklist } from '../checklist-record';
import { hasLot, markIncomplete, minibarLines, minibarRows, type Settled } from '../minibar/minibar';
import { isSignedLate } from '../phases';
import type { Schedule } from '../schedule-record';
import type { OpenPhase } from './open-phase';
import { productText } from './phase-tasks';

/** What still keeps a phase from being signed. */
export type Missing = { what: 'answer' | 'reason'; question: string } | { what: 'readings' | 'lots' };

/**
 * Returns what still keeps the phase from being signed, or `null`. Of several unanswered questions, returns the last.
 */
export function missingIn(open: OpenPhase): Missing | null {
  const { questions, answers, machines, products, minibar } = open;
  const question = questions.findLast((asked) => !isAnswered(open, asked));
  if (question !== undefined) return { what: answers.has(question) ? 'reason' : 'answer', question };
  if (machinesOf(open).some((name) => !machines.get(name)?.status)) return { what: 'readings' };
  return (minibar ? markIncomplete(minibar) : !products.every(hasLot)) ? { what: 'lots' } : null;
}

/** Whether a question has its answer. A "no" also needs a reason. */
export function isAnswered({ answers }: OpenPhase, question: string) {
  const answer = answers.get(question);
  return answer !== undefined && (answer.status || answer.note.trim() !== '');
}

/** Names of the machines whose values this phase asks for. A name may appear more than once. */
const machinesOf = ({ blocks }: OpenPhase) => blocks.flatMap(({ machines }) => machines);

export interface Signer {
  uid: string;
  email: string | null;
}

/** The timestamp of a signature. After midnight, it is the last millisecond of the phase's day. */
const signedAt = ({ day }: OpenPhase, now: Date) =>
  new Date(Math.min(now.getTime(), companyPeriod(day)[1].getTime()));

/**
 * Whether a record was signed at exactly this moment. Compares the real time of signing: after midnight, all signatures
 * for the same day get the same `timestamp`.
 */
export const isSignedAt = ({ timestamp, firmato_il }: StoredChecklist, moment: Date) =>
  doneAt({ timestamp: timestamp.toMillis(), firmato_il }) === moment.getTime();

/**
 * Both copies of a signed phase's record: the store's and the register's. In a hotel room, `settled` is the result of
 * the minibar check.
 */
export function signedRecords(
  open: OpenPhase,
  schedule: Schedule,
  signer: Signer,
  now: Date,
  settled: readonly Settled[] = [],
): { storeCopy: StoredChecklist; registerCopy: ChecklistRecord } {
  const { store, phase, day, questions, products, notes } = open;
  const moment = signedAt(open, now);
  const isLate = isSignedLate(phase, day, schedule, now);
  const inBoth = {
    fase: phase,
    is_daily_mode: schedule.daily_mode === true,
    note: notes,
    ...(moment < now && { firmato_il: now.getTime() }),
  };
  const answers = questions.map((question) => {
    const { status, note } = open.answers.get(question)!;
    return { question, status, note: status ? '' : note.trim() };
  });
  const checklist = Object.fromEntries(
    answers.map(({ question, status, note }) => [fieldName(question), { status, note }]),
  );
  const machines = machinesOf(open).length;
  return {
    storeCopy: {
      ...inBoth,
      uid: signer.uid,
      email: signer.email ?? '',
      checklist,
      controlli_eseguiti: [
        ...answers.map(({ question, status, note }) =>
          status ? `✅ ${question}` : `⚠️ NO: ${question} (${text('js_motivo')} ${note})`,
        ),
        ...minibarLines(settled),
        ...products.map(
          (product) => `📦 ${productText(product)} (L: ${product.lotto.trim()} - Scad: ${product.scadenza})`,
        ),
        ...(machines ? [`RILEVAZIONE PARAMETRI COMPLETA (${machines} Macchine)`] : []),
      ],
      timestamp: Timestamp.fromDate(moment),
      data_stringa: moment.toLocaleString(),
      firmato: true,
      is_late: isLate,
    },
    registerCopy: {
      ...inBoth,
      ...originOf(store, moment, operatorName(signer.email)),
      esito: isLate ? 'RITARDO' : 'COMPLETED',
      dati: [
        ...minibarRows(settled),
        ...products.map(
          (product): RegisterRow => ({
            task: productText(product),
            esito: 1,
            tipo: 'prodotto',
            lotto: product.lotto.trim(),
            scadenza: product.scadenza,
          }),
        ),
        ...new Map(answers.map((answer) => [answer.question, checkRow(answer)])).values(),
        ...(machines ? [machinesRow(machines)] : []),
      ],
    },
  };
}

const checkRow = (answer: { question: string; status: boolean; note: string }): RegisterRow => ({
  task: answer.question,
  esito: answer.status ? 1 : 0,
  valore: answer.note,
  tipo: 'check',
});

const machinesRow = (machines: number): RegisterRow => ({
  task: 'Rilevazione Parametri',
  esito: 1,
  valore: `${machines}/${machines} Macchine`,
  tipo: 'macchinari',
});

/**
 * Turns a question into a field name. The database allows up to 1,500 bytes, but no name that begins and ends with
 * "__".
 */
function fieldName(question: string) {
  const name = question.slice(0, MAX_NAME_LENGTH);
  return /^__.*__$/s.test(name) ? `${name} ` : name;
}

/** Maximum length of a field name, in characters. Each character can take three bytes. */
const MAX_NAME_LENGTH = 499;
