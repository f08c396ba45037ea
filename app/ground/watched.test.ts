import { type CollectionReference, getDocFromServer, onSnapshot } from 'firebase/firestore';
import { expect, test, vi } from 'vitest';
import { readWatched } from './watched';

vi.mock('firebase/firestore', () => ({
  collection: () => ({}),
  doc: vi.fn(),
  getDocFromServer: vi.fn(),
  onSnapshot: vi.fn(),
}));
vi.mock('./bulk', () => ({}));
vi.mock('./hand-over', () => ({}));
vi.mock('./selection', () => ({ select: vi.fn() }));
vi.mock('./side-client', () => ({ separateClient: async () => ({}) }));
vi.mock('./writing', () => ({ writesAreSent: async () => {} }));

test('whoever asks while the connection is lost gets what came meanwhile too, and not only what had waited in it', async () => {
  vi.stubGlobal('navigator', { onLine: true });
  vi.stubGlobal('location', { protocol: 'https:' });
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
  const records = { path: 'records' } as CollectionReference<{ timestamp: number }>;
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
