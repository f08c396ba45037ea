import { ACCOUNTS } from '../accounts';
import {
  changePassword,
  openCaller,
  openWriter,
  removeFile,
  signIn,
  signUp,
  upload,
  uploadInChunks,
  type Writer,
} from './client';
import { type Ledger, openLedger } from './ledger';
import { nameOf } from './page-stream';

// People who constantly save readings, stock, photos and a password, and note what the server has confirmed.

const PEOPLE = 10;
export const ITEMS = 20;

export const READINGS = 'anagrafica_locali/Bar/registrazioni';
export const STOCK = 'anagrafica_locali/Bar/magazzino';

export const openLedgers = () => ({
  readings: openLedger(),
  stock: openLedger(),
  photos: openLedger(),
  passwords: openLedger(),
});
export type Ledgers = ReturnType<typeof openLedgers>;

const each = <Result>(many: number, make: (number: number) => Result) =>
  Array.from({ length: many }, (_, number) => make(number));

/**
 * Makes all simulated people work until the server is killed. The returned function closes their connections, and
 * returns the errors so far.
 */
export async function startWork(address: string, ledgers: Ledgers, day: string): Promise<() => unknown[]> {
  const token = await signIn(address, ACCOUNTS.manager);
  const writers = await Promise.all(each(2 * PEOPLE, () => openWriter(address, token)));
  const faults: unknown[] = [];
  const work = each(PEOPLE, (person) => [
    takeReadings(writers[person]!, ledgers.readings, `${person}`, day),
    // Half of the simulated users save their stock with a separate request for each batch, the others through a stream.
    countStock(
      person % 2 ? writers[PEOPLE + person]! : openCaller(address, token),
      ledgers.stock,
      `${person}`,
      day,
    ),
    takePhotos(address, token, ledgers.photos, `${person}`, day),
  ]);
  for (const task of [...work.flat(), changePasswords(address, ledgers.passwords, day)]) {
    task.catch((error) => faults.push(error));
  }
  return () => {
    for (const { close } of writers) close();
    return [...faults];
  };
}

/** Saves each reading, and then corrects it. Every second reading is deleted afterwards. */
async function takeReadings({ commit }: Writer, ledger: Ledger, person: string, day: string) {
  for (let number = 1; ; number++) {
    const id = `${person} ${number}`;
    const name = nameOf(`${READINGS}/${id}`);
    for (const esito of [`${day} taken`, `${day} corrected`]) {
      const fields = { id: { stringValue: id }, esito: { stringValue: esito } };
      await ledger.save(id, esito, () => commit([{ update: { name, fields } }]));
    }
    if (number % 2) await ledger.save(id, undefined, () => commit([{ delete: name }]));
  }
}

/**
 * Counts a person's stock again and again. Each batch saves the same count for all items, so that the test notices a
 * partial save.
 */
async function countStock({ commit }: Pick<Writer, 'commit'>, ledger: Ledger, person: string, day: string) {
  for (let number = 1; ; number++) {
    const count = `${day} ${number}`;
    const fields = { person: { stringValue: person }, count: { stringValue: count } };
    const batch = each(ITEMS, (item) => ({
      update: { name: nameOf(`${STOCK}/${person} ${item}`), fields },
    }));
    await ledger.save(person, count, () => commit(batch));
  }
}

/** The content of a photo repeats its name, so that a missing or mixed-up part is noticed. */
export const contentOf = (photo: string) => `${photo}\n`.repeat(10_000);

/** Uploads each photo whole, replaces it in chunks, and deletes every third one. */
async function takePhotos(address: string, token: string, ledger: Ledger, person: string, day: string) {
  for (let number = 1; ; number++) {
    const path = `photos/${person} ${number}`;
    const [first, second] = [`${path} ${day} first`, `${path} ${day} second`];
    await ledger.save(path, first, () => upload(address, token, path, contentOf(first)));
    await ledger.save(path, second, () => uploadInChunks(address, token, path, contentOf(second)));
    if (number % 3 === 0) await ledger.save(path, undefined, () => removeFile(address, token, path));
  }
}

/** Signs up, and then changes the password again and again. */
async function changePasswords(address: string, ledger: Ledger, day: string) {
  const email = `${day}@example.com`;
  let token = '';
  await ledger.save(email, 'password', async () => {
    token = await signUp(address, email, 'password');
  });
  for (let number = 1; ; number++) {
    const password = `password ${number}`;
    await ledger.save(email, password, async () => {
      token = await changePassword(address, token, password);
    });
  }
}
