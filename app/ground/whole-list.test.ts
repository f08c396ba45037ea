import type { CollectionReference, QuerySnapshot } from 'firebase/firestore';
import { beforeEach, expect, test, vi } from 'vitest';
import { readAhead } from './read-ahead';
import { wholeList } from './whole-list';

vi.mock('./read-ahead', () => ({ readAhead: vi.fn() }));
vi.mock('./listeners', () => ({}));

const source = { path: 'sheets' } as CollectionReference<object>;

const found = (ids: string, fromCache: boolean) =>
  ({
    size: ids.length,
    empty: !ids,
    metadata: { fromCache },
    docs: [...ids].map((id) => ({ id, data: () => ({}), metadata: { hasPendingWrites: false } })),
  }) as unknown as QuerySnapshot<object>;

/** The content of `localStorage`. */
const stored = new Map<string, string>();

beforeEach(() => {
  stored.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key),
    setItem: (key: string, value: string) => stored.set(key, value),
  });
});

const readsAhead = (ids: string, handOver = async () => {}) =>
  vi
    .mocked(readAhead)
    .mockResolvedValue({ rows: [...ids].map((id) => ({ id, path: `sheets/${id}`, data: {} })), handOver });

test('each visit reads the whole list from the server, until the cache has all of it', async () => {
  readsAhead('abc');
  const shown: string[] = [];
  const visit = () => wholeList(source, (records) => shown.push(records.map(({ id }) => id).join('')));

  const first = visit();
  first.hear(found('', true));
  first.hear(found('b', true));
  await first.readAhead();
  first.hear(found('b', true));
  await visit().readAhead();
  first.hear(found('ac', false));
  expect(shown).toEqual(['b', 'abc', 'abc', 'ac']);

  await visit().readAhead();
  expect(readAhead).toHaveBeenCalledTimes(2);
});

test('records in the cache count as the whole list only after the server has sent it', () => {
  const areWhole: boolean[] = [];
  const list = wholeList(source, (_, isWhole) => areWhole.push(isWhole));
  list.hear(found('a', true));
  list.hear(found('ab', false));
  wholeList(source, (_, isWhole) => areWhole.push(isWhole)).hear(found('ab', true));
  expect(areWhole).toEqual([false, true, true]);
});

test.each([
  { handedOver: true, shown: ['abc', 'ab'] },
  { handedOver: false, shown: ['abc'] },
])('a shorter cached list is shown only if complete: $handedOver', async ({ handedOver, shown }) => {
  readsAhead('abc', async () => {
    if (!handedOver) throw new Error('The device is full.');
  });
  const heard: string[] = [];
  const list = wholeList(source, (records) => heard.push(records.map(({ id }) => id).join('')));
  await list.readAhead();
  await list.store();
  list.hear(found('ab', true));
  expect(heard).toEqual(shown);
});

test('a list that another tab has stored is not stored again, so deleted records stay deleted', async () => {
  const handOver = vi.fn(async () => {});
  readsAhead('abc', handOver);
  const heard: string[] = [];
  const list = wholeList(source, (records) => heard.push(records.map(({ id }) => id).join('')));
  await list.readAhead();
  const inAnotherTab = wholeList(source, () => {});
  inAnotherTab.hear(found('ab', false));
  await list.store();
  expect(handOver).not.toHaveBeenCalled();
  list.hear(found('ab', true));
  expect(heard).toEqual(['abc', 'ab']);
});
