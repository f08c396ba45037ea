import {
  type CollectionReference,
  collection,
  type DocumentData,
  type DocumentReference,
  doc,
} from 'firebase/firestore';
import { auth } from '../ground/cloud';
import { db } from '../ground/database';
import { asLine, asName, asStory, type Kinds, readAs, settle } from '../ground/stored';

/** The kinds of records in the company register. */
export type RegisterKind =
  | 'temperature'
  | 'ambiente'
  | 'checklist'
  | 'buffet'
  | 'merci'
  | 'lavanderia'
  | 'legionella'
  | 'gas'
  | 'gas_storno'
  | 'smaltimento_olio'
  | 'scarti'
  | 'pulizia'
  | 'tampone'
  | 'audit';

/** The fields of every record in the company register. Each kind adds its own. */
export interface RegisterRecord {
  type: RegisterKind;
  /** The store. */
  locale: string;
  /** The record's time, in epoch ms. In a store's own copy, this can be a database timestamp instead. */
  timestamp: number;
  /**
   * The real time of signing, in epoch ms, for a phase signed after its day. Its `timestamp` is the end of that day.
   */
  firmato_il?: number;
  operatore: string;
  /** The outcome, in words that depend on the kind of record. */
  esito: string;
  /** What the record is about: equipment, installation, container, product, room. */
  macchinario?: string;
  azione?: string | null;
}

/** A pool's values besides temperature, chlorine and pH. */
export interface PoolCheck {
  cloro_combinato: number | null;
  torbidita: number | null;
  reintegro_mc: number | null;
  num_bagnanti: number | null;
  lavaggio_filtri: boolean;
}

/** A thermal cycle's values besides its final core temperature. */
export interface ThermalCycle {
  prodotto_lavorato: string;
  tipo_ciclo: string;
  temp_iniziale: number | null;
  minuti_ciclo: number | null;
  sonda_cuore: boolean;
}

/** A reading of equipment. */
export interface TemperatureRecord extends RegisterRecord, Partial<PoolCheck>, Partial<ThermalCycle> {
  type: 'temperature';
  macchinario: string;
  /** °C, or the share of polar compounds in % for a fryer. */
  valore: number;
  cloro?: number | null;
  ph?: number | null;
  is_edited?: boolean;
  url_immagine?: string | null;
}

/** One of the checks in a record, such as a question or a product. */
export interface RegisterRow {
  task: string;
  /** 1 if the check is compliant, 0 if it is not. */
  esito: 0 | 1;
  valore?: string;
  tipo: 'check' | 'prodotto' | 'macchinari';
  lotto?: string;
  scadenza?: string;
  lotti?: { lotto: string; scadenza: string }[];
}

/**
 * Converts a stored record. Its outcome and operator are always texts, even if they are missing or invalid. `fields`
 * has converters for other fields of this kind.
 */
export const registerRecordFrom = <Kind extends RegisterRecord>(
  stored: DocumentData,
  fields: Kinds<Kind>,
): Kind => ({
  ...settle<Kind>(stored, { macchinario: asLine, azione: asStory, ...fields }),
  operatore: asName(stored.operatore),
  esito: asName(stored.esito),
});

export const registerRecords = <Kind extends RegisterRecord = RegisterRecord>(
  fields: Kinds<Kind> = {},
): CollectionReference<Kind> =>
  collection(db, 'registri_haccp').withConverter(
    readAs((stored) => registerRecordFrom<Kind>(stored, fields)),
  );

/** When the work was really done, even if the record has another date. */
export const doneAt = <Moment>(record: { timestamp?: Moment; firmato_il?: number }) =>
  (typeof record.firmato_il === 'number' ? record.firmato_il : record.timestamp) as Moment;

/** Writes that are saved together, or not at all: a batch, or a transaction. */
export interface Writes {
  set<T>(place: DocumentReference<T>, record: T): unknown;
}

/**
 * Adds a record to the company register, by default in the name of the signed-in user, together with the other changes
 * in `writes`.
 */
export const addToRegister = <Kind extends RegisterRecord>(
  writes: Writes,
  record: Omit<Kind, 'operatore'> & { operatore?: string },
) => writes.set<RegisterRecord>(doc(registerRecords()), { operatore: operatorName(), ...record });

/**
 * The operator's name in the registers: the part of the e-mail address before the at sign. Without an argument, uses
 * the address of the signed-in user. For an empty address, returns an empty text.
 */
export const operatorName = (...of: [email?: string | null]) =>
  ((of.length ? of[0] : auth.currentUser?.email) ?? '').split('@')[0]!;

interface Named {
  name?: string;
  nome?: string;
  macchinario?: string;
  nomi_precedenti?: string[];
}

/**
 * Finds the equipment that a record is about, even if its name was changed or typed differently. Exact names come
 * first, as "Cella +" and "Cella -" are two machines.
 */
export function findConfigInMap<T extends Named>(
  subject: string | null | undefined,
  equipment: Record<string, T> | null | undefined,
): T | undefined {
  if (!subject || !equipment) return undefined;
  const machines = Object.values(equipment);
  const nameOf = ({ name, nome, macchinario }: T) => name ?? nome ?? macchinario ?? '';
  const called = (wanted: string, written: (name: string) => string) =>
    machines.find((machine) => written(nameOf(machine)) === wanted) ??
    machines.find(({ nomi_precedenti }) => nomi_precedenti?.some((name) => written(name) === wanted));
  const letters = lettersAndDigits(subject);
  const isPart = (name: string) => name.length > 3 && letters.includes(name);
  return (
    called(subject, (name) => name) ??
    (letters ? called(letters, lettersAndDigits) : undefined) ??
    machines.find((machine) => isPart(lettersAndDigits(nameOf(machine))))
  );
}

const lettersAndDigits = (name: string) =>
  name
    .toLowerCase()
    .normalize('NFD')
    .replace(/[^\p{L}\p{N}]/gu, '');
