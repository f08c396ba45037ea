import { initializeApp } from 'firebase/app';
import { collection, getFirestore } from 'firebase/firestore';
import { afterEach, expect, test, vi } from 'vitest';
import { readManyOnServer } from './bulk';

vi.mock('./cloud', () => ({ settings: { own: false } }));
vi.mock('./writing', () => ({ MAX_BATCH_SIZE: 18, writesAreSent: async () => {} }));
afterEach(() => vi.unstubAllGlobals());

test('a bulk read returns the exact time at which a record was last changed', async () => {
  const database = getFirestore(initializeApp({ projectId: 'any', apiKey: 'any' }));
  const time = '2026-01-02T03:04:05.678901Z';
  const document = {
    name: 'projects/any/databases/(default)/documents/a/1',
    fields: {},
    createTime: '2026-01-01T00:00:00Z',
    updateTime: time,
  };
  vi.stubGlobal('navigator', { onLine: true });
  vi.stubGlobal('fetch', async () => Response.json([{ document, readTime: time }]));
  const [row] = await readManyOnServer({ from: collection(database, 'a') });
  expect(row?.changed).toMatchObject({
    seconds: Date.parse('2026-01-02T03:04:05Z') / 1000,
    nanoseconds: 678_901_000,
  });
});
