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
import { connectWhileSeen } from './hidden-pages';
import { whenIdle } from './idle';
import { readAhead } from './read-ahead';
import { type Selection, select } from './selection';
import { separateClient } from './side-client';
import { inOrder } from './text-order';
import { inTime, NoAnswer, pause } from './timeouts';
import { writesAreSent } from './writing';

/** A record with its path. */
export interface Found<T> extends Row<T> {
  path: string;
}

/** An open query, which first delivers all records, and then their changes. */
interface Watch {
  question: string;
  /** The records that the query has delivered, by path. */
  records: Map<string, Found<unknown>>;
  /** When the lite client read the records (`performance.now()`). `undefined` once the listener starts. */
  readAt?: number;
  /** Whether the listener has started. */
  isFollowed: boolean;
  /** Whether the server has confirmed the records. Without a network it cannot. */
  isCurrent: boolean;
  /** The callers that wait until the server has confirmed the records. */
  waiting: { answered(): void; refused(error: Error): void }[];
  end(): void;
}

const watches = new Map<string, Watch>();

const listeners = new Map<string, (() => void)[]>();

/** Calls `tell` whenever the listener for `name` receives records or changes. `readWatched` starts that listener. */
export const whenWatchedChanges = (name: string, tell: () => void) =>
  void listeners.set(name, [...(listeners.get(name) ?? []), tell]);

/** This client has no cache: storing thousands of records would block the page for seconds. */
let client: Promise<Firestore> | undefined;

async function openClient() {
  const opened = await separateClient();
  // Over plain http, browsers open only six connections to a server: disconnect while the page is hidden. With https,
  // stay connected: after a reconnect, the records may have to be read again.
  if (location.protocol === 'http:') connectWhileSeen(opened);
  return opened;
}

/**
 * Resolves once all earlier changes have arrived: the server sends them before it answers this read. Without this
 * read, a device that has just woken up could show old records.
 */
async function flushMissedChanges() {
  // Ignore the error. If the server does not answer, the package marks the results as cached, and `readWatched` waits
  // for new ones.
  await getDocFromServer(doc(await client!, 'system_control/config')).catch(() => {});
  await pause(DISPATCH_TIME);
}

/** How long the package needs to call all its listeners, in ms: it calls them one after the other. */
const DISPATCH_TIME = 50;

/** Timeout in ms. A slow connection needs time for thousands of records. */
const READ_TIMEOUT = 45_000;

/** How long records of all stores are reused for the same request, in ms. */
const SHARED_READ_TIME = 1000;

/**
 * Reads thousands of records that a screen needs again and again: all of them at first, and later only the changes. A
 * new selection under the same `name` ends the previous one. Until the listener starts, records are reused for
 * `goodFor` ms. Fails without a network.
 */
export async function readWatched<T>(
  name: string,
  selection: Selection<T>,
  goodFor = selection.everywhere ? SHARED_READ_TIME : 0,
): Promise<Found<T>[]> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  await writesAreSent();
  const { from, where: conditions, ...rest } = selection;
  const question = JSON.stringify([selection.everywhere ? from.id : from.path, conditions, rest]);
  let mine = watches.get(name);
  // As long as the listener has not started, reading everything again is faster than waiting for it.
  const isOld = mine?.readAt !== undefined && performance.now() - mine.readAt >= goodFor;
  if (mine?.question !== question || isOld) {
    mine?.end();
    mine = watch(name, question, selection);
  } else if (mine.isFollowed) {
    // After a reconnect, the first results may lack the latest changes. `flushMissedChanges` waits for those.
    await inTime(untilCurrent(mine), 'nothing changed', READ_TIMEOUT);
    await inTime(flushMissedChanges(), 'nothing changed', READ_TIMEOUT);
  }
  await inTime(untilCurrent(mine), 'nothing changed', READ_TIMEOUT);
  const found = [...mine.records.values()] as Found<T>[];
  return conditions ? found : found.sort((one, other) => inOrder(one.path, other.path));
}

const untilCurrent = (mine: Watch) =>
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

/**
 * Reads records with the lite client: the listening client would block other queries. Can only read all records, or all
 * since a moment, and returns `undefined` for other selections.
 */
async function readFirst<T>(
  selection: Selection<T>,
): Promise<{ rows: Found<T>[]; handOver?(database: Firestore): Promise<void> } | undefined> {
  const { where: conditions = [], orderBy, limit } = selection;
  if (orderBy || limit || conditions.length > 1) return undefined;
  const [condition] = conditions as [field: string, operator: string, value: unknown][];
  // If a query covers hundreds of collections, its listener reads all records again, even if they were just read.
  // Handing them over to the listener's client would block the page for longer.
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
    // The listener's first result has all records. Drop those that were read before: some may be deleted by now.
    if (!isHeard) mine.records.clear();
    isHeard = true;
    changes.forEach(take);
    mine.isCurrent = !found.metadata.fromCache;
    if (mine.isCurrent) answer();
    if (changes.length) for (const tell of listeners.get(name) ?? []) tell();
  };
  const begin = async () => {
    client ??= openClient();
    client.catch(() => {
      client = undefined;
    });
    // If the lite client can read the records, return them at once. The listener then starts when the user pauses.
    const ahead = await readFirst(selection);
    if (ahead) {
      for (const row of ahead.rows) mine.records.set(row.path, row);
      mine.readAt = performance.now();
      mine.isCurrent = true;
      answer();
      await whenIdle();
      mine.readAt = undefined;
      mine.isCurrent = false;
    }
    const database = await client;
    if (isWanted()) await ahead?.handOver?.(database);
    if (!isWanted()) return;
    mine.isFollowed = true;
    // Without metadata changes, the listener would not fire when the server only confirms the records.
    stop = onSnapshot(asQuery(database, selection), { includeMetadataChanges: true }, hear, fail);
  };
  begin().catch(fail);
  return mine;
}
