import { Timestamp } from 'firebase/firestore';
import { expect, it, test } from 'vitest';
import type { StoredChecklist } from '../checklist-record';
import {
  type Bill,
  chargedBills,
  correctStaleEntries,
  type Fridge,
  type Inventory,
  inventoryOf,
  isFull,
  markIncomplete,
  minibarLines,
  minibarOf,
  minibarRows,
  settle,
  withCurrentNames,
} from './minibar';
import { billOf, billsAfter, fridgeOf, quantityOf, type RoomRecord } from './minibar-record';

const lot = (lotto: string, scadenza = '2027-01-31') => ({ lotto, scadenza });
const water = { code: 'H2O', name: 'Acqua', loc: '', qty: 3 };

const fridge = (inventory: Inventory, bill: Bill = {}) => ({ inventory, bill });

/** Signs a minibar check. `known` are the pieces that the user saw, `stored` those that the record holds now. */
function signMinibar(known: Inventory, taken: string[], added: string[], stored = known, bill: Bill = {}) {
  // If `stored` is left out, the minibar has not changed since the user opened it: the user has also seen `bill`.
  const before = fridge(known, stored === known ? bill : {});
  const now = fridge(stored, bill);
  const minibar = minibarOf([water], known);
  const { lots } = minibar.Acqua!;
  for (const one of lots) one.consumed = taken.includes(one.lotto);
  lots.push(...added.map((lotto) => ({ ...lot(lotto), consumed: false, isNew: true })));
  const settled = settle(minibar, before, now);
  return { settled, inventory: inventoryOf(settled), bill: chargedBills(settled, now).bill };
}

const opened = { Acqua: [lot('A'), lot('B')] };

it('pieces taken from the minibar are charged, and the record lists the pieces left', () => {
  const { settled, inventory, bill } = signMinibar(opened, ['A'], ['C'], opened, {
    Acqua: { code: 'OLD', qty: 2 },
  });
  expect(inventory).toEqual({ Acqua: [lot('B'), lot('C')] });
  expect(bill).toEqual({ Acqua: { code: 'OLD', qty: 3 } });
  expect(minibarRows(settled)).toEqual([
    {
      task: 'Acqua',
      esito: 1,
      valore: 'Rimanenti: 2/3 | Consumati: 1 | Ricaricati: 1',
      tipo: 'prodotto',
      lotti: [lot('B'), lot('C')],
    },
  ]);
  expect(minibarLines(settled)).toEqual([
    '📦 Acqua (Rimasti: 2pz) [Scarico: 1pz] [Carico: 1pz] [L: B S: 2027-01-31] [L: C S: 2027-01-31]',
  ]);
});

test.each<[string, string[], string[], number, string]>([
  ['another piece taken and one refilled', ['B'], ['D'], 2, 'C D'],
  ['the same piece taken', ['A'], [], 1, 'B C'],
  ['nothing taken', [], [], 1, 'B C'],
])('two phones check one minibar at once, the second finds %s', (_, taken, added, charged, left) => {
  const first = signMinibar(opened, ['A'], ['C']);
  const second = signMinibar(opened, taken, added, first.inventory, first.bill);
  expect(second.bill.Acqua?.qty).toBe(charged);
  expect(second.inventory.Acqua!.map(({ lotto }) => lotto).join(' ')).toBe(left);
});

/** The columns: pieces [missing, added] on the first phone, the same on the second, pieces charged, pieces left. */
test.each([
  ['both have found the same one missing', [1, 0], [1, 0], 1, 2],
  ['the first has also added one', [1, 1], [1, 0], 1, 3],
  ['another one was taken meanwhile', [1, 0], [2, 0], 2, 1],
  ['one more was taken, and both have refilled', [1, 1], [2, 1], 2, 3],
  ['the second has found none missing', [1, 0], [0, 0], 1, 2],
])('two phones check three pieces of one lot at once: %s', (_, first, second, charged, left) => {
  const known = fridge({ Acqua: [lot('A'), lot('A'), lot('A')] });
  const sign = ([missing = 0, added = 0]: number[], now: Fridge) => {
    const minibar = minibarOf([water], known.inventory);
    for (const one of minibar.Acqua!.lots.slice(0, missing)) one.consumed = true;
    for (let put = 0; put < added; put++)
      minibar.Acqua!.lots.push({ ...lot('A'), consumed: false, isNew: true });
    const settled = settle(minibar, known, now);
    return fridge(inventoryOf(settled), chargedBills(settled, now).bill);
  };
  const { bill, inventory } = sign(second, sign(first, known));
  expect([bill.Acqua?.qty, inventory.Acqua?.length]).toEqual([charged, left]);
});

test.each([
  ['refilled', 'B C', 1, 'C'],
  ['refilled with other lots', 'C D', 1, 'D'],
  ['found one missing and not refilled it', 'B', 0, 'B'],
])('a phone that shows an outdated minibar signs after a colleague has %s', (_, since, taken, left) => {
  const now = fridge({ Acqua: since.split(' ').map((lotto) => lot(lotto)) });
  const minibar = minibarOf([water], opened);
  minibar.Acqua!.lots[0]!.consumed = true;
  const [settled] = settle(correctStaleEntries(minibar, fridge(opened), now), now, now);
  expect([settled!.taken, settled!.left.map(({ lotto }) => lotto).join(' ')]).toEqual([taken, left]);
});

const SEEN = +new Date(2026, 2, 24, 10);

/**
 * The minibar of a room that the user checked at 10:00, as stored when the user signs. Rossi was the last guest to
 * leave.
 */
const roomOfNow = (room: Partial<RoomRecord>) =>
  fridgeOf({ minibar_inventory: opened, ultimo_ospite: 'Rossi', ...room } as RoomRecord, SEEN);

const arrived = (guest: string, checkIn: string, arrivato_il: number) => ({
  ...{ guest, checkIn, checkOut: '2026-03-28', isCheckedIn: true },
  arrivato_il,
});

test.each([
  ['who arrived later', arrived('Bianchi', '2026-03-24', SEEN + 2), 2],
  ['whose bill is new', arrived('Rossi', '2026-03-23', SEEN + 2), 0],
  ['whose booking began the day before', arrived('Bianchi', '2026-03-23', SEEN + 2), 2],
])('the departed guest pays for a missing piece, not a guest %s', (_, next, qty) => {
  const before = fridge(opened, { Acqua: { code: 'H2O', qty: 2 } });
  const bill = { Acqua: { code: 'H2O', qty } };
  const now = roomOfNow({ ...next, partito_il: SEEN + 1, minibar_consumo_attuale: bill });
  const minibar = minibarOf([water], opened);
  minibar.Acqua!.lots[0]!.consumed = true;
  const settled = settle(minibar, before, now);
  const rossi = { ospite: 'Rossi', consumo: { Acqua: { code: 'H2O', qty: 1 } } };
  expect(chargedBills(settled, now)).toEqual({ bill, departed: [rossi] });
  expect(inventoryOf(settled)).toEqual({ Acqua: [lot('B')] });
});

test.each<[string, Partial<RoomRecord>]>([
  ['free', {}],
  ['booked', { guest: 'Bianchi', checkIn: '2026-03-24', checkOut: '2026-03-28' }],
  ['occupied since', arrived('Bianchi', '2026-03-24', SEEN + 1)],
  ['occupied since by a guest from another room', arrived('Bianchi', '2026-03-22', SEEN + 1)],
  ['occupied before it was cleaned', arrived('Bianchi', '2026-03-22', SEEN - 1)],
])('the departed guest pays for a missing piece once: room %s', (_, next) => {
  const before = fridge(opened);
  const sign = (now: Fridge) => {
    const minibar = minibarOf([water], opened);
    minibar.Acqua!.lots[0]!.consumed = true;
    const settled = settle(minibar, before, now);
    return { ...now, inventory: inventoryOf(settled), ...chargedBills(settled, now) };
  };
  const once = sign(roomOfNow({ ...next, partito_il: SEEN - 2 }));
  expect(once).toMatchObject({ bill: {}, departed: [{ ospite: 'Rossi', consumo: { Acqua: { qty: 1 } } }] });
  expect(sign(once).departed).toEqual(once.departed);
});

test('a guest not yet checked in pays for the minibar from day two, if the room was cleaned', () => {
  const at = (day: number, hour: number) => +new Date(2026, 2, day, hour);
  const booked = { guest: 'Bianchi', checkIn: '2026-03-24', checkOut: '2026-03-28' };
  const room = { ...booked, ultimo_ospite: 'Rossi', partito_il: at(24, 10) } as RoomRecord;
  const cleaned = { fase: 'APERTURA', timestamp: Timestamp.fromMillis(at(24, 11)) } as StoredChecklist;
  const payer = (moment: number, ...records: StoredChecklist[]) =>
    fridgeOf(room, moment, new Map(records.map((one, place) => [String(place), one]))).departedPayer;
  expect(payer(at(25, 9), cleaned)).toBeUndefined();
  const late = { ...room, isCheckedIn: true, arrivato_il: at(25, 10) };
  expect(fridgeOf(late, at(25, 9), new Map([['1', cleaned]])).departedPayer).toBeUndefined();
  expect(payer(at(24, 20), cleaned)).toBe('Rossi');
  expect(payer(at(25, 9))).toBe('Rossi');
});

test('consumption found after a check-out does not replace earlier bills of that guest', () => {
  const rossi = (qty: number) => ({ ospite: 'Rossi', consumo: { Acqua: { code: 'H2O', qty } } });
  // The guest's booking was cancelled, which moved the bill to `departed`.
  const before = { ...fridge(opened, rossi(2).consumo), departed: [rossi(1)] };
  const now = { ...before, bill: {}, departed: [rossi(1), rossi(2)], departedPayer: 'Rossi' };
  const minibar = minibarOf([water], opened);
  minibar.Acqua!.lots[0]!.consumed = true;
  const { departed } = chargedBills(settle(minibar, before, now), now);
  expect(departed.map(({ consumo }) => consumo.Acqua!.qty).sort()).toEqual([2, 2]);
});

test('an unreadable quantity stays on the minibar bill, and new pieces are added to it', () => {
  const stored = { Acqua: { qty: 'due', nota: 'ghiaccio' }, Cola: 3, Vino: { qty: 'una' } };
  const room = { isCheckedIn: true, minibar_inventory: opened, minibar_consumo_attuale: stored };
  const sign = (record: object) => {
    const now = fridgeOf(record as RoomRecord);
    const minibar = minibarOf([water], opened);
    minibar.Acqua!.lots[0]!.consumed = true;
    return billsAfter(record as RoomRecord, now, chargedBills(settle(minibar, now, now), now));
  };
  const once = sign(room);
  expect(once).toEqual({
    minibar_consumo_attuale: { ...stored, Acqua: { code: 'H2O', qty: 'due + 1', nota: 'ghiaccio' } },
  });
  expect(sign({ ...room, ...once }).minibar_consumo_attuale.Acqua!.qty).toBe('due + 2');
  expect(Object.values(billOf(room as never)).map(quantityOf)).toEqual(['due', 3, 'una']);
  // An empty bill may also be stored as `null`.
  expect(sign({ ...room, minibar_consumo_attuale: null }).minibar_consumo_attuale.Acqua!.qty).toBe(1);
});

it('a corrected lot number replaces the old one of the same minibar piece', () => {
  const minibar = minibarOf([water], opened);
  minibar.Acqua!.lots[0]!.lotto = 'A1';
  expect(inventoryOf(settle(minibar, fridge(opened), fridge(opened)))).toEqual({
    Acqua: [lot('A1'), lot('B')],
  });
});

it('a piece that the guest took from the minibar needs no lot number, and can be replaced', () => {
  const minibar = minibarOf([{ ...water, qty: 2 }], { Acqua: [lot(''), lot('B')], Vino: [lot('V')] });
  expect(Object.keys(minibar)).toEqual(['Acqua']);
  expect([isFull(minibar.Acqua!), markIncomplete(minibar)]).toEqual([true, true]);
  minibar.Acqua!.lots[0]!.consumed = true;
  expect([isFull(minibar.Acqua!), markIncomplete(minibar)]).toEqual([false, false]);
  // The user has typed only a part of the year.
  minibar.Acqua!.lots[1]!.scadenza = '0202-11-11';
  expect(markIncomplete(minibar)).toBe(true);
});

test.each([
  ['keeps its lots', [], { 'Acqua naturale': [lot('B')] }],
  [
    'leaves them to the product that now has its old name',
    [water],
    { Acqua: [lot('A'), lot('B')], 'Acqua naturale': [] },
  ],
])('a product renamed since the last refill %s', (_, others, left) => {
  const renamed = { ...water, name: 'Acqua naturale', nomi_precedenti: ['Acqua'] };
  const minibar = minibarOf([renamed, ...others], opened);
  const known = fridge(withCurrentNames(opened, [renamed, ...others]));
  for (const one of minibar['Acqua naturale']!.lots) one.consumed = one.lotto === 'A';
  const settled = settle(minibar, known, known);
  expect(inventoryOf(settled)).toEqual(left);
  expect(chargedBills(settled, known).bill).toEqual(
    others.length ? {} : { 'Acqua naturale': { code: 'H2O', qty: 1 } },
  );
});
