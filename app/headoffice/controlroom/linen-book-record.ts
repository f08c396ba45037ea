import { Bytes, type DocumentReference, doc, setDoc } from 'firebase/firestore';
import { readWithoutCache } from '../../ground/bulk';
import { db } from '../../ground/database';
import type { LinenBook } from './linen';

/** What all movements from before a moment have come to. */
export interface ClosedBook {
  before: number;
  /** How many there were: where the server counts others, some have come late or are gone. */
  count: number;
  /** What their places were taken for. */
  kinds: string;
  book: LinenBook;
}

/** Goes up when movements are booked in another way: what was worked out before counts no longer. */
const RULES = 2;

/** What movements had come to by then. Whoever has worked it out leaves it to the others: it takes years of records. */
const place = () =>
  doc(db, 'sys_config', 'giacenze_lavanderia') as DocumentReference<{ regole: number; libro: Bytes }>;

export async function readKeptBook(): Promise<ClosedBook | undefined> {
  const found = await readWithoutCache(place());
  if (found?.regole !== RULES) return undefined;
  const unzipped = zipped(found.libro.toUint8Array() as BlobPart, new DecompressionStream('gzip'));
  return JSON.parse(await unzipped.text(), (_, value) => (value?.isMap ? new Map(value.entries) : value));
}

/** With the names of all places and items in them, hundreds of stocks would be too much for one record. */
export async function keepBook(closed: ClosedBook) {
  const asEntries = (_: string, value: unknown) =>
    value instanceof Map ? { isMap: true, entries: [...value] } : value;
  const libro = await zipped(JSON.stringify(closed, asEntries), new CompressionStream('gzip')).arrayBuffer();
  await setDoc(place(), { regole: RULES, libro: Bytes.fromUint8Array(new Uint8Array(libro)) });
}

const zipped = (content: BlobPart, way: CompressionStream | DecompressionStream) =>
  new Response(new Blob([content]).stream().pipeThrough(way));
