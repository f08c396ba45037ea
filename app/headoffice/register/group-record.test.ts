import { expect, test, vi } from 'vitest';
import { readManyOnServer } from '../../ground/bulk';
import { readGroupSince } from './group-record';

vi.mock('../../ground/bulk', () => ({ readManyOnServer: vi.fn() }));
vi.mock('../../register/register-record', () => ({ registerRecords: () => ({ withConverter() {} }) }));

test('who goes on to the control room takes the answer to the menu along, and who refreshes it asks anew', async () => {
  let recorded = 0;
  vi.mocked(readManyOnServer).mockImplementation(async () => {
    const found = Array.from({ length: recorded }, (_, id) => ({ id: String(id), data: { timestamp: id } }));
    await new Promise((answer) => setTimeout(answer, 20));
    return found as never;
  });
  const midnight = new Date(2026, 2, 2);
  const asked = (['menu', 'control room', 'control room', 'control room', 'menu'] as const).map((by) => {
    const answer = readGroupSince(midnight, by);
    recorded++;
    return answer;
  });
  expect((await Promise.all(asked)).map(({ length }) => length)).toEqual([0, 0, 2, 3, 3]);
});
