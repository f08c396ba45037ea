import { afterEach, describe, expect, test, vi } from 'vitest';
import { dayAfter } from '../ground/clock';
import { DEFAULT_SCHEDULE } from '../workflow/schedule-record';
import type { Workplace } from '../workflow/working-day';
import type { CleaningRecord } from './cleaning-record';
import type { CleaningTask } from './plan-record';
import { evaluateMcsTasksGlobal, judgeTasks } from './task-status';

// The status of a task on several days, one character per day:
//   ! late   o due today   3 2 1 days until it is due   x done   . nothing
type Signs = string;

const SIGNS = { late: '!', todo: 'o', done: 'x' };

const at = (day: string, time = '12:00') => new Date(`${day}T${time}`);

const task = (frequenza: string, day: string | null = null, created?: string) =>
  ({ id: 'MCS_1', frequenza, dettaglioGiorno: day, creatoIl: created ? +at(created) : 0 }) as CleaningTask;

const asRecord = (moment: Date) => ({ taskId: 'MCS_1', timestamp: +moment }) as CleaningRecord;

function onDays(task: CleaningTask, records: Date[], first: string, days: number, time?: string): Signs {
  return Array.from({ length: days }, (_, passed) => {
    const now = at(dayAfter(first, passed), time);
    // Judge each simulated day by the cleaning records that exist by then.
    const known = records.filter((record) => record <= now).map(asRecord);
    const [judged] = judgeTasks([task], known, now, trattoria);
    if (!judged) return '.';
    return judged.status === 'upcoming' ? String(judged.days) : SIGNS[judged.status];
  }).join('');
}

const trattoria: Workplace = { type: 'fisso', schedule: DEFAULT_SCHEDULE };

// In Rome, summer time begins on 29 March and ends on 25 October 2026. 2 March is a Monday.
vi.stubEnv('TZ', 'Europe/Rome');

describe("the staff's board shows whether a task is due, from its frequency and last record", () => {
  test.each<[string, CleaningTask, records: Date[], first: string, Signs]>([
    [
      'daily: due again each day',
      task('giornaliera'),
      [at('2026-03-01', '23:59'), at('2026-03-03')],
      '2026-03-02',
      'oxo',
    ],
    [
      'every Monday, done on that day',
      task('settimanale', '1'),
      [at('2026-03-02'), at('2026-03-09')],
      '2026-03-02',
      'xxxx321x',
    ],
    ['every Monday, not done', task('settimanale', '1'), [], '2026-03-02', 'o!!!!!!o'],
    ['every Monday, done a day late', task('settimanale', '1'), [at('2026-03-03')], '2026-03-02', 'oxxx321o'],
    [
      'every Monday, done ahead on Saturday',
      task('settimanale', '1'),
      [at('2026-03-02'), at('2026-03-07')],
      '2026-03-05',
      'x321o!',
    ],
    ['every Monday, added on Tuesday', task('settimanale', '1', '2026-03-03'), [], '2026-03-03', '...321o!'],
    ['every Sunday', task('settimanale', '0'), [at('2026-03-01')], '2026-03-01', 'xxxx321o!'],
    ['weekly, without a day: Monday', task('settimanale'), [], '2026-03-08', '!o!'],
    ['fortnightly', task('quindicinale'), [at('2026-03-01', '10:00')], '2026-03-01', 'x...........321o!!'],
    [
      'fortnightly, done ahead',
      task('quindicinale'),
      [at('2026-03-01'), at('2026-03-14')],
      '2026-03-13',
      '3x...........321o',
    ],
    ['fortnightly, never done', task('quindicinale', null, '2026-03-02'), [], '2026-03-02', 'oo!'],
    [
      'monthly on the 15th',
      task('mensile', '15'),
      [at('2026-03-15', '08:00')],
      '2026-03-14',
      `!${'x'.repeat(28)}321o!`,
    ],
    [
      'monthly, added after its day',
      task('mensile', '15', '2026-03-16'),
      [],
      '2026-03-16',
      `${'.'.repeat(27)}321o!`,
    ],
    [
      'monthly on the last day',
      task('mensile', 'L'),
      [at('2026-02-28')],
      '2026-02-28',
      `${'x'.repeat(28)}321o!`,
    ],
    [
      'monthly on the 31st, which April lacks',
      task('mensile', '31'),
      [at('2026-03-31')],
      '2026-04-26',
      'x321o!',
    ],
    ['over the end of summer time', task('mensile', '27'), [at('2026-09-27')], '2026-10-23', 'x321o'],
    ['over the start of summer time', task('mensile', '30'), [at('2026-02-28')], '2026-03-26', 'x321o'],
    ['an unknown frequency', task('annuale'), [], '2026-03-02', '.'],
  ])('status on the board: %s', (_, duty, records, first, signs) => {
    expect(onDays(duty, records, first, signs.length)).toBe(signs);
    // At 00:40, the previous working day is not over yet, so the status is still the same.
    expect(onDays(duty, records, dayAfter(first), signs.length, '00:40')).toBe(signs);
  });
});

describe('the head office sees whether a task is due, from its frequency and last record', () => {
  afterEach(() => void vi.useRealTimers());

  const GROUP_SIGNS = { late: '!', today: 'o', done: 'x' };

  function inGroup(task: CleaningTask, records: Date[], first: string, days: number, time = '12:00'): Signs {
    return Array.from({ length: days }, (_, passed) => {
      const now = at(dayAfter(first, passed), time);
      vi.useFakeTimers({ now });
      const known = records.filter((record) => record <= now).map(asRecord);
      const found = Object.entries(evaluateMcsTasksGlobal([task], known, trattoria));
      const status = found.find(([, tasks]) => tasks.length)?.[0];
      return status ? GROUP_SIGNS[status as keyof typeof GROUP_SIGNS] : '.';
    }).join('');
  }

  test.each<[string, CleaningTask, records: Date[], first: string, Signs]>([
    ['daily', task('giornaliera'), [at('2026-03-03')], '2026-03-02', 'oxo'],
    ['every Wednesday', task('settimanale', '3'), [], '2026-03-02', '..o!!!!..o'],
    ['every Wednesday, done ahead', task('settimanale', '3'), [at('2026-03-02')], '2026-03-02', 'x........o'],
    ['every Sunday', task('settimanale', '0'), [], '2026-03-02', '......o.'],
    ['weekly, without a day', task('settimanale'), [], '2026-03-02', '.......'],
    ['fortnightly, never done', task('quindicinale', null, '2026-01-01'), [], '2026-03-02', 'oo'],
    ['fortnightly', task('quindicinale'), [at('2026-03-01')], '2026-03-01', `x${'.'.repeat(14)}o!!`],
    ['monthly on the 15th', task('mensile', '15'), [], '2026-03-13', '..o!!'],
    [
      'monthly on the 15th, done before that',
      task('mensile', '15'),
      [at('2026-03-13')],
      '2026-03-13',
      'x....',
    ],
    ['monthly on the last day', task('mensile', 'L'), [], '2026-02-27', '.o.'],
    ['monthly on the 31st, which April lacks', task('mensile', '31'), [], '2026-04-28', '....'],
    ['an unknown frequency', task('annuale'), [at('2026-03-02')], '2026-03-02', '.'],
  ])('status for the head office: %s', (_, duty, records, first, signs) => {
    expect(inGroup(duty, records, first, signs.length)).toBe(signs);
    expect(inGroup(duty, records, dayAfter(first), signs.length, '00:40')).toBe(signs);
  });

  test('cleaning done after midnight counts for the previous day, except in a van', () => {
    vi.useFakeTimers({ now: at('2026-03-25', '00:40') });
    const done = (moment: Date, workplace: Workplace) =>
      evaluateMcsTasksGlobal([task('giornaliera')], [asRecord(moment)], workplace).done.length;
    const van: Workplace = { type: 'mobile', schedule: {} };
    const [evening, night] = [at('2026-03-24', '22:00'), at('2026-03-25', '00:20')];
    expect([done(evening, trattoria), done(night, trattoria)]).toEqual([1, 1]);
    expect([done(evening, van), done(night, van)]).toEqual([0, 1]);
  });
});
