import { initializeApp } from 'firebase/app';
import { deleteDoc, doc, getDocs, setDoc, setLogLevel } from 'firebase/firestore/lite';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type ServedDocuments, serveDocuments } from '../../server/documents/test-server';
import { PROJECT } from '../../server/project';
import { connectDatabase } from '../ground/database';
import type { ModuleMap } from '../ground/state';
import { Unreadable } from '../ground/stored';
import { type RegisterRecord, registerRecords } from '../register/register-record';
import { storeCollection, storeRecord } from '../stores/store-record';
import { loadCylinders, returnEmpties } from './delivery-record';
import { type GasStore, gasStoreFrom } from './gas-store';
import { cancelOperation, readGauge, refillTank, replaceCylinder } from './line-record';
import { addName } from './name-list-record';
import { addDrum } from './oil-record';
import { emptiesOf, type Stock } from './stock';
import { addGas, removeFull } from './stock-record';

// Runs the real code against the real server. Outside a browser, the lite client is used.
vi.mock('firebase/firestore', async () => ({
  ...(await import('firebase/firestore/lite')),
  onSnapshot: undefined,
}));
vi.mock('../ground/side-client', async () => ({
  sideClient: async () => (await import('../ground/database')).db,
  leaveSideClient() {},
}));
// Switch off the timeouts, since a busy computer may be slow. Other tests cover them.
vi.mock('../ground/timeouts', async (original) => ({
  ...(await original<object>()),
  inTime: (answer: Promise<unknown>) => answer,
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
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    removeItem: (key: string) => kept.delete(key),
  });
  initializeApp({ projectId: PROJECT, apiKey: 'local' });
  connectDatabase(false, server.place);
});

afterAll(async () => {
  await server.stop();
  vi.unstubAllGlobals();
});

type Found = Record<string, unknown> & { id: string };

/** Makes `hub` supply the store's cylinders. Without `hub`, the store uses its own. */
async function serve(store: string, hub?: string): Promise<GasStore> {
  const features: ModuleMap = hub ? { gas_hub_mode: 'SLAVE', gas_hub_servente: hub } : {};
  await setDoc(storeRecord(store) as never, { features });
  return gasStoreFrom(store, features);
}

/** Drops the answers to some changes that have reached the server: the client then retries by itself. */
function loseAnswers(isLost: () => boolean) {
  const send = globalThis.fetch;
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    const answer = await send(address, request);
    if (/"prova"/.test(String(request?.body)) && isLost()) throw new TypeError('connection reset');
    return answer;
  });
  return () => vi.stubGlobal('fetch', send);
}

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

test('if two users take the last cylinder, one is refused without writing anything', async () => {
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

test('an empty gas cylinder keeps its data, and the next one does not inherit its expiry date', async () => {
  const pub = await serve('Pub');
  await loadCylinders('Pub', { ...load('A', 1), scadenza: '2026-12-31' });
  await loadCylinders('Pub', load('B', 1));
  for (const cylinder of (await stockIn('Pub'))[GAS]!.pieni!)
    await replaceCylinder(pub, { gas: GAS, cylinder, point: 'Spina', leavesEmpty: cylinder.lotto === 'B' });
  expect((await stockIn('Pub'))[GAS]!.vuoti_list).toMatchObject([{ lotto: 'A', scadenza: '2026-12-31' }]);
  const connected = (await records('Pub', 'gas_config')).find(({ id }) => id === 'in_uso')!;
  expect(connected.Spina).toMatchObject({ lotto: 'B' });
  expect(connected.Spina).not.toHaveProperty('scadenza');
});

test('empty gas cylinders are all kept in the stock, even with the same serial number', async () => {
  const birreria = await serve('Birreria');
  await loadCylinders('Birreria', { ...load('A', 3), matricola: 'M1' });
  await loadCylinders('Birreria', load('B', 1));
  for (const cylinder of (await stockIn('Birreria'))[GAS]!.pieni!)
    await replaceCylinder(birreria, { gas: GAS, cylinder, point: 'Spina', leavesEmpty: true });
  const of = { lotto: 'A', matricola: 'M1', data_consegna: 1 };
  // Nobody has recorded which cylinder was connected before the first replacement, so its lot is unknown.
  expect((await stockIn('Birreria'))[GAS]!.vuoti_list).toMatchObject([
    { lotto: 'N/D (Storico)', matricola: null },
    of,
    of,
    of,
  ]);
});

test('cancelling an older replacement leaves the current cylinder connected', async () => {
  const osteria = await serve('Osteria');
  await loadCylinders('Osteria', load('A', 2));
  const [cylinder] = (await stockIn('Osteria'))[GAS]!.pieni!;
  const connectNext = () =>
    replaceCylinder(osteria, { gas: GAS, cylinder: cylinder!, point: 'Spina 1', leavesEmpty: true });
  const live = async () => (await records('Osteria', 'gas_sostituzioni')).filter(({ stato }) => !stato);
  const connected = async () => (await records('Osteria', 'gas_config')).find(({ id }) => id === 'in_uso');
  await connectNext();
  const [earlier] = await live();
  await connectNext();
  await cancelOperation(osteria, earlier!.id, 'Errore');
  expect(await connected()).toHaveProperty('Spina 1');
  const [latest] = await live();
  await cancelOperation(osteria, latest!.id, 'Errore');
  expect(await connected()).toEqual({ id: 'in_uso' });
});

test('a store supplied by a warehouse keeps only tanks in its stock, and cannot overfill them', async () => {
  await loadCylinders('Chiosco', load('A', 1));
  const served = await serve('Chiosco', 'Deposito');
  expect(await addGas('Chiosco', 'Azoto', { is_bulk: true, max_kg: 200, current_kg: 150 })).toBe(true);
  expect(await addGas('Chiosco', 'Azoto', { is_bulk: true })).toBe(false);
  expect(await refillTank('Chiosco', 'Azoto', 'L1', 80)).toBe(50);
  expect(await refillTank('Chiosco', 'Azoto', 'L2', 80)).toBe(0);
  await readGauge('Chiosco', 'Azoto', 120);
  expect(await stockIn('Chiosco')).toEqual({
    id: 'giacenze',
    Azoto: { is_bulk: true, max_kg: 200, current_kg: 120 },
  });
  const [first] = (await records('Chiosco', 'gas_sostituzioni')).filter(({ lotto }) => lotto === 'L1');
  await cancelOperation(served, first!.id, 'Errore');
  await expect(cancelOperation(served, first!.id, 'Errore')).rejects.toThrow('già stata annullata');
  expect((await stockIn('Chiosco')).Azoto!.current_kg).toBe(70);
});

test('adding or replacing a cylinder fails if the store was meanwhile assigned to a warehouse', async () => {
  const autonomous = await serve('Pub');
  await addGas('Pub', 'Azoto', { is_bulk: true, max_kg: 100, current_kg: 60 });
  await loadCylinders('Pub', load('A', 1));
  await readGauge('Pub', 'Azoto', 50);
  const [cylinder] = (await stockIn('Pub'))[GAS]!.pieni!;
  await serve('Pub', 'Deposito');
  await expect(loadCylinders('Pub', load('B', 6))).rejects.toThrow('nel frattempo');
  const replacement = { gas: GAS, cylinder: cylinder!, point: 'Spina 1', leavesEmpty: true };
  await expect(replaceCylinder(autonomous, replacement)).rejects.toThrow('nel frattempo');
  expect((await stockIn('Pub'))[GAS]!.pieni).toHaveLength(1);
});

test('changing a gas stock keeps its unreadable entries', async () => {
  const kiosk = await serve('Edicola');
  const stored = {
    [GAS]: { pieni: { 0: { lotto: 'A' }, 1: 'lotto B, vedi bolla', 2: { lotto: 'C' } } },
    Elio: 'due bombole',
    Azoto: { pieni: [{ lotto: 'Z' }], vuoti: 'circa 12' },
    Cisterna: { is_bulk: true, current_kg: 'circa 250', max_kg: 'mille' },
  };
  await setDoc(doc(storeCollection('Edicola', 'gas_config'), 'giacenze'), stored);
  await replaceCylinder(kiosk, { gas: GAS, cylinder: { lotto: 'A' }, point: 'Spina 1', leavesEmpty: false });
  await replaceCylinder(kiosk, {
    gas: 'Azoto',
    cylinder: { lotto: 'Z' },
    point: 'Spina 2',
    leavesEmpty: true,
  });
  const firms = doc(storeCollection('Edicola', 'olio_config'), 'ditte');
  await setDoc(firms, { lista: ['Oli Srl', 7], nota: 'solo di lunedì' });
  await addName('Edicola', 'olio_config/ditte', 'Grassi Spa');
  expect(await records('Edicola', 'olio_config')).toMatchObject([
    { lista: ['Oli Srl', 7, 'Grassi Spa'], nota: 'solo di lunedì' },
  ]);
  await expect(refillTank('Edicola', 'Cisterna', 'L1', 80)).rejects.toThrow(Unreadable);
  expect(await stockIn('Edicola')).toMatchObject({
    Azoto: { pieni: [], vuoti: 'circa 12', vuoti_list: [{ lotto: 'N/D (Storico)' }] },
    Cisterna: stored.Cisterna,
    [GAS]: { pieni: [{ lotto: 'C' }, 'lotto B, vedi bolla'] },
    Elio: 'due bombole',
  });
});

test("if the server's answer is lost, a change of the gas stock is still made exactly once", async () => {
  const inn = await serve('Inn');
  let losing = true;
  const stop = loseAnswers(() => {
    losing = !losing;
    return !losing;
  });
  expect(await addGas('Inn', GAS, { pieni: [], vuoti: 0 })).toBe(true);
  await loadCylinders('Inn', load('A', 4));
  const [cylinder] = (await stockIn('Inn'))[GAS]!.pieni!;
  await removeFull('Inn', GAS, cylinder!);
  expect((await stockIn('Inn'))[GAS]!.pieni).toHaveLength(3);
  await replaceCylinder(inn, { gas: GAS, cylinder: cylinder!, point: 'Spina 1', leavesEmpty: true });
  const returned = await returnEmpties('Inn', GAS, 'Gas Srl', emptiesOf((await stockIn('Inn'))[GAS]!));
  expect(await records('Inn', 'gas_resi')).toMatchObject([{ id_documento: returned.id_documento }]);
  const [operation] = await records('Inn', 'gas_sostituzioni');
  await cancelOperation(inn, operation!.id, 'Errore');
  expect((await stockIn('Inn'))[GAS]!.pieni).toHaveLength(3);
  expect(await addDrum('Inn', 'Fusto', 100)).toBe(true);
  expect(await addName('Inn', 'olio_config/ditte', 'Oli Srl')).toBe(true);
  stop();
  await deleteDoc(doc(storeCollection('Inn', 'gas_sostituzioni'), operation!.id) as never);
  await expect(cancelOperation(inn, operation!.id, 'Errore')).rejects.toThrow('non si può più annullare');
});

test('after 500 random steps of four users, no full gas cylinder is lost or counted twice', async () => {
  const bar = await serve('Bar', 'Deposito');
  let [steps, refused, loaded] = [0, 0, 0];
  const random = createRandom(7);
  const network = createRandom(11);
  const stop = loseAnswers(() => network() < 0.05);

  const step = async (person: number) => {
    const kind = random();
    if (kind < 0.3) {
      const quantity = 1 + Math.floor(random() * 3);
      await loadCylinders('Deposito', load(`L${person}`, quantity));
      loaded += quantity;
    } else if (kind < 0.8) {
      // As in real life, a colleague may take the chosen cylinder before this user does.
      const cylinder = (await stockIn('Deposito'))?.[GAS]?.pieni?.[0];
      const point = `Spina ${person}`;
      if (cylinder) await replaceCylinder(bar, { gas: GAS, cylinder, point, leavesEmpty: true });
    } else if (kind < 0.9) {
      const live = (await records('Bar', 'gas_sostituzioni')).filter(({ stato }) => !stato);
      // Several users may try to cancel the same replacement of a cylinder.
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
  stop();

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

/** Random numbers from 0 to 1, the same in every run. */
const createRandom = (seed: number) => () => {
  seed = (seed * 48271) % 2147483647;
  return seed / 2147483647;
};
