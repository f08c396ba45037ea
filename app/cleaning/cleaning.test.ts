import { expect, test, vi } from 'vitest';
import { detectClockOffset } from '../ground/clock';
import { within } from '../shell/pictures';
import { type CleaningRecord, lastOfEach } from './cleaning-record';
import { missedOn } from './missed';
import { daysOnSheet } from './monthly-sheet';
import { type CleaningTask, creationFrom, withoutTask, withTask } from './plan-record';
import { takenDuring } from './swab-record';

const task = (fields: Partial<CleaningTask>) =>
  ({ id: 'MCS_1', nome: 'Piani', frequenza: 'giornaliera', creatoIl: 0, ...fields }) as CleaningTask;

test("a daily task of yesterday's plan counts as missed if it has no record", () => {
  const hours: [Date, Date] = [new Date(2026, 2, 23, 4), new Date(2026, 2, 24, 3, 59, 59, 999)];
  const end = hours[1].getTime();
  const tasks = [
    task({ id: 'by identifier' }),
    task({ id: 'by name', nome: ' Forno ' }),
    task({ id: 'weekly', frequenza: 'settimanale' }),
    task({ id: 'of yesterday evening', nome: 'Cappa', creatoIl: end }),
    task({ id: 'of today', nome: 'Cella', creatoIl: end + 1 }),
    task({ id: 'forgotten', nome: 'Bagni' }),
    task({ id: 'floor of the kitchen', nome: 'Pavimento' }),
    task({ id: 'floor of the bar', nome: 'Pavimento' }),
  ];
  const records = [
    { taskId: 'by identifier', taskNome: 'An old name' },
    { taskId: 'deleted', taskNome: 'FORNO' },
    { taskId: 'floor of the bar', taskNome: 'Pavimento' },
  ];
  const missed = (opened: number, reset = 0) =>
    missedOn({ hours, opened, reset, tasks, records }).map(({ id }) => id);
  expect(missed(0)).toEqual(['of yesterday evening', 'forgotten', 'floor of the kitchen']);
  // A store that was created today has missed nothing yesterday.
  expect(missed(end + 1)).toEqual([]);
  // If a store's records of a day were deleted by a reset, none of that day's tasks counts as missed.
  const [afternoon, dayBefore] = [end - 8 * 3_600_000, end - 24 * 3_600_000];
  expect(missed(0, afternoon)).toEqual([]);
  expect(missed(0, dayBefore)).toEqual(missed(0));
});

test('a cleaning record that a wrong clock has dated in the future is ignored', () => {
  const at = (day: number, hour: number) => new Date(2026, 2, day, hour);
  const records = [at(24, 23), at(23, 9), at(31, 9)].map(
    (moment) => ({ taskId: 'MCS_1', timestamp: moment.getTime() }) as CleaningRecord,
  );
  expect(lastOfEach(records, at(25, 4)).get('MCS_1')).toBe(records[0]);
  expect(lastOfEach(records, at(23, 4)).size).toBe(0);

  vi.setSystemTime(at(24, 20));
  detectClockOffset(new Headers({ date: at(24, 20).toUTCString() }), +at(24, 20));
  expect(lastOfEach(records, at(25, 4)).get('MCS_1')).toBe(records[1]);
  vi.useRealTimers();
});

test('adding or removing a cleaning task keeps all others, even unreadable ones', () => {
  const odd = [null, { nome: 5, creatoIl: '2025-02-01' }, { id: 7, nome: 'x'.repeat(300) }];
  const { id: _, ...added } = task({ nome: 'Cappa', creatoIl: 1_700_000_000_000 });
  const plan = withTask(odd, added);
  expect(plan).toEqual([...odd, { ...added, id: 'MCS_LOYW3V28' }]);
  expect(withTask(plan, added)).toBe(plan);
  // A colleague has added another task at the same moment.
  expect(withTask(plan, { ...added, nome: 'Forno' }).at(-1)).toMatchObject({ id: 'MCS_LOYW3V29' });

  expect(withoutTask(plan, task({ id: 'MCS_LOYW3V28', nome: 'Cappa' }))).toEqual(odd);
  expect(withoutTask(odd, task({ id: '5', nome: '5' }))).toEqual([odd[0], odd[2]]);
  expect(withoutTask(odd, task({ id: '7', nome: 'x'.repeat(200) }))).toEqual(odd.slice(0, 2));
  expect(withoutTask(odd, task({ id: 'MCS_LOYW3V28', nome: 'Cappa' }))).toBeNull();
});

test.each([
  ['a number', 1_772_000_000_000],
  ['the seconds of a time', { seconds: 1_772_000_000, nanoseconds: 0 }],
  ['a text', '2026-02-25T06:13:20.000Z'],
])('the creation time of a cleaning task is read from %s', (_, stored) => {
  expect(creationFrom(stored)).toBe(1_772_000_000_000);
});

test.each([undefined, null, 'ieri', {}, 0, Date.now() + 2 * 86_400_000])(
  'the invalid creation time %s is ignored',
  (stored) => {
    expect(creationFrom(stored)).toBe(0);
  },
);

test.each<[string, string | null, number[]]>([
  ['settimanale', '3', [1, 8, 15, 22, 29]],
  ['quindicinale', null, [1, 15]],
  ['mensile', '7', [7]],
  ['mensile', 'L', [31]],
  ['mensile', null, [1]],
  ['annuale', null, []],
])('a task (%s, day %s) is printed on the days %j', (frequenza, dettaglioGiorno, days) => {
  expect(daysOnSheet(task({ frequenza, dettaglioGiorno } as Partial<CleaningTask>))).toEqual(days);
});

test.each([
  [4000, 3000, 800, 600],
  [3024, 4032, 600, 800],
  [1000, 1000, 800, 800],
  [1601, 1000, 800, 499],
  [640, 480, 640, 480],
])('a photo of %i x %i is stored as %i x %i', (width, height, ...stored) => {
  expect(Object.values(within(800)({ width, height }))).toEqual(stored);
});

test('swab results are filtered by sampling day, latest first', () => {
  const results = ['2026-03-01', '2026-03-24', '2026-03-10', 'ieri', ''].map((data_prelievo) => ({
    data_prelievo,
  }));
  const days = (first: string, last: string) =>
    takenDuring(results, first, last).map(({ data_prelievo }) => data_prelievo);
  expect(days('2026-03-01', '2026-03-10')).toEqual(['2026-03-10', '2026-03-01']);
  expect(days('', '')).toEqual(['2026-03-24', '2026-03-10', '2026-03-01']);
});
