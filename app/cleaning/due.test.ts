import { describe, expect, test, vi } from 'vitest';
import { type Duty, standingOf } from './due';
import { statusInGroup } from './group-due';

// How a task stands on each of several days, one sign a day:
//   ! late   o due today   3 2 1 upcoming, in so many days   x done   . nothing
type Signs = string;

const SIGNS = { late: '!', todo: 'o', today: 'o', done: 'x' };

const at = (day: string, time = '12:00') => new Date(`${day}T${time}`);

const task = (frequenza: string, day: string | null = null, created?: string) =>
  ({ frequenza, dettaglioGiorno: day, creatoIl: created ? at(created).getTime() : 0 }) as Duty;

function onDays(first: string, days: number, sign: (now: Date) => string): Signs {
  const start = at(first);
  return Array.from({ length: days }, (_, passed) => {
    const now = new Date(start);
    now.setDate(now.getDate() + passed);
    return sign(now);
  }).join('');
}

/** What has not been recorded yet is not known yet. */
const lastBefore = (records: Date[], now: Date) => records.findLast((record) => record <= now)?.getTime();

const onBoard = (duty: Duty, records: Date[]) => (now: Date) => {
  const standing = standingOf(duty, lastBefore(records, now), now);
  if (!standing) return '.';
  return standing.status === 'upcoming' ? String(standing.days) : SIGNS[standing.status];
};

const inGroup = (duty: Duty, records: Date[]) => (now: Date) => {
  const status = statusInGroup(duty, lastBefore(records, now), now);
  return status ? SIGNS[status] : '.';
};

// Here summer time begins on 29 March and ends on 25 October 2026; 2 March is a Monday.
vi.stubEnv('TZ', 'Europe/Rome');

describe('on the board', () => {
  test.each<[string, Duty, records: Date[], first: string, Signs]>([
    [
      'daily: each day begins anew',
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
    ['every Monday, new on Tuesday', task('settimanale', '1', '2026-03-03'), [], '2026-03-03', '...321o!'],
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
      'monthly, new after its day',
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
    ['over its beginning', task('mensile', '30'), [at('2026-02-28')], '2026-03-26', 'x321o'],
    ['whatever else it says', task('annuale'), [], '2026-03-02', '.'],
  ])('%s', (_, duty, records, first, signs) => {
    expect(onDays(first, signs.length, onBoard(duty, records))).toBe(signs);
  });
});

describe('for the head office', () => {
  test.each<[string, Duty, records: Date[], first: string, Signs]>([
    ['daily', task('giornaliera'), [at('2026-03-03')], '2026-03-02', 'oxo'],
    ['every Wednesday', task('settimanale', '3'), [], '2026-03-02', '..o!!!!..o'],
    ['every Wednesday, done ahead', task('settimanale', '3'), [at('2026-03-02')], '2026-03-02', 'x........o'],
    ['every Sunday', task('settimanale', '0'), [], '2026-03-02', '......o.'],
    ['weekly, without a day', task('settimanale'), [], '2026-03-02', '.......'],
    ['fortnightly, never done', task('quindicinale', null, '2026-01-01'), [], '2026-03-02', 'oo'],
    ['fortnightly', task('quindicinale'), [at('2026-03-01')], '2026-03-01', `x${'.'.repeat(14)}o!!`],
    ['monthly on the 15th', task('mensile', '15'), [], '2026-03-13', '..o!!'],
    [
      'monthly on the 15th, done in this month',
      task('mensile', '15'),
      [at('2026-03-13')],
      '2026-03-13',
      'x....',
    ],
    ['monthly on the last day', task('mensile', 'L'), [], '2026-02-27', '.o.'],
    ['monthly on the 31st, which April lacks', task('mensile', '31'), [], '2026-04-28', '....'],
    ['whatever else it says', task('annuale'), [at('2026-03-02')], '2026-03-02', '.'],
  ])('%s', (_, duty, records, first, signs) => {
    expect(onDays(first, signs.length, inGroup(duty, records))).toBe(signs);
  });
});
