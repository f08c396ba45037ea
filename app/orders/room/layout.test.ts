import { expect, test } from 'vitest';
import { orderFrom } from '../../ordering/order';
import {
  roomsInUse,
  withoutRoom,
  withRoom,
  withRoomMoved,
  withTable,
  withTableMoved,
  withTableNamed,
} from './layout';
import { roomsFrom } from './rooms-record';

const at = (position: number, name: string) => ({ position, name });

test.each([
  ['a new table', withTable(['1', '2', '3']), '1 2 3 4'],
  ['a new table after another was removed', withTable(['1', '3']), '1 3 4'],
  ['a new name, stored in capitals', withTableNamed(['1', '2'], at(1, '2'), 'banco'), '1 BANCO'],
  ['an empty name, which deletes the table', withTableNamed(['1', '2'], at(0, '1'), ''), '2'],
  ['deleting a table that a colleague has moved', withTableNamed(['2', '1'], at(0, '1'), ''), '2'],
  ['a table moved to the right', withTableMoved(['1', '2', '3'], at(0, '1'), 1), '2 1 3'],
  ['the last table moved to the right', withTableMoved(['1', '2'], at(1, '2'), 1), '1 2'],
])('after %s, the room has the tables $2', (_, tables, expected) => {
  expect(tables.join(' ')).toBe(expected);
});

test('duplicate names of tables or rooms are rejected', () => {
  expect(() => withTableNamed(['1', 'BANCO'], at(0, '1'), 'banco')).toThrow('BANCO');
  expect(withTableNamed(['1', 'BANCO'], at(1, 'BANCO'), 'banco')).toEqual(['1', 'BANCO']);
  expect(() => withRoom([{ nome: 'Sala', tavoli: ['1'] }], 'Sala', 3)).toThrow('Sala');
  expect(() => withRoom([], 'ASPORTO', 3)).toThrow('ASPORTO');
});

test('2 unnamed tables are named 1 and 2, and a room is found by its name even if it was moved', () => {
  const rooms = withRoom(
    roomsFrom([{ nome: 'Sala', tavoli: 2 }, null, { nome: 'Bar', tavoli: ['A', 7] }]),
    'Veranda',
    1,
  );
  expect(rooms).toEqual([
    { nome: 'Sala', tavoli: ['1', '2'] },
    { nome: 'Bar', tavoli: ['A', '7'] },
    { nome: 'Veranda', tavoli: ['1'] },
  ]);
  const names = (changed: typeof rooms) => changed.map(({ nome }) => nome);
  expect(names(withRoomMoved(rooms, at(0, 'Bar'), -1))).toEqual(['Bar', 'Sala', 'Veranda']);
  expect(names(withoutRoom(rooms, at(0, 'Veranda')))).toEqual(['Sala', 'Bar']);
  expect(() => withoutRoom(rooms, at(0, 'Terrazza'))).toThrow('Terrazza');
});

test('a renamed or deleted table stays on the map until its order is closed', () => {
  const rooms = [{ nome: 'Sala', tavoli: ['1', '2B'] }];
  const orders = [
    ['Sala', '1'],
    ['Sala', '2'],
    ['Terrazza', '9'],
    ['ASPORTO', 'Anna'],
  ].map(([sala, tavolo]) => orderFrom({ sala, tavolo }));
  expect(roomsInUse(rooms, orders)).toEqual([
    { nome: 'Sala', tavoli: ['1', '2B', '2'] },
    { nome: 'Terrazza', tavoli: ['9'] },
  ]);
  expect(roomsInUse(rooms, [])).toEqual(rooms);
});
