import { expect, test, vi } from 'vitest';
import { readWatched } from '../../ground/watched';
import { readGroupSince } from './group-record';

vi.mock('../../ground/watched', () => ({ readWatched: vi.fn() }));
vi.mock('../../register/register-record', () => ({ registerRecords: () => ({ withConverter() {} }) }));

test('two reads of recent records can share a query, and each gets only what it asked for', async () => {
  const DAY = 86_400_000;
  const midnight = +new Date(2026, 2, 2);
  // The last record is dated tomorrow, by a device with a wrong clock.
  const recorded = [midnight - DAY, midnight + 1, midnight + 2, midnight + DAY + 1, Date.now() + DAY];
  const questions: unknown[] = [];
  vi.mocked(readWatched).mockImplementation(async (_, { where = [] }) => {
    const since = where[0]![2] as unknown as number;
    questions.push((since - midnight) / DAY);
    return recorded
      .filter((timestamp) => timestamp >= since)
      .map((timestamp) => ({ id: `${timestamp}`, path: '', data: { timestamp } })) as never;
  });
  const found = [];
  // A read shares the previous query if its period begins on the same day, or on the day after. Otherwise, it starts a
  // new query.
  for (const days of [0, 0, -1, 0, 1, 2])
    found.push((await readGroupSince(new Date(midnight + days * DAY), 'menu')).length);
  expect(found).toEqual([3, 3, 4, 3, 1, 0]);
  expect(questions).toEqual([0, 0, -1, -1, 1, 1]);
});
