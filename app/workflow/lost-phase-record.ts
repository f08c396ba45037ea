import {
  type DocumentData,
  type DocumentReference,
  doc,
  Timestamp,
  type Transaction,
} from 'firebase/firestore';
import { readManyOnServer } from '../ground/bulk';
import { companyPeriod, storeNow } from '../ground/clock';
import { settings } from '../ground/cloud';
import { trackAnswer } from '../ground/new-records';
import { readOnServer } from '../ground/reading';
import { during, select } from '../ground/selection';
import { changeOnServer, inBatches } from '../ground/writing';
import { registerRecords } from '../register/register-record';
import { spoken } from '../shell/dictionary';
import {
  type ChecklistRecord,
  checklistsOf,
  originOf,
  type StoredChecklist,
  utcDay,
} from './checklist-record';
import { deadlineOf, type Hours } from './phases';

/** A phase that was missed on one day. */
export interface LostPhase {
  store: string;
  phase: string;
  hours: Hours;
  day: string;
  isDaily: boolean;
  /** Phases that can replace this one: a hotel room needs only one of its cleaning phases a day. */
  alike?: readonly string[];
}

/** Returns both copies of a missed phase's record. All devices give them the same two IDs. */
export function lostPhaseRecords(lost: LostPhase, systemEmail: string) {
  const { store, phase, hours, day, isDaily } = lost;
  // Date the record within the phase's own day, even if the phase ends after midnight: later checks look for it on that
  // day.
  const moment = new Date(Math.min(+deadlineOf(day, hours), +companyPeriod(day)[1]));
  const name = `${phase}_${day}`;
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

/** The ID of the register's copy: the ID of the store's copy, plus the ASCII letters and digits of the store's name. */
const registerIdOf = (store: string, storeId: string) =>
  storeId.replace('LOST', `LOST_${store.replace(/[^A-Za-z0-9]/g, '')}`);

/** Whether the server has a record of a phase on a day, signed or missed. */
export async function isRecorded({ store, phase, day }: LostPhase): Promise<boolean> {
  const [from, to] = companyPeriod(day);
  const ofDay = select({
    from: checklistsOf(store),
    where: [['fase', '==', phase], ...during(from, to)],
  });
  return !(await readOnServer(ofDay)).empty;
}

/**
 * Looks up phases of hundreds of stores with few queries. Returns for each phase whether it was signed, missed
 * (`lost`), or missed with a reason (`justified`), or `null` without a record.
 */
export async function readPhaseOutcomes(
  lost: LostPhase[],
): Promise<('signed' | 'lost' | 'justified' | null)[]> {
  const days = [...new Set(lost.map(({ day }) => day))];
  const found = new Map(
    await Promise.all(days.map(async (day) => [day, await readPhases(day, lost)] as const)),
  );
  return lost.map(({ store, phase, day, alike }) => {
    const place = `${checklistsOf(store).path}/`;
    const records = found
      .get(day)!
      .filter(
        ({ path, data }) =>
          path.startsWith(place) &&
          (data.fase === phase || (!data.is_lost && alike?.includes(data.fase) === true)),
      );
    if (!records.length) return null;
    if (!records.every(({ data }) => data.is_lost)) return 'signed';
    return records.some(({ data }) => data.giustificata) ? 'justified' : 'lost';
  });
}

function readPhases(day: string, lost: LostPhase[]) {
  const phases = lost
    .filter((one) => one.day === day)
    .flatMap(({ phase, alike = [] }) => [phase, ...alike])
    .filter((phase, place, all) => all.indexOf(phase) === place);
  const [from, to] = companyPeriod(day);
  return readManyOnServer({
    everywhere: true,
    from: checklistsOf('any'),
    where: [['fase', 'in', phases], ...during(from, to)],
  });
}

/** Both copies of a missed phase's record with their paths: the store's copy, then the register's. */
function copiesOf(lost: LostPhase): [inStore: Copy, inRegister: Copy] {
  const { storeId, storeCopy, registerId, registerCopy } = lostPhaseRecords(lost, settings.system ?? '');
  return [
    [doc(checklistsOf(lost.store), storeId), storeCopy, lost.store],
    [doc(registerRecords<ChecklistRecord>(), registerId), registerCopy, lost.store],
  ];
}

type Copy = [place: DocumentReference, copy: DocumentData, store: string];

/**
 * Reads one copy of a missed phase's record. The copies of two stores can have the same ID, such as those of "Bar Roma
 * 1" and "Bar Roma-1": the second store then adds its full name to the ID.
 */
async function readCopy(transaction: Transaction, [place, , store]: Copy) {
  const found = await transaction.get(place);
  const { locale = store } = found.data() ?? {};
  return locale === store ? found : transaction.get(separatePlace(place, store));
}

const separatePlace = (shared: DocumentReference, store: string) =>
  doc(shared.parent, `${shared.id}_${store}`);

/**
 * Records a missed phase only once, even if several devices try. Existing copies stay as they are: a colleague may
 * already have justified the phase.
 */
export const recordLostPhase = (lost: LostPhase) => addMissing(copiesOf(lost));

/** Records the missed phases of many stores, in batches. A batch that fails is only logged. */
export async function recordLostPhases(lost: LostPhase[]) {
  for (const portion of inBatches(lost.flatMap(copiesOf))) await addMissing(portion).catch(console.warn);
}

const addMissing = (copies: Copy[]) =>
  changeOnServer(async (transaction) => {
    const found = await Promise.all(copies.map((copy) => readCopy(transaction, copy)));
    const pathsInBatch = new Set<string>();
    for (const [position, { ref }] of found.entries()) {
      if (pathsInBatch.has(ref.path))
        found[position] = await transaction.get(separatePlace(ref, copies[position]![2]));
      pathsInBatch.add(found[position]!.ref.path);
    }
    copies.forEach(([, copy], position) => {
      const place = found[position]!;
      if (!place.exists()) transaction.set(place.ref, copy);
    });
  });

/** Justifies a missed phase in both copies of its record. If the register's copy has a reason, it keeps that. */
export const justifyLostPhase = (store: string, storeId: string, reason: string, operator: string) =>
  justifyOnce(
    [
      [doc(checklistsOf(store), storeId), inStoreCopy(reason, operator), store],
      [
        doc(registerRecords<ChecklistRecord>(), registerIdOf(store, storeId)),
        inRegisterCopy(reason, operator),
        store,
      ],
    ],
    reason,
  );

/**
 * Justifies a missed phase that the user has chosen in the register. It is tracked like a write, so that
 * `waitForAnswers` waits for it.
 */
export const justifyInRegister = (...given: Parameters<typeof justifyBoth>) =>
  trackAnswer(justifyBoth(...given));

/**
 * Older records have different IDs in the store and in the register. So search the store's records by phase and UTC
 * date.
 */
async function justifyBoth(
  { id, store, phase, day }: { id: string; store: string; phase: string; day: string },
  reason: string,
  operator: string,
) {
  // Ask the server directly: the client with the cache may take a while to notice that the network is back.
  const unjustified = await readManyOnServer({
    from: checklistsOf(store),
    where: [
      ['fase', '==', phase],
      ['is_lost', '==', true],
      ['giustificata', '==', false],
    ],
  });
  const copies = unjustified
    .filter(({ data }) => utcDay(data.timestamp.toDate()) === day)
    .map((copy): Copy => [doc(checklistsOf(store), copy.id), inStoreCopy(reason, operator), store]);
  const place = doc(registerRecords<ChecklistRecord>(), id);
  const record: Copy = [place, inRegisterCopy(reason, operator), store];
  for (const portion of inBatches([record, ...copies])) await justifyOnce(portion, reason);
}

/** Another user has justified the phase first, but this page still showed it as missed. */
export class AlreadyJustified extends Error {}

/**
 * Stores the reason why a phase was missed in each copy of its record that has none. Throws an error if the first copy
 * already has one.
 */
const justifyOnce = (copies: Copy[], reason: string) =>
  changeOnServer(
    async (transaction) => {
      const found = await Promise.all(copies.map((copy) => readCopy(transaction, copy)));
      const records = found.map((copy) => copy.data());
      if (records[0]?.giustificata)
        throw new AlreadyJustified(
          spoken(
            `la fase è già stata giustificata da ${records[0].giustificata_da}.`,
            `the phase has already been justified by ${records[0].giustificata_da}.`,
          ),
        );
      copies.forEach(([, justification], place) => {
        const { is_lost, giustificata } = records[place] ?? {};
        if (place === 0 || (is_lost && !giustificata)) transaction.update(found[place]!.ref, justification);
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
  timestamp_giustificazione: storeNow().getTime(),
});
