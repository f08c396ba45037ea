import {
  type CollectionReference,
  collection,
  type DocumentChange,
  doc,
  type Firestore,
  getDocFromServer,
  onSnapshot,
  type Query,
  type QuerySnapshot,
} from 'firebase/firestore';
import { type Row, readAsOf } from './bulk';
import { readAhead } from './hand-over';
import { inOrder } from './in-order';
import { whenAtRest } from './rest';
import { type Selection, select } from './selection';
import { separateClient } from './side-client';
import { inTime, NoAnswer, pause } from './silence';
import { connectWhileSeen } from './while-seen';
import { writesAreSent } from './writing';

/** A record, and where it lies. */
export interface Found<T> extends Row<T> {
  path: string;
}

/** A question that stays open: all that it finds comes once, and from then on what changes. */
interface Watch {
  question: string;
  /** By their paths. */
  records: Map<string, Found<unknown>>;
  /** When they were read, until they are followed: to take in thousands keeps the page busy, and waits until nobody touches it. */
  readAt?: number;
  /** Whether the server has been asked to tell of changes by now. */
  isFollowed: boolean;
  /** Whether the server has confirmed them. While the network is gone, nobody does. */
  isCurrent: boolean;
  /** Who waits for that. */
  waiting: { answered(): void; refused(error: Error): void }[];
  end(): void;
}

const watches = new Map<string, Watch>();

const readers = new Map<string, (() => void)[]>();

/** Tells whenever something has changed in what is read under a name. */
export const whenWatchedChanges = (name: string, tell: () => void) =>
  void readers.set(name, [...(readers.get(name) ?? []), tell]);

/** It keeps nothing on this device: to store thousands of records would keep the page busy for seconds. */
let client: Promise<Firestore> | undefined;

async function openClient() {
  const opened = await separateClient();
  // Elsewhere a connection costs nothing, and to come back may cost what has been read.
  if (location.protocol === 'http:') connectWhileSeen(opened);
  return opened;
}

/**
 * Ends when all has arrived that has changed until now: the server tells it before it answers. A connection that stands open
 * may be dead, as on a device that wakes up, and what came over it long ago would pass for the present.
 */
async function hearNews() {
  // Without an answer the package says of every question that the server is lost.
  await getDocFromServer(doc(await client!, 'system_control/config')).catch(() => {});
  await pause(TOLD_TO_ALL);
}

/** The package tells those who listen one after the other. */
const TOLD_TO_ALL = 50;

/** A slow line needs its time for thousands of records. */
const LONGEST_READ = 45_000;

/** The parts of one screen ask for the same of all stores: it is read for them once. */
const ONE_LOOK = 1000;

/**
 * Reads thousands of records for who looks at them again and again, such as the day of the whole company: within a visit
 * each is read once, and again when it has changed. Under a name there is one question at a time; the next one ends it.
 * Whole collections come in the order of their names. Until it is followed, what was read counts for `goodFor` milliseconds.
 * Without a network it fails.
 */
export async function readWatched<T>(
  name: string,
  selection: Selection<T>,
  goodFor = selection.everywhere ? ONE_LOOK : 0,
): Promise<Found<T>[]> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  await writesAreSent();
  const { from, where: conditions, ...rest } = selection;
  const question = JSON.stringify([selection.everywhere ? from.id : from.path, conditions, rest]);
  let mine = watches.get(name);
  // Until they are followed, it is quicker to read them once more.
  const isOld = mine?.readAt !== undefined && performance.now() - mine.readAt >= goodFor;
  if (mine?.question !== question || isOld) {
    mine?.end();
    mine = watch(name, question, selection);
  } else if (mine.isFollowed) {
    // What a connection that comes back brings first may be as old as its loss.
    await inTime(current(mine), 'nothing changed', LONGEST_READ);
    await inTime(hearNews(), 'nothing changed', LONGEST_READ);
  }
  await inTime(current(mine), 'nothing changed', LONGEST_READ);
  const found = [...mine.records.values()] as Found<T>[];
  return conditions ? found : found.sort((one, other) => inOrder(one.path, other.path));
}

const current = (mine: Watch) =>
  new Promise<void>((answered, refused) => {
    if (mine.isCurrent) answered();
    else mine.waiting.push({ answered, refused });
  });

function asQuery<T>(database: Firestore, selection: Selection<T>): Query<T> {
  const { path, converter } = selection.from;
  const there = collection(database, path);
  const from = (converter ? there.withConverter(converter) : there) as CollectionReference<T>;
  return select({ ...selection, from } as Selection<T>);
}

/** Reads all there is, or all since a moment, past the client that follows it later. Other questions wait for that one. */
async function readFirst<T>(
  selection: Selection<T>,
): Promise<{ rows: Found<T>[]; handOver?(database: Firestore): Promise<void> } | undefined> {
  const { where: conditions = [], orderBy, limit } = selection;
  if (orderBy || limit || conditions.length > 1) return undefined;
  const [condition] = conditions as [field: string, operator: string, value: unknown][];
  // What lies in hundreds of collections is read again: to take it in would keep the page busy for longer than that.
  if (selection.everywhere) return condition ? undefined : readAsOf(selection);
  if (!condition) return readAhead(selection.from);
  const [field, operator, since] = condition;
  const isSince = field === 'timestamp' && operator === '>=' && typeof since === 'number';
  return isSince ? readAhead(selection.from, since) : undefined;
}

function watch<T>(name: string, question: string, selection: Selection<T>): Watch {
  let stop = () => {};
  const fail = (error: Error) => {
    if (isWanted()) watches.delete(name);
    for (const { refused } of mine.waiting.splice(0)) refused(error);
  };
  const mine: Watch = {
    question,
    records: new Map(),
    isFollowed: false,
    isCurrent: false,
    waiting: [],
    end() {
      stop();
      fail(new NoAnswer('nothing changed'));
    },
  };
  watches.set(name, mine);
  const isWanted = () => watches.get(name) === mine;

  const answer = () => {
    for (const { answered } of mine.waiting.splice(0)) answered();
  };
  const take = ({ type, doc }: DocumentChange<unknown>) => {
    const { path } = doc.ref;
    if (type === 'removed') mine.records.delete(path);
    else mine.records.set(path, { id: doc.id, path, data: doc.data() });
  };
  let isHeard = false;
  const hear = (found: QuerySnapshot<unknown>) => {
    const changes = found.docChanges();
    // The first answer has all there is. What was read ahead and deleted since is not among it, and no change tells of it.
    if (!isHeard) mine.records.clear();
    isHeard = true;
    changes.forEach(take);
    mine.isCurrent = !found.metadata.fromCache;
    if (mine.isCurrent) answer();
    if (changes.length) for (const tell of readers.get(name) ?? []) tell();
  };
  const begin = async () => {
    client ??= openClient();
    client.catch(() => {
      client = undefined;
    });
    // What is asked most of is there at once, and goes to the client that follows it when nobody waits.
    const ahead = await readFirst(selection);
    if (ahead) {
      for (const row of ahead.rows) mine.records.set(row.path, row);
      mine.readAt = performance.now();
      mine.isCurrent = true;
      answer();
      await whenAtRest();
      mine.readAt = undefined;
      mine.isCurrent = false;
    }
    const database = await client;
    if (isWanted()) await ahead?.handOver?.(database);
    // Without the metadata, the server's word would go unheard wherever nothing has changed.
    if (!isWanted()) return;
    mine.isFollowed = true;
    stop = onSnapshot(asQuery(database, selection), { includeMetadataChanges: true }, hear, fail);
  };
  begin().catch(fail);
  return mine;
}
