import type { Transaction } from 'firebase/firestore';
import { follow, stopOf } from '../ground/listeners';
import { openStore, perStore } from '../ground/state';
import { changeable } from '../ground/stored';
import { inTime } from '../ground/timeouts';
import { changeOnServer } from '../ground/writing';
import { type Printer, printerFrom, printersFrom, storedPrinterTable } from '../ordering/tickets';
import { storeConfig } from '../stores/store-record';

/** The printers of the open store, each with the stations that it prints for. */
export const CONFIG_PRINTERS = perStore<Printer[]>(() => []);

/** The store for which `loadPrintersConfig` has last started a listener. */
export let LAST_PRINTERS_LOCALE: string | null = null;

const SLOT = 'unsubPrintersConfig';

const tableOf = (store: string) => storeConfig<{ lista: Printer[] }>(store, 'stampanti');

/** Whether an entry of the stored list is a printer: some entries can be empty. */
export const isPrinter = ({ name, ip, partite }: Printer) => Boolean(name || ip || partite.some(Boolean));

const tableFrom = (stored: object | undefined) => printersFrom(stored).filter(isPrinter);

let loading = Promise.resolve();

/** Listens to the open store's printers, if not yet done. Resolves when they are known, or cannot be read. */
export async function loadPrintersConfig(): Promise<void> {
  const store = openStore();
  if (!store) return;
  if (!stopOf(SLOT) || LAST_PRINTERS_LOCALE !== store) {
    LAST_PRINTERS_LOCALE = store;
    loading = new Promise((known) =>
      follow(
        SLOT,
        tableOf(store),
        (stored) => {
          CONFIG_PRINTERS.value = tableFrom(stored.data());
          known();
        },
        () => known(),
      ),
    );
  }
  await loading;
}

/** The open store's printers. Waits for them if the store has just been opened. */
export async function knownPrinters(): Promise<Printer[]> {
  if (!CONFIG_PRINTERS.value.length) await inTime(loadPrintersConfig());
  return CONFIG_PRINTERS.value;
}

/** Reads the stored list within a transaction. Keeps empty entries, since tickets refer to printers by position. */
export const printersWithin = async (transaction: Transaction, store: string): Promise<Printer[]> =>
  printersFrom((await transaction.get(tableOf(store))).data());

/** Changes the server's latest list of printers: two people may edit it at once. The screen shows the result. */
export async function changePrinters(store: string, change: (printers: Printer[]) => Printer[]) {
  const changed = await changeOnServer(async (transaction) => {
    const stored = storedPrinterTable((await transaction.get(tableOf(store))).data());
    const { entries, storedAs } = changeable(stored, (entry) => {
      const printer = printerFrom(entry);
      return isPrinter(printer) ? printer : undefined;
    });
    const after = change(entries);
    transaction.set(tableOf(store), { lista: storedAs(after) }, { merge: true });
    return after;
  });
  if (store === openStore()) CONFIG_PRINTERS.value = changed;
}
