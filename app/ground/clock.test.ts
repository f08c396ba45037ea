import { afterEach, expect, test, vi } from 'vitest';
import {
  clockState,
  companyDay,
  companyHour,
  companyPeriod,
  dayAfter,
  detectClockOffset,
  isInFuture,
  serverNow,
  setCompanyZone,
  storeNow,
  timeOnBothClocks,
  whenClockStateChanges,
} from './clock';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
  setCompanyZone();
});

/**
 * Sets the device's clock to `device`, and simulates an answer from a server whose clock shows `server`. `took` is the
 * response time, in ms.
 */
function hear(device: string, server: string, age = '', took = 0) {
  vi.useFakeTimers({ now: new Date(device) });
  detectClockOffset(new Headers({ date: new Date(server).toUTCString(), age }), Date.now() - took);
}

test('a device’s clock is right if it has the company’s UTC offset and is under 5 minutes off', () => {
  vi.stubEnv('TZ', 'Europe/Rome');
  expect(clockState()).toBe('unknown');
  const turned = vi.fn();
  whenClockStateChanges(turned);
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

test('records get the device’s time, or the server’s time if the device’s clock is wrong', () => {
  hear('2026-03-24T08:02Z', '2026-03-24T08:00Z');
  expect(storeNow()).toEqual(new Date('2026-03-24T08:02Z'));
  hear('2026-03-25T08:00Z', '2026-03-24T08:00Z');
  expect(storeNow()).toEqual(new Date('2026-03-24T08:00Z'));
  // The first answer comes from a cache, and is 3600 seconds old: its age is added to the server's time. The second one
  // took an hour to arrive, so its time is ignored.
  hear('2026-03-24T08:00Z', '2026-03-24T07:00Z', '3600');
  expect(serverNow()).toEqual(new Date());
  hear('2026-03-24T09:00Z', '2026-03-24T08:00Z', '', HOUR);
  expect(serverNow()).toEqual(new Date());
});

const DAY = 24 * HOUR;

/**
 * The numbers are in ms: the clock offset at first, how far the device's clock and `performance.now()` have advanced
 * since then, and the expected clock offset now.
 */
test.each([
  ['has run for an hour', DAY, HOUR, HOUR, DAY],
  ['has slept overnight', DAY, 8 * HOUR, 0, DAY],
  ['has slept overnight', -HOUR, 8 * HOUR, 0, -HOUR],
  ['was set to the right time', DAY, MINUTE - DAY, MINUTE, 0],
  ['was set to the right time', -365 * DAY, MINUTE + 365 * DAY, MINUTE, 0],
  ['was set to the right time', 6 * MINUTE, -5 * MINUTE, MINUTE, 0],
])('after a device %s, its clock offset is correct (case %#)', (_, before, shows, passes, after) => {
  const start = Date.parse('2026-03-24T08:00Z');
  hear(new Date(start + before).toISOString(), new Date(start).toISOString());
  const steady = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + passes);
  vi.setSystemTime(start + before + shows);
  expect(Date.now() - +storeNow()).toBe(after);
  expect(Date.now() - +serverNow()).toBe(after);
  steady.mockRestore();
});

test.each([
  [DAY, HOUR, DAY],
  [DAY, HOUR - DAY, 0],
  [-365 * DAY, 8 * HOUR, -365 * DAY],
  [-365 * DAY, 366 * DAY, 0],
])('saved clock offset %i ms, restart %i ms later: offset %i ms', async (before, later, after) => {
  vi.useFakeTimers({ now: new Date('2026-03-24T08:00Z') });
  const kept = new Map([['zelu_clock', `${before} ${Date.now() - later}`]]);
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    removeItem: (key: string) => kept.delete(key),
  });
  vi.resetModules();
  const started = await import('./clock');
  expect(Date.now() - +started.storeNow()).toBe(after);
  expect(kept.size).toBe(after ? 1 : 0);
  vi.unstubAllGlobals();
});

function withStorage() {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    removeItem: (key: string) => kept.delete(key),
  });
}

test.each([
  ['2020-01-01T00:05Z', true],
  ['2026-12-30T17:58Z', false],
  ['2026-12-31T17:30Z', false],
])('offline, a clock that shows %s is known to be behind: %s', async (shown, isPast) => {
  withStorage();
  hear('2026-12-30T18:00Z', '2026-12-30T18:00Z');
  vi.setSystemTime(new Date(shown));
  vi.resetModules();
  const started = await import('./clock');
  expect(started.showsThePast()).toBe(isPast);
  started.detectClockOffset(new Headers({ date: 'Thu, 31 Dec 2026 17:30:00 GMT' }), Date.now());
  expect(started.showsThePast()).toBe(false);
  vi.unstubAllGlobals();
});

/** Simulates a new device. The returned function sets its clock, and returns the clock's state and the day. */
async function newDevice() {
  withStorage();
  vi.resetModules();
  const { clockState, detectClockOffset, handleClockChange, serverNow } = await import('./clock');
  return (device: string, server?: string) => {
    vi.useFakeTimers({ now: new Date(device) });
    if (server) detectClockOffset(new Headers({ date: new Date(server).toUTCString() }), Date.now());
    else handleClockChange();
    return [clockState(), serverNow().toISOString().slice(0, 10)];
  };
}

test('a server date that jumps back is ignored unless the device shows the same date', async () => {
  const says = await newDevice();
  expect(says('2026-12-30T18:00Z', '2026-12-30T18:00Z')).toEqual(['right', '2026-12-30']);
  expect(says('2026-12-31T08:00Z', '2015-01-01T00:02Z')).toEqual(['unknown', '2026-12-31']);
  expect(says('2026-12-31T08:10Z', '2031-01-01T08:00Z')).toEqual(['wrong', '2031-01-01']);
  expect(says('2026-12-31T08:20Z', '2026-12-31T08:20Z')).toEqual(['right', '2026-12-31']);
  vi.unstubAllGlobals();
});

test('a tablet with a corrected date ignores a server that still shows a past date', async () => {
  const says = await newDevice();
  says('2026-09-30T18:00Z', '2026-09-30T18:00Z');
  expect(says('2020-01-01T00:02Z', '2015-01-01T00:02Z')).toEqual(['wrong', '2015-01-01']);
  expect(says('2027-03-01T08:00Z', '2015-01-01T00:04Z')).toEqual(['unknown', '2027-03-01']);
  vi.unstubAllGlobals();
});

test('a tablet set a day ahead while offline uses the server’s date once it is back online', async () => {
  const says = await newDevice();
  says('2026-12-30T18:10Z', '2026-12-30T18:00Z');
  says('2026-12-31T18:12Z');
  expect(says('2026-12-31T18:14Z', '2026-12-30T18:04Z')).toEqual(['wrong', '2026-12-30']);
  vi.unstubAllGlobals();
});

test('only an event at least five minutes ahead of the server counts as in the future', async () => {
  const moment = new Date('2026-03-24T10:05Z');
  hear('2026-03-24T10:00Z', '2026-03-24T10:00Z');
  expect([isInFuture(moment), isInFuture(+moment - 1)]).toEqual([true, false]);
  // The event was dated by a device that is 4 minutes ahead of the server. This device is behind the server, by 3
  // minutes or by a year.
  for (const behind of ['2026-03-24T09:58Z', '2025-03-24T10:00Z']) {
    hear(behind, '2026-03-24T10:01Z');
    expect(isInFuture(moment)).toBe(false);
  }
  vi.resetModules();
  expect((await import('./clock')).isInFuture(moment)).toBe(false);
});

test('if device and server show different times, timeOnBothClocks returns the earlier one', () => {
  hear('2026-03-24T10:00Z', '2026-03-25T10:00Z');
  expect(timeOnBothClocks()).toEqual(new Date('2026-03-24T10:00Z'));
  hear('2026-03-24T15:00Z', '2026-03-24T10:00Z');
  expect(timeOnBothClocks()).toEqual(new Date('2026-03-24T10:00Z'));
});

test.each(['UTC', 'Europe/Rome', 'Asia/Bangkok', 'Pacific/Honolulu'])(
  "the company's dates are the same on a device set to %s",
  (zone) => {
    vi.stubEnv('TZ', zone);
    const days = ['2026-03-24T22:59Z', '2026-03-24T23:00Z', '2026-06-30T21:59Z', '2026-06-30T22:00Z'];
    expect(days.map((moment) => companyDay(new Date(moment)))).toEqual([
      ...['2026-03-24', '2026-03-25', '2026-06-30', '2026-07-01'],
    ]);
    const hours: [string, number, string][] = [
      ['2026-03-24', 0, '2026-03-23T23:00Z'],
      ['2026-03-24', 26, '2026-03-25T01:00Z'],
      // The nights of the clock change: one hour is skipped in March, and one comes twice in October.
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

test('dayAfter crosses months and years, and setCompanyZone ignores an unknown time zone', () => {
  expect([dayAfter('2028-02-28'), dayAfter('2028-03-01', -1), dayAfter('2026-12-31')]).toEqual([
    ...['2028-02-29', '2028-02-29', '2027-01-01'],
  ]);
  const evening = new Date('2026-03-24T22:30Z');
  setCompanyZone('Asia/Bangkok');
  expect(companyDay(evening)).toBe('2026-03-25');
  setCompanyZone('Nowhere/Land');
  expect(companyDay(evening)).toBe('2026-03-25');
});
