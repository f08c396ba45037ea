import { type CollectionReference, getDocFromServer, onSnapshot } from 'firebase/firestore';
import { beforeEach, expect, test, vi } from 'vitest';
import { readAsOf } from './bulk';
import { readAhead } from './read-ahead';
import { readWatched } from './watched';

vi.mock('firebase/firestore', () => ({
  collection: () => ({}),
  doc: vi.fn(),
  getDocFromServer: vi.fn(),
  onSnapshot: vi.fn(),
}));
vi.mock('./bulk', () => ({ readAsOf: vi.fn(async () => ({ rows: [] })) }));
vi.mock('./read-ahead', () => ({ readAhead: vi.fn(async () => ({ rows: [] })) }));
vi.mock('./idle', () => ({ whenIdle: () => new Promise(() => {}) }));
vi.mock('./selection', () => ({ select: vi.fn() }));
vi.mock('./side-client', () => ({ separateClient: async () => ({}) }));
vi.mock('./writing', () => ({ writesAreSent: async () => {} }));

const records = { path: 'records' } as CollectionReference<{ timestamp: number }>;

beforeEach(() => {
  vi.stubGlobal('navigator', { onLine: true });
  vi.stubGlobal('location', { protocol: 'https:' });
});

test('a recent result is reused, unless the caller needs the latest records', async () => {
  const now = vi.spyOn(performance, 'now');
  const reads = [];
  for (const [moment, goodFor] of [[0], [2000, 3000], [3000, 3000], [4000, 3000], [4000, 0]] as const) {
    now.mockReturnValue(moment);
    await readWatched('day', { from: records }, goodFor);
    reads.push(vi.mocked(readAhead).mock.calls.length);
  }
  now.mockRestore();
  expect(reads).toEqual([1, 1, 2, 2, 3]);
});

test('records of all stores are reused for one second, and then read again', async () => {
  const now = vi.spyOn(performance, 'now');
  const reads = [];
  for (const moment of [0, 500, 5000]) {
    now.mockReturnValue(moment);
    await readWatched('hours', { from: records, everywhere: true });
    reads.push(vi.mocked(readAsOf).mock.calls.length);
  }
  now.mockRestore();
  expect(reads).toEqual([1, 1, 2]);
});

test('a read after a reconnect returns all missed changes, not only the first ones', async () => {
  let hear = (_added: string[], _fromCache: boolean) => {};
  vi.mocked(onSnapshot).mockImplementation((...[, , tell]: unknown[]) => {
    hear = (added, fromCache) =>
      (tell as (found: object) => void)({
        metadata: { fromCache },
        docChanges: () =>
          added.map((id) => ({ type: 'added', doc: { id, ref: { path: id }, data: () => ({}) } })),
      });
    hear(['first'], false);
    return () => {};
  });
  vi.mocked(getDocFromServer).mockImplementation(async () => {
    hear(['meanwhile'], false);
    return {} as never;
  });
  const read = async () => {
    const found = await readWatched('some', { from: records, orderBy: [['timestamp', 'asc']] });
    return found.map(({ id }) => id);
  };
  expect(await read()).toEqual(['first']);
  hear([], true);
  const asked = read();
  setTimeout(() => hear(['waiting'], false));
  expect(await asked).toEqual(['first', 'meanwhile', 'waiting']);
});
