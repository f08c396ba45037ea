import type { DocumentData, DocumentReference } from 'firebase/firestore';
import { follow } from '../ground/listeners';
import { readSoon } from '../ground/reading';
import { asLine, asNumber, asText, readAs } from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { storeConfig } from '../stores/store-record';

export const FREQUENCIES = ['giornaliera', 'settimanale', 'quindicinale', 'mensile'] as const;
export type Frequency = (typeof FREQUENCIES)[number];

/** A recurring cleaning task of a store. It is never changed: another one takes its place. */
export interface CleaningTask {
  /** `MCS_` and the moment of its creation. Records of the work refer to it. */
  id: string;
  nome: string;
  zona: string;
  frequenza: Frequency;
  /** Weekly: "1" Monday to "6" Saturday, "0" Sunday. Monthly: "1" to "31", or "L" for the last day. */
  dettaglioGiorno: string | null;
  fotoObbligatoria: boolean;
  /** Epoch milliseconds; 0 where nobody knows any more. */
  creatoIl: number;
}

/** The cleaning plan of a store, its tasks in the order in which they were added. */
export interface CleaningPlan {
  tasks: CleaningTask[];
}

const planOf = (store: string): DocumentReference<CleaningPlan> =>
  storeConfig(store, 'pulizie').withConverter(readAs(planFrom));

const planFrom = (stored: DocumentData): CleaningPlan => ({
  tasks: Array.isArray(stored.tasks) ? stored.tasks.filter(Boolean).map(taskFrom) : [],
});

const taskFrom = (stored: DocumentData): CleaningTask => ({
  ...stored,
  id: asText(stored.id) ?? '',
  nome: asLine(stored.nome) ?? '',
  zona: asLine(stored.zona) ?? '',
  frequenza: (asLine(stored.frequenza) ?? '').trim().toLowerCase() as Frequency,
  dettaglioGiorno: asText(stored.dettaglioGiorno) ?? null,
  fotoObbligatoria: stored.fotoObbligatoria === true,
  creatoIl: momentFrom(stored.creatoIl),
});

/** Times have been stored as a number, as a time of the database, as its bare seconds and as a text. */
export function momentFrom(stored: unknown): number {
  if (typeof stored === 'string') return Date.parse(stored) || 0;
  const seconds = asNumber((stored as { seconds?: unknown } | null)?.seconds);
  return (seconds === undefined ? asNumber(stored) : seconds * 1000) ?? 0;
}

/** Follows a store's plan. A store without one has no tasks. */
export const followPlan = (slot: string, store: string, show: (tasks: CleaningTask[]) => void) =>
  follow(slot, planOf(store), (found) => show(found.data()?.tasks ?? []));

export const readPlan = async (store: string) => (await readSoon(planOf(store))).data()?.tasks ?? [];

/** Changes a store's tasks as the server has them now, so that what two people do at once is kept of both. */
export const changePlan = (store: string, change: (tasks: CleaningTask[]) => CleaningTask[]) =>
  changeOnServer(async (transaction) => {
    const stored = await transaction.get(planOf(store));
    transaction.set(planOf(store), { tasks: change(stored.data()?.tasks ?? []) }, { merge: true });
  });
