import type { DocumentData } from 'firebase/firestore';
import { type Row, readManyOnServer } from '../../ground/bulk';
import { companyDay, companyPeriod } from '../../ground/clock';
import { during, type Selection } from '../../ground/selection';
import { asLine, asName, asRecords, asStory, asText, filled, type Kinds, readAs } from '../../ground/stored';
import { readWatched, whenWatchedChanges } from '../../ground/watched';
import { type RegisterRecord, registerRecordFrom, registerRecords } from '../../register/register-record';
import type { StoredRow } from '../../register/register-rows';

const LINES = [
  'tipo_registro',
  'esecutore',
  'email',
  'data_str',
  'data_stringa',
  'fase',
  'giustificata_da',
  'prodotto',
  'fornitore',
  'mittente',
  'destinatario',
  'zona',
  'taskId',
  'taskNome',
  'punto_prelievo',
  'data_prelievo',
  'tipo_analisi',
  'prodotto_lavorato',
  'tipo_ciclo',
  'temperatura',
  'valore',
  'cloro',
  'ph',
  'cloro_combinato',
  'torbidita',
  'reintegro_mc',
  'num_bagnanti',
  'temp_iniziale',
  'minuti_ciclo',
  'umidita',
  'lux',
] as const;

const STORIES = ['azione', 'azione_correttiva', 'note', 'giustificazione_note', 'dettagli'] as const;
const FILES = ['url_immagine', 'file_url', 'foto'] as const;

type Flag =
  | 'is_lost'
  | 'is_late'
  | 'giustificata'
  | 'is_daily_mode'
  | 'is_iot'
  | 'is_edited'
  | 'lavaggio_filtri'
  | 'sonda_cuore';

type Shown = (typeof LINES)[number] | Exclude<(typeof STORIES)[number], 'azione'> | (typeof FILES)[number];

/** One piece of linen in a movement. */
interface LinenItem {
  nome?: string;
  quantita?: number;
}

/**
 * A record of any kind, as the head office looks at it. Each kind fills some of the fields. What is only shown is a text
 * here, measured values too.
 */
export interface GroupRecord
  extends RegisterRecord,
    Partial<Record<Shown, string>>,
    Partial<Record<Flag, boolean>> {
  docId: string;
  /** The checks of a phase, or of a product on the buffet. */
  dati?: CheckRow[];
  dettaglio_capi?: LinenItem[];
}

/** A check as it is stored; those of products have lots. */
export interface CheckRow extends StoredRow {
  lotto?: string;
  scadenza?: string;
  lotti?: Lot[];
}

export interface Lot {
  lotto?: string;
  scadenza?: string;
}

const all = <Field extends string>(fields: readonly Field[], kind: (stored: unknown) => string | undefined) =>
  Object.fromEntries(fields.map((field) => [field, kind])) as Record<Field, typeof kind>;

const KINDS: Kinds<GroupRecord> = {
  ...all(LINES, asLine),
  ...all(STORIES, asStory),
  ...all(FILES, asText),
  locale: asName,
  dati: asRecords<CheckRow>,
  dettaglio_capi: asRecords<LinenItem>,
};

export const groupRecordFrom = (stored: DocumentData) =>
  registerRecordFrom<GroupRecord>(filled(stored), KINDS);

type Condition = NonNullable<Selection<GroupRecord>['where']>[number];

const A_DAY = 86_400_000;

/** Few enough for the page to go on answering between two portions. */
const A_PORTION = 5000;

/** The proofs of cleaning lie inside their records. So many characters of them a phone can hold at once. */
const A_LOAD = 20_000_000;
const loadOf = (rows: Row<GroupRecord>[]) =>
  rows.reduce((sum, { data }) => sum + (data.foto?.length ?? 0), 0);

/**
 * All that any store recorded in a period, or a given one, newest first and in portions: the newest can be read while
 * older ones are on their way. Without a network it fails, since a part would pass for the whole.
 */
export async function* readGroupRegister(
  from: Date,
  to: Date,
  store?: string,
): AsyncGenerator<GroupRecord[]> {
  const ofStore = store === undefined ? [] : [['locale', '==', store] satisfies Condition];
  // One store has less in ten days than all of them in one.
  let length = store === undefined ? A_DAY : 10 * A_DAY;
  /** Reads what comes before a moment, as much as makes a portion. */
  const readBefore = (end: number) => {
    const start = Math.max(from.getTime(), end - Math.ceil(length));
    const rows = readManyOnServer({ from: groupRecords(), where: [...ofStore, ...during(start, end - 1)] });
    // Whoever has seen enough does not ask how it ended.
    rows.catch(() => {});
    return { start, rows };
  };
  for (let next = readBefore(to.getTime() + 1); ; ) {
    const { start, rows } = next;
    const found = await rows;
    length *= Math.min(4, A_PORTION / (found.length + 1), A_LOAD / (loadOf(found) + 1));
    const isLast = start <= from.getTime();
    // The server works on the next portion while the page shows this one.
    if (!isLast) next = readBefore(start);
    yield listed(found);
    if (isLast) return;
  }
}

/** Under this name the latest days of the company are read. */
const LATEST = 'group register';

/** The moment from which on they are known. */
let knownSince = Number.POSITIVE_INFINITY;

/** So long what the menu has read is good enough for who goes on to the control room. Who asks there again wants the news. */
const A_MOMENT = 3000;
let isAskedAgain = false;

/**
 * All that any store has recorded since a moment of today or yesterday, newest first. What bears a day to come, from an hour
 * in which a clock was wrong, says nothing of today: it would be the latest word on its machine until that day. These are
 * thousands of records, and the head office looks at them all day: each comes once.
 */
export async function readGroupSince(moment: Date, by: 'menu' | 'control room'): Promise<GroupRecord[]> {
  const from = moment.getTime();
  if (!(knownSince <= from && from < knownSince + 2 * A_DAY)) knownSince = from;
  const goodFor = by === 'menu' ? Number.POSITIVE_INFINITY : isAskedAgain ? 0 : A_MOMENT;
  isAskedAgain ||= by === 'control room';
  const found = await readWatched(
    LATEST,
    { from: groupRecords(), where: [['timestamp', '>=', knownSince]] },
    goodFor,
  );
  const to = companyPeriod(companyDay())[1].getTime();
  return listed(found.filter(({ data }) => data.timestamp >= from && data.timestamp <= to));
}

/** Tells whenever a store has recorded something, or a record has changed, once they are read. */
export const whenGroupRecords = (tell: () => void) => whenWatchedChanges(LATEST, tell);

const groupRecords = () => registerRecords().withConverter(readAs(groupRecordFrom));

const listed = (rows: Row<GroupRecord>[]) =>
  rows.map(({ id, data }) => ({ ...data, docId: id })).sort((one, other) => other.timestamp - one.timestamp);
