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

/** An item of a linen movement, such as 20 towels. */
interface LinenItem {
  nome?: string;
  quantita?: number;
}

/** A record of any kind. Each kind has only some of these fields. */
export interface GroupRecord
  extends RegisterRecord,
    Partial<Record<Shown, string>>,
    Partial<Record<Flag, boolean>> {
  docId: string;
  /** The checks of a phase, or of a product on the buffet. */
  dati?: CheckRow[];
  dettaglio_capi?: LinenItem[];
}

/** A check as it is stored. Only checks of products have batch numbers (`lotto`). */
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

const DAY = 86_400_000;

/** Approximate number of records per batch, so that the page stays responsive. */
const BATCH_SIZE = 5000;

/**
 * Approximate size of a batch's photos, in characters: cleaning records contain them, and a phone has little memory.
 */
const MAX_PHOTO_CHARACTERS = 20_000_000;
const photoSizeOf = (rows: Row<GroupRecord>[]) =>
  rows.reduce((sum, { data }) => sum + (data.foto?.length ?? 0), 0);

/**
 * Reads the records of a period in batches, newest first. Fails without a network, since the cache has only some of
 * them.
 */
export async function* readGroupRegister(
  from: Date,
  to: Date,
  store?: string,
): AsyncGenerator<GroupRecord[]> {
  const ofStore = store === undefined ? [] : [['locale', '==', store] satisfies Condition];
  // First read the records of one day or, for a single store, of ten days.
  let length = store === undefined ? DAY : 10 * DAY;
  /** Starts reading the batch that ends just before `end`. */
  const readBefore = (end: number) => {
    const start = Math.max(from.getTime(), end - Math.ceil(length));
    const rows = readManyOnServer({ from: groupRecords(), where: [...ofStore, ...during(start, end - 1)] });
    // If the caller stops early, nobody awaits this promise: prevent an "unhandled rejection".
    rows.catch(() => {});
    return { start, rows };
  };
  for (let next = readBefore(to.getTime() + 1); ; ) {
    const { start, rows } = next;
    const found = await rows;
    length *= Math.min(4, BATCH_SIZE / (found.length + 1), MAX_PHOTO_CHARACTERS / (photoSizeOf(found) + 1));
    const isLast = start <= from.getTime();
    // The server prepares the next batch while the page shows this one.
    if (!isLast) next = readBefore(start);
    yield listed(found);
    if (isLast) return;
  }
}

/** Name of the query that the head office's main menu and its control room share. */
const RECENT_QUERY = 'group register';

/** The shared query contains the records since this time, in epoch ms. */
let queryStart = Number.POSITIVE_INFINITY;

/** In ms. When the control room first opens, it reuses records that the main menu has read within this time. */
const REUSE_TIME = 3000;
let wasControlRoomRead = false;

/**
 * Reads the records of all stores from a moment until the end of today, newest first. Later calls usually read only the
 * changes.
 */
export async function readGroupSince(moment: Date, by: 'menu' | 'control room'): Promise<GroupRecord[]> {
  const from = moment.getTime();
  if (!(queryStart <= from && from < queryStart + 2 * DAY)) queryStart = from;
  const goodFor = by === 'menu' ? Number.POSITIVE_INFINITY : wasControlRoomRead ? 0 : REUSE_TIME;
  wasControlRoomRead ||= by === 'control room';
  const found = await readWatched(
    RECENT_QUERY,
    { from: groupRecords(), where: [['timestamp', '>=', queryStart]] },
    goodFor,
  );
  const to = companyPeriod(companyDay())[1].getTime();
  return listed(found.filter(({ data }) => data.timestamp >= from && data.timestamp <= to));
}

/** Calls `tell` whenever one of the latest records changes. Starts with the first call of `readGroupSince`. */
export const whenGroupRecords = (tell: () => void) => whenWatchedChanges(RECENT_QUERY, tell);

const groupRecords = () => registerRecords().withConverter(readAs(groupRecordFrom));

const listed = (rows: Row<GroupRecord>[]) =>
  rows.map(({ id, data }) => ({ ...data, docId: id })).sort((one, other) => other.timestamp - one.timestamp);
