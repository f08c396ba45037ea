import { initializeApp } from 'firebase/app';
import { getDocs, setLogLevel } from 'firebase/firestore/lite';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type ServedDocuments, serveDocuments } from '../../server/documents/test-server';
import { PROJECT } from '../../server/project';
import { connectDatabase } from '../ground/database';
import { registerRecords } from '../register/register-record';
import { justifyLostPhase, recordLostPhase, recordLostPhases } from './lost-phase-record';

// Runs the real transactions against the real server. Outside a browser, they use Firestore's lite client.
vi.mock('firebase/firestore', async () => ({
  ...(await import('firebase/firestore/lite')),
  onSnapshot: undefined,
}));
vi.mock('../ground/side-client', async () => ({
  sideClient: async () => (await import('../ground/database')).db,
  leaveSideClient() {},
}));
const { signedIn } = vi.hoisted(() => ({
  signedIn: { auth: { currentUser: { uid: 'anna', email: 'anna@example.com' } }, settings: {} },
}));
vi.mock('../ground/cloud', () => signedIn);
vi.mock('../ground/project', () => signedIn);

let server: ServedDocuments;

beforeAll(async () => {
  setLogLevel('silent');
  server = await serveDocuments();
  vi.stubGlobal('navigator', { onLine: true });
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {}, removeItem: () => {} });
  initializeApp({ projectId: PROJECT, apiKey: 'local' });
  connectDatabase(false, server.place);
});

afterAll(async () => {
  await server.stop();
  vi.unstubAllGlobals();
});

const missed = (store: string, phase = 'TURNO') => ({
  store,
  phase,
  hours: { start: 11, end: 14 },
  day: '2026-03-24',
  isDaily: false,
});

const inRegister = async () =>
  Object.fromEntries(
    (await getDocs(registerRecords() as never)).docs.map((found) => {
      const { locale, esito } = found.data() as { locale: string; esito: string };
      return [found.id, `${locale}: ${esito}`];
    }),
  );

test('stores whose names differ only in punctuation get separate records of missed phases', async () => {
  await recordLostPhase(missed('Bar Roma 1'));
  await recordLostPhase(missed('Bar Roma-1'));
  // The control room records the missed openings of both stores in one batch. Recording them again must not add or
  // change anything.
  const both = [missed('Bar Roma 1', 'APERTURA'), missed('Bar Roma-1', 'APERTURA')];
  await recordLostPhases(both);
  await recordLostPhases([...both, missed('Bar Roma-1')]);
  await justifyLostPhase('Bar Roma-1', 'LOST_TURNO_2026-03-24', 'Sciopero', 'boss');
  expect(await inRegister()).toEqual({
    'LOST_BarRoma1_TURNO_2026-03-24': 'Bar Roma 1: PERSA',
    'LOST_BarRoma1_TURNO_2026-03-24_Bar Roma-1': 'Bar Roma-1: GIUSTIFICATA',
    'LOST_BarRoma1_APERTURA_2026-03-24': 'Bar Roma 1: PERSA',
    'LOST_BarRoma1_APERTURA_2026-03-24_Bar Roma-1': 'Bar Roma-1: PERSA',
  });
});
