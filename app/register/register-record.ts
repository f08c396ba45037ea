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

/** What happened, as the group register sorts it. */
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

/** What every record of the group register says, whatever happened. Each kind adds fields of its own. */
export interface RegisterRecord {
  type: RegisterKind;
  /** The store. */
  locale: string;
  /** Epoch milliseconds, also where the store's own copy holds a database timestamp. */
  timestamp: number;
  /**
   * When something was really done that is kept under another moment: an evening closed after midnight lies in its own day.
   * Epoch milliseconds.
   */
  firmato_il?: number;
  operatore: string;
  /** The outcome, in the words of its kind. */
  esito: string;
  /** What it is about: equipment, installation, container, product, room. */
  macchinario?: string;
  azione?: string | null;
}

/** What a pool's reading says beyond temperature, chlorine and pH. */
export interface PoolCheck {
  cloro_combinato: number | null;
  torbidita: number | null;
  reintegro_mc: number | null;
  num_bagnanti: number | null;
  lavaggio_filtri: boolean;
}

/** What a thermal cycle's reading says beyond its last core temperature. */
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

/** One line of a record that consists of checks. */
export interface RegisterRow {
  task: string;
  /** 1 is compliant, 0 is not. */
  esito: 0 | 1;
  valore?: string;
  tipo: 'check' | 'prodotto' | 'macchinari';
  lotto?: string;
  scadenza?: string;
  lotti?: { lotto: string; scadenza: string }[];
}

/**
 * Whatever a record of the register lacks or holds in an odd way, its outcome and its operator can be read as texts. What
 * the fields of one kind are meant to hold is for its own file to say.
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

/** The moment at which something was done, as people read it. */
export const doneAt = <Moment>(record: { timestamp?: Moment; firmato_il?: number }) =>
  (typeof record.firmato_il === 'number' ? record.firmato_il : record.timestamp) as Moment;

/** Writes that arrive together, or not at all: a batch, or a transaction. */
export interface Writes {
  set<T>(place: DocumentReference<T>, record: T): unknown;
}

/** Adds a record of the signed-in user to the group register, together with the store's own copy. */
export const addToRegister = <Kind extends RegisterRecord>(
  writes: Writes,
  record: Omit<Kind, 'operatore'> & { operatore?: string },
) => writes.set<RegisterRecord>(doc(registerRecords()), { operatore: operatorName(), ...record });

/**
 * How the registers name who did something: the part of the e-mail before the at sign. Asked for nobody it names the
 * signed-in user; a record that lacks its e-mail is nobody's.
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
 * The equipment that a record is about. Names were changed and typed in many ways over the years: where none is written just so,
 * now or before, what counts is their letters and figures, and then a long enough name as a part of the subject. Sign for sign
 * comes first: "Cella +" and "Cella -" are two.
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
  const letters = lettersOf(subject);
  const isPart = (name: string) => name.length > 3 && letters.includes(name);
  return (
    called(subject, (name) => name) ??
    (letters ? called(letters, lettersOf) : undefined) ??
    machines.find((machine) => isPart(lettersOf(nameOf(machine))))
  );
}

const lettersOf = (name: string) =>
  name
    .toLowerCase()
    .normalize('NFD')
    .replace(/[^\p{L}\p{N}]/gu, '');
