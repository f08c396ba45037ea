import type { CollectionReference, QuerySnapshot } from 'firebase/firestore';
import { expect, test, vi } from 'vitest';
import { readManyOnServer } from './bulk';
import { wholeList } from './whole-list';

vi.mock('./bulk', () => ({ readManyOnServer: vi.fn() }));
vi.mock('./listeners', () => ({}));

const source = { path: 'sheets' } as CollectionReference<object>;

const found = (ids: string, fromCache: boolean) =>
  ({
    size: ids.length,
    empty: !ids,
    metadata: { fromCache },
    docs: [...ids].map((id) => ({ id, data: () => ({}), metadata: { hasPendingWrites: false } })),
  }) as unknown as QuerySnapshot<object>;

test('the part of a list that a device remembers never takes the place of the whole, which is read ahead once', async () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key),
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  vi.mocked(readManyOnServer).mockResolvedValue([...'abc'].map((id) => ({ id, data: {} })));
  const shown: string[] = [];
  const visit = () => wholeList(source, (records) => shown.push(records.map(({ id }) => id).join('')));

  const first = visit();
  first.hear(found('', true));
  first.hear(found('b', true));
  expect(await first.readAhead()).toBe(3);
  first.hear(found('b', true));
  expect(await visit().readAhead()).toBe(3);
  first.hear(found('ac', false));
  expect(shown).toEqual(['b', 'abc', 'abc', 'ac']);

  expect(await visit().readAhead()).toBe(0);
  expect(readManyOnServer).toHaveBeenCalledTimes(2);
});
