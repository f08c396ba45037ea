import { isTakeaway, type Order, TAKEAWAY, tableKey } from '../../ordering/order';
import { spoken } from '../../shell/dictionary';
import { numbered, type Room } from './rooms-record';

/**
 * The rooms with all tables that are served now, or reserved for today. One that has another name since, or is gone, keeps its
 * old place at the end of its room until then: guests still sit there, and have to pay, or are coming.
 */
export function roomsInUse(rooms: Room[], wanted: Pick<Order, 'sala' | 'tavolo'>[]): Room[] {
  const shown = new Set(rooms.flatMap(({ nome, tavoli }) => tavoli.map((tavolo) => `${nome}|${tavolo}`)));
  const inUse = rooms.map((room) => ({ ...room }));
  for (const table of wanted) {
    const key = tableKey(table);
    if (shown.has(key) || isTakeaway(table)) continue;
    shown.add(key);
    const room = inUse.find(({ nome }) => nome === table.sala);
    if (room) room.tavoli = [...room.tavoli, table.tavolo];
    else inUse.push({ nome: table.sala, tavoli: [table.tavolo] });
  }
  return inUse;
}

/** Which room or table somebody has pressed: others may have moved it since. */
export interface Pressed {
  name: string;
  position: number;
}

/** The place of what was pressed: its own, or where the first of that name stands by now. -1 when it is gone. */
const placeOf = (names: string[], { name, position }: Pressed) =>
  names[position] === name ? position : names.indexOf(name);

export function withRoom(rooms: Room[], nome: string, tables: number): Room[] {
  // Under the name of the takeaway orders, a table has no covers and no seats to pay, and nobody could free it.
  refuseTaken(nome, [TAKEAWAY, ...rooms.map((room) => room.nome)]);
  return [...rooms, { nome, tavoli: numbered(tables) }];
}

export const withoutRoom = (rooms: Room[], room: Pressed) => rooms.toSpliced(roomAt(rooms, room), 1);

export const withRoomMoved = (rooms: Room[], room: Pressed, by: number) =>
  moved(rooms, roomAt(rooms, room), by);

/** Changes the tables of one room. */
export function withTables(rooms: Room[], room: Pressed, change: (tables: string[]) => string[]): Room[] {
  const place = roomAt(rooms, room);
  return rooms.with(place, { ...rooms[place]!, tavoli: change(rooms[place]!.tavoli) });
}

/** The next number that no table has. */
export function withTable(tables: string[]) {
  let next = tables.length + 1;
  while (tables.includes(String(next))) next++;
  return [...tables, String(next)];
}

/** A table without a name is gone. */
export function withTableNamed(tables: string[], table: Pressed, name: string) {
  const place = placeOf(tables, table);
  if (place < 0) throw new GoneMeanwhile(table.name);
  const others = tables.toSpliced(place, 1);
  if (!name) return others;
  refuseTaken(name.toUpperCase(), others);
  return tables.with(place, name.toUpperCase());
}

export const withTableMoved = (tables: string[], table: Pressed, by: number) =>
  moved(tables, placeOf(tables, table), by);

/** Two tables of one name would share their orders, and their bill; so would those of two rooms. */
function refuseTaken(name: string, names: string[]) {
  if (!names.includes(name)) return;
  throw new Error(
    spoken(`"${name}" c'è già: scegli un altro nome.`, `"${name}" is already there: choose another name.`),
  );
}

/** A colleague has removed it. */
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

/** Changes places with a neighbour, where there is one. */
function moved<T>(things: T[], place: number, by: number): T[] {
  const [thing, neighbour] = [things[place], things[place + by]];
  if (thing === undefined || neighbour === undefined) return things;
  return things.with(place, neighbour).with(place + by, thing);
}
