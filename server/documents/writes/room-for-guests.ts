import type { Database } from '../../database';
import { Refusal } from '../../refusal';
import type { Change, Micros, StoredDocument } from '../model';
import { LARGEST_OF_STRANGERS, LARGEST_RESULT } from '../storage/gathering';
import { type DocumentRow, toDocument } from '../storage/rows';
import { splitPath } from '../values/names';

// Anybody can order without an account. The staff follow all orders of their store, and guests those of their table: so
// what is there at one time has to fit into these answers, however fast it came. Half of each is left to the staff.

const MOST_IN_STORE = LARGEST_RESULT / 2;
const MOST_AT_TABLE = LARGEST_OF_STRANGERS / 2;
/** No floor is so large, and a tablet takes seconds to read more. */
const MOST_ORDERS = 1_000;

const HOUR = 60 * 60 * 1_000_000;
/** What no printer has fetched for so long, nobody waits for: a store that prints otherwise must not fill up. */
const TICKETS_COUNT = 24 * HOUR;

const BOUNDED = /^anagrafica_locali\/[^/]+\/(comande_attive|spooler_stampe)$/;
/** What a guest writes to call the waiter. It takes no room, so that it is always possible. */
const CALL = ['richiesta_cliente', 'timestamp_modifica'];

/** What lies in one collection. */
interface Tally {
  counted: Micros;
  /** Older documents are not among it. */
  from: Micros;
  size: number;
  documents: number;
  tables: Map<string, number>;
}

export function openRoomForGuests(database: Database) {
  const documentsSince = database.prepare<[string, Micros], DocumentRow>(
    'SELECT * FROM documents WHERE collection = (SELECT id FROM collections WHERE path = ?) AND updated >= ?',
  );
  /** Of the stores where guests have ordered since the start. */
  const tallies = new Map<string, Tally>();

  function count(collection: string, now: Micros): void {
    const known = tallies.get(collection);
    if (known && !(isOfTickets(collection) && known.counted < now - HOUR)) return;
    const from = isOfTickets(collection) ? now - TICKETS_COUNT : 0;
    const tally: Tally = { counted: now, from, size: 0, documents: 0, tables: new Map() };
    for (const row of documentsSince.iterate(collection, from)) add(tally, toDocument(row), 1);
    tallies.set(collection, tally);
  }

  function note({ path, before, after }: Change): void {
    const tally = tallies.get(splitPath(path)[0]);
    if (tally && before) add(tally, before, -1);
    if (tally && after) add(tally, after, 1);
  }

  function hasRoom({ path, before, after }: Change): boolean {
    if (!after || sizeOf(after) <= (before ? sizeOf(before) : 0)) return true;
    const collection = splitPath(path)[0];
    const { size, documents, tables } = tallies.get(collection)!;
    if (size > MOST_IN_STORE) return false;
    if (isOfTickets(collection)) return true;
    return tables.get(tableOf(after))! <= MOST_AT_TABLE && (before !== undefined || documents <= MOST_ORDERS);
  }

  return {
    /** Counts what is about to be saved, and refuses what guests have no room for. */
    take(changes: Change[], isOfGuest: boolean, now: Micros): void {
      const bounded = changes.filter(({ path }) => BOUNDED.test(splitPath(path)[0]));
      if (isOfGuest) for (const { path } of bounded) count(splitPath(path)[0], now);
      bounded.forEach(note);
      if (!isOfGuest || bounded.every(hasRoom)) return;
      for (const { path, before, after } of bounded) note({ path, before: after, after: before });
      throw new Refusal('PERMISSION_DENIED', 'There are too many orders of guests here already.');
    },

    /** After a failure nobody knows what has been saved. */
    forget: () => tallies.clear(),
  };
}

function add(tally: Tally, document: StoredDocument, sign: 1 | -1): void {
  if (document.updateTime < tally.from) return;
  const size = sign * sizeOf(document);
  tally.size += size;
  tally.documents += sign;
  const table = tableOf(document);
  tally.tables.set(table, (tally.tables.get(table) ?? 0) + size);
  if (!tally.tables.get(table)) tally.tables.delete(table);
}

/** As answers are measured: by its stored text. */
function sizeOf(document: StoredDocument): number {
  const { fields } = document;
  document.text ??= JSON.stringify(fields);
  const ofCall = CALL.filter((name) => fields[name]).map((name) => JSON.stringify({ [name]: fields[name] }));
  return ofCall.reduce((size, text) => size - text.length + 1, document.text.length);
}

const isOfTickets = (collection: string) => collection.endsWith('spooler_stampe');

/** An order may name no room, or no table: then it is one of those. */
const tableOf = ({ fields: { sala, tavolo } }: StoredDocument) => JSON.stringify([sala, tavolo]);
