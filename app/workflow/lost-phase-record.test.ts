import { expect, it } from 'vitest';
import { lostPhaseRecords } from './lost-phase-record';
import { deadlineOf } from './phases';

const lost = { store: 'Bar Centrale 2', phase: 'CHIUSURA', isDaily: false, day: '2026-12-18' };

it.each([
  ['at its deadline', 11, new Date(2026, 11, 18, 13), new Date(2026, 11, 18, 13)],
  [
    'at the end of its own day, if it can be done until then',
    22,
    new Date(2026, 11, 19),
    new Date(2026, 11, 18, 23, 59, 59, 999),
  ],
  [
    'at the end of its own day, if it can be done after midnight',
    23,
    new Date(2026, 11, 19, 1),
    new Date(2026, 11, 18, 23, 59, 59, 999),
  ],
])('a missed phase is dated %s', (_, end, deadline, recorded) => {
  const hours = { start: 7, end };
  expect(deadlineOf(lost.day, hours)).toEqual(deadline);
  const { storeCopy, registerCopy } = lostPhaseRecords({ ...lost, hours }, 'system@example.com');
  expect(storeCopy.timestamp.toDate()).toEqual(recorded);
  expect(registerCopy.timestamp).toBe(recorded.getTime());
});

it('the record of a missed phase has the same IDs on every device', () => {
  const { storeId, registerId } = lostPhaseRecords(
    { ...lost, hours: { start: 18, end: 23 } },
    'system@example.com',
  );
  expect([storeId, registerId]).toEqual([
    'LOST_CHIUSURA_2026-12-18',
    'LOST_BarCentrale2_CHIUSURA_2026-12-18',
  ]);
});
