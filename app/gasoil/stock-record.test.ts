import { readFileSync } from 'node:fs';
import { deleteApp, getApp, initializeApp } from 'firebase/app';
import { type Firestore, getDocs, setLogLevel, terminate } from 'firebase/firestore/lite';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openDatabase } from '../../server/database';
import { documentCalls } from '../../server/documents/calls';
import { openToAll } from '../../server/documents/samples';
import { openDocuments } from '../../server/documents/store';
import { type Listening, listen } from '../../server/listen';
import { PROJECT } from '../../server/project';
import { connectDatabase, db } from '../ground/database';
import { type RegisterRecord, registerRecords } from '../register/register-record';
import { storeCollection } from '../stores/store-record';
import { loadCylinders, returnEmpties } from './delivery-record';
import { gasStoreFrom } from './gas-store';
import { cancelOperation, readGauge, refillTank, replaceCylinder } from './line-record';
import { emptiesOf, type Stock } from './stock';
import { addGas } from './stock-record';

// The real operations against the real server. Outside a browser the client package speaks to it in its small edition.
vi.mock('firebase/firestore', async () => ({
  ...(await import('firebase/firestore/lite')),
  onSnapshot: undefined,
}));
vi.mock('../ground/side-client', async () => ({
  sideClient: async () => (await import('../ground/database')).db,
  leaveSideClient() {},
}));
vi.mock('../ground/cloud', () => ({ auth: { currentUser: { email: 'anna@example.com' } }, settings: {} }));

let server: Listening;

beforeAll(async () => {
  setLogLevel('silent');
  const indexes = JSON.parse(readFileSync('firestore.indexes.json', 'utf8'));
  const documents = openDocuments({ database: openDatabase(':memory:'), indexes, guard: openToAll });
  const calls = documentCalls({ documents, guard: openToAll, identify: async () => null });
  server = await listen({ host: '127.0.0.1', port: 0 }, [['/v1/', calls]]);
  vi.stubGlobal('navigator', { onLine: true });
  initializeApp({ projectId: PROJECT, apiKey: 'local' });
  connectDatabase(false, { host: new URL(server.address).host, ssl: false });
});

afterAll(async () => {
  await terminate(db as unknown as Firestore);
  await deleteApp(getApp());
  await server.stop();
  vi.unstubAllGlobals();
});

type Found = Record<string, unknown> & { id: string };

const GAS = 'CO2 10.5kg';
const load = (lotto: string, quantita: number) => ({
  tipo_gas: GAS,
  lotto,
  quantita,
  data_consegna_reale: 1,
});
const records = async (store: string, name: string): Promise<Found[]> =>
  (await getDocs(storeCollection(store, name) as never)).docs.map((found) => ({
    id: found.id,
    ...(found.data() as Record<string, unknown>),
  }));
const stockIn = async (store: string) =>
  (await records(store, 'gas_config')).find(({ id }) => id === 'giacenze') as unknown as Stock;

test('of two who take the last cylinder one is refused, and nothing is written for them', async () => {
  const cafe = gasStoreFrom('Café', {});
  await loadCylinders('Café', load('A', 1));
  const [cylinder] = (await stockIn('Café'))[GAS]!.pieni!;
  const take = (point: string) =>
    replaceCylinder(cafe, { gas: GAS, cylinder: cylinder!, point, leavesEmpty: false });
  const outcomes = await Promise.allSettled([take('Spina 1'), take('Spina 2')]);
  expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  expect(await records('Café', 'gas_sostituzioni')).toHaveLength(1);
  expect((await stockIn('Café'))[GAS]).toEqual({ vuoti: 0, pieni: [] });
});

test('a tank of a served store takes what there is room for, and its old cylinders go', async () => {
  const served = gasStoreFrom('Chiosco', { gas_hub_mode: 'SLAVE', gas_hub_servente: 'Deposito' });
  await loadCylinders('Chiosco', load('A', 1));
  expect(await addGas('Chiosco', 'Azoto', { is_bulk: true, max_kg: 200, current_kg: 150 }, true)).toBe(true);
  expect(await addGas('Chiosco', 'Azoto', { is_bulk: true }, true)).toBe(false);
  expect(await refillTank(served, 'Azoto', 'L1', 80)).toBe(50);
  expect(await refillTank(served, 'Azoto', 'L2', 80)).toBe(0);
  await readGauge(served, 'Azoto', 120);
  expect(await stockIn('Chiosco')).toEqual({
    id: 'giacenze',
    Azoto: { is_bulk: true, max_kg: 200, current_kg: 120 },
  });
  const [first] = (await records('Chiosco', 'gas_sostituzioni')).filter(({ lotto }) => lotto === 'L1');
  await cancelOperation(served, first!.id, 'Errore');
  await expect(cancelOperation(served, first!.id, 'Errore')).rejects.toThrow('già stata annullata');
  expect((await stockIn('Chiosco')).Azoto!.current_kg).toBe(70);
});

test('after 500 steps of four people, the full cylinders are those loaded less those that still stand connected', async () => {
  const bar = gasStoreFrom('Bar', { gas_hub_mode: 'SLAVE', gas_hub_servente: 'Deposito' });
  let [steps, refused, loaded] = [0, 0, 0];
  const random = dice(7);

  const step = async (person: number) => {
    const kind = random();
    if (kind < 0.3) {
      const quantity = 1 + Math.floor(random() * 3);
      await loadCylinders('Deposito', load(`L${person}`, quantity));
      loaded += quantity;
    } else if (kind < 0.8) {
      // Each goes by what was on the screen a moment ago, as people do.
      const cylinder = (await stockIn('Deposito'))?.[GAS]?.pieni?.[0];
      const point = `Spina ${person}`;
      if (cylinder) await replaceCylinder(bar, { gas: GAS, cylinder, point, leavesEmpty: true });
    } else if (kind < 0.9) {
      const live = (await records('Bar', 'gas_sostituzioni')).filter(({ stato }) => !stato);
      // Two may choose the same one.
      if (live[0]) await cancelOperation(bar, live[0].id, 'Errore');
    } else {
      const empties = emptiesOf((await stockIn('Deposito'))?.[GAS] ?? {});
      if (empties.length) await returnEmpties('Deposito', GAS, 'Gas Srl', empties);
    }
  };
  const work = async (person: number) => {
    while (steps < 500) {
      steps++;
      await step(person).catch((error: Error) => {
        expect(error.message).toMatch(/nel frattempo|già stata annullata/);
        refused++;
      });
    }
  };
  await Promise.all([1, 2, 3, 4].map(work));

  const standing = (await records('Bar', 'gas_sostituzioni')).filter(({ stato }) => !stato);
  const { pieni, vuoti_list } = (await stockIn('Deposito'))[GAS]!;
  expect(refused).toBeLessThan(250);
  expect(standing.length).toBeGreaterThan(20);
  expect(pieni).toHaveLength(loaded - standing.length);
  const returned = (await records('Deposito', 'gas_resi')).flatMap((one) => one.dettaglio_bombole);
  expect(vuoti_list!.length + returned.length).toBeGreaterThanOrEqual(standing.length);
  const register = (await getDocs(registerRecords() as never)).docs.map(
    (found) => found.data() as RegisterRecord,
  );
  const replaced = register.filter(({ locale, esito }) => locale === 'Bar' && esito === 'COMPLETED');
  expect(replaced).toHaveLength((await records('Bar', 'gas_sostituzioni')).length);
});

/** Numbers between 0 and 1 that are the same in every run. */
const dice = (seed: number) => () => {
  seed = (seed * 48271) % 2147483647;
  return seed / 2147483647;
};
