import { beforeAll, expect, test } from 'vitest';
import type { StoreType } from '../../ground/state';
import { loadAllTables } from '../../shell/dictionary';
import { DEFAULT_SCHEDULE, type Schedule } from '../../workflow/schedule-record';
import { groupRecordFrom } from '../register/group-record';
import { activitiesOf, judge, noActivity, openPhases, statusOfRecord } from './phases';
import { chargeOf, isOnline, signalOf } from './sensor-health';

beforeAll(loadAllTables);

/** Returns what the control room shows for a store at this hour, according to the group register. */
function statusText(schedule: Schedule, hour: number, records: object[] = [], type?: StoreType) {
  const today = records.map((record) => groupRecordFrom({ type: 'checklist', locale: 'Bar', ...record }));
  const activity = activitiesOf(today).get('Bar') ?? noActivity();
  const open = openPhases(type, schedule, activity.recorded, new Date(2026, 2, 2, hour, 59));
  const named = (state: string) => open.filter((one) => one.state === state).map(({ phase }) => phase);
  const { status, delays } = judge(
    type,
    schedule,
    new Set([...activity.lost, ...named('lost')]),
    new Set(named('late')),
  );
  return [status?.message ?? '', ...delays].join(' | ');
}

const reopened: Schedule = {
  ...DEFAULT_SCHEDULE,
  APERTURA: { ...DEFAULT_SCHEDULE.APERTURA, attivo_dal: new Date(2026, 2, 2, 14).getTime() },
};

const daily = (more: Schedule = {}): Schedule => ({ daily_mode: true, ...more });

test.each<[string, string, schedule: Schedule, hour: number, records?: object[], type?: StoreType]>([
  ['before the end of a phase', '', DEFAULT_SCHEDULE, 10],
  ['from the end of a phase on', 'ATTESA APERTURA (RITARDO) | APERTURA', DEFAULT_SCHEDULE, 11],
  ['up to two hours later', 'ATTESA APERTURA (RITARDO) | APERTURA', DEFAULT_SCHEDULE, 12],
  ['more than two hours later', 'FASE APERTURA PERSA', DEFAULT_SCHEDULE, 13],
  ['a late phase after a missed one', 'FASE APERTURA PERSA', DEFAULT_SCHEDULE, 23],
  ['a store that reopened in the afternoon', '', reopened, 15],
  ['a signed phase', '', DEFAULT_SCHEDULE, 13, [{ fase: 'apertura' }]],
  ['a phase signed under its old name', '', DEFAULT_SCHEDULE, 13, [{ fase: 'GIORNALIERO' }]],
  [
    'two phases recorded as missed',
    'MULTIPLE FASI PERSE (2)',
    DEFAULT_SCHEDULE,
    20,
    [
      { fase: 'APERTURA', is_lost: true },
      { fase: 'TURNO', is_lost: true },
    ],
  ],
  ['a missed phase that is no longer in the schedule', '', daily(), 20, [{ fase: 'TURNO', is_lost: true }]],
  ['a single phase, all day', '', daily(), 23],
  [
    'a single phase, late',
    'ATTESA FASE UNICA (RITARDO) | APERTURA',
    daily({ daily_h24: false, daily_end: 15 }),
    16,
  ],
  ['a single phase, missed', 'FASE UNICA PERSA', daily({ daily_h24: false, daily_end: 15 }), 17],
  ['a missed phase of a room', 'FASE HOUSEKEEPING PERSA', { HK_FERMATA: { end: 10 } }, 12, [], 'rooms'],
  ['a vehicle', '', { SOSTA: { end: 10 } }, 23, [], 'mobile'],
  ['a vehicle that has no schedule', '', DEFAULT_SCHEDULE, 23, [], 'mobile'],
  ['unreadable records', '', { APERTURA: { end: 23 } }, 12, [{ fase: {}, type: 3 }, { fase: null }]],
])('%s: %s', (_, expected, schedule, hour, records, type) => {
  expect(statusText(schedule, hour, records, type)).toBe(expected);
});

const hours = (opening: [number, number], closing: [number, number]): Schedule => ({
  APERTURA: { start: opening[0], end: opening[1] },
  CHIUSURA: { start: closing[0], end: closing[1] },
});
const pizzeria = hours([17, 19], [23, 2]);
const bakery = hours([3, 6], [13, 15]);

// The clocks change in some of these nights: that of 28 March is an hour shorter, that of 24 October an hour longer.
test.each<[string, Schedule, StoreType | undefined, now: string, undone: string]>([
  ['a pizzeria in the evening', pizzeria, 'fisso', '2026-03-28T23:30', 'APERTURA lost'],
  ['a pizzeria after midnight', pizzeria, 'fisso', '2026-03-29T00:40', 'APERTURA lost'],
  ['a pizzeria that has closed', pizzeria, 'fisso', '2026-10-25T02:10', 'APERTURA lost, CHIUSURA late'],
  ['a pizzeria in the morning', pizzeria, 'fisso', '2026-03-29T04:10', ''],
  [
    'a restaurant after midnight',
    DEFAULT_SCHEDULE,
    undefined,
    '2028-03-01T00:20',
    'APERTURA lost, CHIUSURA late',
  ],
  [
    'a restaurant at half past one',
    DEFAULT_SCHEDULE,
    undefined,
    '2026-04-01T01:30',
    'APERTURA lost, CHIUSURA lost',
  ],
  ['a bakery at night', bakery, 'fisso', '2026-03-25T01:30', 'APERTURA lost, CHIUSURA lost'],
  ['a bakery early in the morning', bakery, 'fisso', '2026-03-25T03:30', ''],
  ['a store that never closes', daily(), 'fisso', '2026-03-25T00:20', ''],
  ['a van with hours', { SOSTA: { start: 0, end: 23 } }, 'mobile', '2026-03-24T23:30', ''],
  ['a room at half past midnight', { HK_FERMATA: { start: 8, end: 12 } }, 'rooms', '2026-03-25T00:30', ''],
])('%s: undone phases follow its working day', (_, schedule, type, now, undone) => {
  const open = openPhases(type, schedule, noActivity().recorded, new Date(now));
  expect(open.map(({ phase, state }) => `${phase} ${state}`).join(', ')).toBe(undone);
});

test.each([
  [{ type: 'checklist', fase: 'APERTURA', esito: 'COMPLETED' }, 'Fase Apertura COMPLETATA', 'ok'],
  [{ type: 'checklist', fase: 'CHIUSURA', esito: 'RITARDO' }, 'Fase Chiusura (RITARDO / ANOMALIA)', 'warn'],
  [{ type: 'audit', esito: 'COMPLETED' }, 'ATTIVITÀ COMPLETATA (AUDIT)', 'ok'],
])('record %o is shown as "%s"', (record, message, tone) => {
  expect(statusOfRecord(groupRecordFrom(record))).toMatchObject({ message, tone });
});

test('a sensor counts as online for two hours; its battery and its signal have three levels', () => {
  const now = Date.now();
  const heard = (ago: number) => isOnline({ ultimo_contatto_ts: now - ago }, now);
  expect([7_200_000, 7_200_001, -60_000, -7_200_001].map(heard)).toEqual([true, false, true, false]);
  expect(isOnline({}, now)).toBe(false);
  const charges = [3.3, 3, 2.7, 2.64, 2.49, 2.48, 2.2, undefined].map((voltaggio_v) =>
    chargeOf({ voltaggio_v }),
  );
  expect(charges.map(({ charge, tone }) => `${charge} ${tone}`)).toEqual([
    '100 ok',
    '100 ok',
    '50 ok',
    '40 ok',
    '15 warn',
    '13 bad',
    '0 bad',
    '0 bad',
  ]);
  expect([-65, -66, -80, -81].map(signalOf)).toEqual(['strong', 'fair', 'fair', 'weak']);
});
