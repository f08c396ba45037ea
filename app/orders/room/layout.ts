import { isTakeaway, type Order, TAKEAWAY, tableKey } from '../../ordering/order';
import { spoken } from '../../shell/dictionary';
import { numbered, type Room } from './rooms-record';

/** Adds to the dining rooms the tables that were renamed or deleted, but still have an order or a reservation. */
export function roomsInUse(rooms: Room[], usedTables: Pick<Order, 'sala' | 'tavolo'>[]): Room[] {
  const shown = new Set(rooms.flatMap(({ nome, tavoli }) => tavoli.map((tavolo) => `${nome}|${tavolo}`)));
  const inUse = rooms.map((room) => ({ ...room }));
  for (const table of usedTables) {
    const key = tableKey(table);
    if (shown.has(key) || isTakeaway(table)) continue;
    shown.add(key);
    const room = inUse.find(({ nome }) => nome === table.sala);
    if (room) room.tavoli = [...room.tavoli, table.tavolo];
    else inUse.push({ nome: table.sala, tavoli: [table.tavolo] });
  }
  return inUse;
}

/** The dining room or table that the user has pressed. Another device may have moved it since. */
export interface Pressed {
  name: string;
  position: number;
}

/** Finds a dining room or table that may have moved: at its old index or by its name. Returns -1 if it is gone. */
const placeOf = (names: string[], { name, position }: Pressed) =>
  names[position] === name ? position : names.indexOf(name);

export function withRoom(rooms: Room[], nome: string, tables: number): Room[] {
  // No dining room may be named like `TAKEAWAY`: its orders would have no cover charge, and its tables could not be
  // freed.
  rejectDuplicate(nome, [TAKEAWAY, ...rooms.map((room) => room.nome)]);
  return [...rooms, { nome, tavoli: numbered(tables) }];
}

export const withoutRoom = (rooms: Room[], room: Pressed) => rooms.toSpliced(roomAt(rooms, room), 1);

export const withRoomMoved = (rooms: Room[], room: Pressed, by: number) =>
  swapped(rooms, roomAt(rooms, room), by);

export function withTables(rooms: Room[], room: Pressed, change: (tables: string[]) => string[]): Room[] {
  const place = roomAt(rooms, room);
  return rooms.with(place, { ...rooms[place]!, tavoli: change(rooms[place]!.tavoli) });
}

/** Adds a table. Its name is a number that no other table in the dining room has. */
export function withTable(tables: string[]) {
  let next = tables.length + 1;
  while (tables.includes(String(next))) next++;
  return [...tables, String(next)];
}

/** Renames a table. An empty name deletes it. */
export function withTableNamed(tables: string[], table: Pressed, name: string) {
  const place = placeOf(tables, table);
  if (place < 0) throw new GoneMeanwhile(table.name);
  const others = tables.toSpliced(place, 1);
  if (!name) return others;
  rejectDuplicate(name.toUpperCase(), others);
  return tables.with(place, name.toUpperCase());
}

export const withTableMoved = (tables: string[], table: Pressed, by: number) =>
  swapped(tables, placeOf(tables, table), by);

/** Throws if a name is taken: two tables with the same name and dining room would share orders and bill. */
function rejectDuplicate(name: string, names: string[]) {
  if (!names.includes(name)) return;
  throw new Error(
    spoken(`"${name}" c'è già: scegli un altro nome.`, `"${name}" is already there: choose another name.`),
  );
}

/** Thrown if the dining room or table is gone. */
class GoneMeanwhile extends Error {
  constructor(name: string) {
    super(spoken(`"${name}" non c'è più.`, `"${name}" is no longer there.`));
  }
}

function roomAt(rooms: Room[], room: Pressed): number {
  const place = placeOf(
    rooms.map(({ nome }) => nome),
    room,
  );
  if (place < 0) throw new GoneMeanwhile(room.name);
  return place;
}

/** Swaps a dining room or a table with its neighbour in the list, if there is one. */
function swapped<T>(things: T[], place: number, by: number): T[] {
  const [thing, neighbour] = [things[place], things[place + by]];
  if (thing === undefined || neighbour === undefined) return things;
  return things.with(place, neighbour).with(place + by, thing);
}
