import {
  collection,
  type DocumentChange,
  documentId,
  type Firestore,
  onSnapshot,
  type Query,
  type QuerySnapshot,
  query,
  where,
} from 'firebase/firestore';
import type { Row } from './bulk';
import { inOrder } from './in-order';
import { type EverywhereSelection, type Selection, select, selectEverywhere } from './selection';
import { separateClient } from './side-client';
import { inTime, NoAnswer, pause } from './silence';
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

/** What was recorded in this very moment is on its way. */
const NEWS = 200;

/** A slow line needs its time for thousands of records. */
const LONGEST_READ = 45_000;

/**
 * Reads thousands of records for who looks at them again and again, such as the day of the whole company: within a visit
 * each is read once, and again when it has changed. Under a name there is one question at a time; the next one ends it.
 * Whole collections come in the order of their names. Without a network it fails.
 */
export async function readWatched<T>(
  name: string,
  selection: Selection<T> | EverywhereSelection<T>,
  places?: string[],
): Promise<Found<T>[]> {
  if (!navigator.onLine) throw new NoAnswer('nothing changed');
  // What was recorded here a moment ago belongs to it.
  await Promise.race([writesAreSent(), pause(1500)]);
  const { from, where: conditions, orderBy, limit } = selection;
  const place = 'everywhere' in selection ? from.id : from.path;
  const question = JSON.stringify([place, conditions, orderBy, limit, places]);
  let mine = watches.get(name);
  if (mine?.question === question) await pause(NEWS);
  else {
    mine?.end();
    mine = watch(name, question, (database) => asQuery(database, selection, places));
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

function asQuery<T>(
  database: Firestore,
  selection: Selection<T> | EverywhereSelection<T>,
  places?: string[],
): Query<T> {
  const { path, converter } = selection.from;
  const there = collection(database, path);
  const asked = {
    ...selection,
    from: converter ? there.withConverter(converter) : there,
  } as typeof selection;
  const all = 'everywhere' in asked ? selectEverywhere(asked) : select(asked);
  return places ? query(all, where(documentId(), 'in', places)) : all;
}

function watch(name: string, question: string, ask: (database: Firestore) => Query<unknown>): Watch {
  let stop = () => {};
  const fail = (error: Error) => {
    if (isWanted()) watches.delete(name);
    for (const { refused } of mine.waiting.splice(0)) refused(error);
  };
  const mine: Watch = {
    question,
    records: new Map(),
    isCurrent: false,
    waiting: [],
    end() {
      stop();
      fail(new NoAnswer('nothing changed'));
    },
  };
  watches.set(name, mine);
  const isWanted = () => watches.get(name) === mine;

  const take = ({ type, doc }: DocumentChange<unknown>) => {
    const { path } = doc.ref;
    if (type === 'removed') mine.records.delete(path);
    else mine.records.set(path, { id: doc.id, path, data: doc.data() });
  };
  const hear = (found: QuerySnapshot<unknown>) => {
    const changes = found.docChanges();
    changes.forEach(take);
    mine.isCurrent = !found.metadata.fromCache;
    if (mine.isCurrent) for (const { answered } of mine.waiting.splice(0)) answered();
    if (changes.length) for (const tell of readers.get(name) ?? []) tell();
  };
  client ??= separateClient();
  client.then(
    (database) => {
      // Without the metadata, the server's word would go unheard wherever nothing has changed.
      if (isWanted()) stop = onSnapshot(ask(database), { includeMetadataChanges: true }, hear, fail);
    },
    (error) => {
      client = undefined;
      fail(error);
    },
  );
  return mine;
}
