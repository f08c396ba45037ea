import { Bytes, type DocumentReference, doc, setDoc } from 'firebase/firestore';
import { readWithoutCache } from '../../ground/bulk';
import { db } from '../../ground/database';
import type { LinenBook } from './linen';

/** The linen stocks that result from all movements before a moment. */
export interface ClosedBook {
  before: number;
  /**
   * How many linen movements these stocks include. If the server now has more or fewer for the same time, the stocks
   * are outdated.
   */
  count: number;
  /**
   * Which places were laundries when these linen stocks were computed, as returned by `kindsIn`. If that has changed,
   * the stocks are invalid.
   */
  kinds: string;
  book: LinenBook;
}

/** Version of the stock computation. Increase it when the computation changes: older saved stocks are then ignored. */
const RULES_VERSION = 2;

/** All users share these saved stocks, since computing them takes the records of years. */
const place = () =>
  doc(db, 'sys_config', 'giacenze_lavanderia') as DocumentReference<{ regole: number; libro: Bytes }>;

export async function readSavedBook(): Promise<ClosedBook | undefined> {
  const found = await readWithoutCache(place());
  if (found?.regole !== RULES_VERSION) return undefined;
  const unzipped = piped(found.libro.toUint8Array() as BlobPart, new DecompressionStream('gzip'));
  return JSON.parse(await unzipped.text(), (_, value) => (value?.isMap ? new Map(value.entries) : value));
}

/** Saves the linen stocks in compressed form: those of hundreds of stores would be too large for one record. */
export async function saveBook(closed: ClosedBook) {
  const asEntries = (_: string, value: unknown) =>
    value instanceof Map ? { isMap: true, entries: [...value] } : value;
  const libro = await piped(JSON.stringify(closed, asEntries), new CompressionStream('gzip')).arrayBuffer();
  await setDoc(place(), { regole: RULES_VERSION, libro: Bytes.fromUint8Array(new Uint8Array(libro)) });
}

const piped = (content: BlobPart, way: CompressionStream | DecompressionStream) =>
  new Response(new Blob([content]).stream().pipeThrough(way));
