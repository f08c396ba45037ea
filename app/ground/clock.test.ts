import { afterEach, expect, test, vi } from 'vitest';
import {
  clockState,
  companyDay,
  companyHour,
  companyPeriod,
  dayAfter,
  hearTheHour,
  serverNow,
  setCompanyZone,
  storeNow,
  whenClockIsKnown,
} from './clock';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
  setCompanyZone();
});

/** The device shows an hour while the server tells another one. */
function hear(device: string, server: string, age = '', took = 0) {
  vi.useFakeTimers({ now: new Date(device) });
  hearTheHour(new Headers({ date: new Date(server).toUTCString(), age }), Date.now() - took);
}

test('a clock is right within five minutes of the server, in the zone of the company', () => {
  vi.stubEnv('TZ', 'Europe/Rome');
  expect(clockState()).toBe('unknown');
  const turned = vi.fn();
  whenClockIsKnown(turned);
  const states = [
    ['2026-03-24T08:00Z', '2026-03-24T08:00Z', 'Europe/Rome', 'right'],
    ['2026-03-24T08:04Z', '2026-03-24T08:00Z', 'Europe/Rome', 'right'],
    ['2026-03-24T08:05Z', '2026-03-24T08:00Z', 'Europe/Rome', 'wrong'],
    ['2025-03-24T08:00Z', '2026-03-24T08:00Z', 'Europe/Rome', 'wrong'],
    ['2026-03-24T08:00Z', '2026-03-24T08:00Z', 'Europe/Paris', 'right'],
    ['2026-03-24T08:00Z', '2026-03-24T08:00Z', 'Asia/Bangkok', 'wrong'],
    ['2026-03-24T08:00Z', '2026-03-24T08:00Z', 'Europe/London', 'wrong'],
  ] as const;
  for (const [device, server, zone, state] of states) {
    vi.stubEnv('TZ', zone);
    hear(device, server);
    expect([device, zone, clockState()]).toEqual([device, zone, state]);
    expect(serverNow()).toEqual(new Date(server));
  }
  expect(turned).toHaveBeenCalled();
});

test('a store goes by its device, and by the server where the device is wrong', () => {
  hear('2026-03-24T08:02Z', '2026-03-24T08:00Z');
  expect(storeNow()).toEqual(new Date('2026-03-24T08:02Z'));
  hear('2026-03-25T08:00Z', '2026-03-24T08:00Z');
  expect(storeNow()).toEqual(new Date('2026-03-24T08:00Z'));
  // A cache tells how old its answer is, and one that came after a sleep tells nothing.
  hear('2026-03-24T08:00Z', '2026-03-24T07:00Z', '3600');
  expect(serverNow()).toEqual(new Date());
  hear('2026-03-24T09:00Z', '2026-03-24T08:00Z', '', HOUR);
  expect(serverNow()).toEqual(new Date());
});

test.each(['UTC', 'Europe/Rome', 'Asia/Bangkok', 'Pacific/Honolulu'])(
  'the days of the company are the same for a device in %s',
  (zone) => {
    vi.stubEnv('TZ', zone);
    const days = ['2026-03-24T22:59Z', '2026-03-24T23:00Z', '2026-06-30T21:59Z', '2026-06-30T22:00Z'];
    expect(days.map((moment) => companyDay(new Date(moment)))).toEqual([
      ...['2026-03-24', '2026-03-25', '2026-06-30', '2026-07-01'],
    ]);
    const hours: [string, number, string][] = [
      ['2026-03-24', 0, '2026-03-23T23:00Z'],
      ['2026-03-24', 26, '2026-03-25T01:00Z'],
      // The nights of the clock change: an hour that is left out, and one that comes twice.
      ['2026-03-29', 2, '2026-03-29T01:00Z'],
      ['2026-03-28', 27, '2026-03-29T01:00Z'],
      ['2026-03-29', 4, '2026-03-29T02:00Z'],
      ['2026-10-25', 2, '2026-10-25T00:00Z'],
      ['2026-10-25', 3, '2026-10-25T02:00Z'],
      ['2026-10-24', 28, '2026-10-25T03:00Z'],
    ];
    for (const [day, hour, moment] of hours) expect(companyHour(day, hour)).toEqual(new Date(moment));
    const periods: [string, string | undefined, string, string][] = [
      ['2026-03', undefined, '2026-02-28T23:00Z', '2026-03-31T22:00Z'],
      ['2028-02', undefined, '2028-01-31T23:00Z', '2028-02-29T23:00Z'],
      ['2026-12', undefined, '2026-11-30T23:00Z', '2026-12-31T23:00Z'],
      ['2026-10-25', undefined, '2026-10-24T22:00Z', '2026-10-25T23:00Z'],
      ['2026-09-01', '2026-10-30', '2026-08-31T22:00Z', '2026-10-30T23:00Z'],
    ];
    for (const [first, last, from, end] of periods)
      expect(companyPeriod(first, last)).toEqual([new Date(from), new Date(Date.parse(end) - 1)]);
  },
);

test('a day has a neighbour also where February has 29 of them, and the zone is what the installation says', () => {
  expect([dayAfter('2028-02-28'), dayAfter('2028-03-01', -1), dayAfter('2026-12-31')]).toEqual([
    ...['2028-02-29', '2028-02-29', '2027-01-01'],
  ]);
  const evening = new Date('2026-03-24T22:30Z');
  setCompanyZone('Asia/Bangkok');
  expect(companyDay(evening)).toBe('2026-03-25');
  setCompanyZone('Nowhere/Land');
  expect(companyDay(evening)).toBe('2026-03-25');
});
