import { follow } from '../ground/listeners';
import { readSoon } from '../ground/reading';
import { openStore, perStore } from '../ground/state';
import { changeOnServer } from '../ground/writing';
import { type Category, changeableMenu, menuFrom } from '../ordering/menu';
import { storeConfig } from '../stores/store-record';
import { rejectDuplicateFormulas } from './changes';

interface StoredMenu {
  menu: Category[];
}

/**
 * Returns the changed menu. The menu that it receives may be newer than the one that the user saw: categories and
 * dishes may have moved.
 */
export type MenuChange = (menu: Category[]) => Category[];

/** The open store's menu. It must not be changed until `isMenuRead`. */
export const CONFIG_MENU = perStore<Category[]>(() => []);
export const isMenuRead = perStore(() => false);

export const menuOf = (store: string) => storeConfig<StoredMenu>(store, 'comande_menu');

/** The stored menu as last known, without changes that are still being saved. */
const serverMenu = perStore<Category[]>(() => []);

/** How many changes of the menu are being saved. The count starts anew whenever a store is opened. */
const pendingChanges = perStore(() => ({ changes: 0 }));

/** Listens to the open store's menu. Screens subscribe with `CONFIG_MENU.whenSet`. */
export function caricaConfigMenu() {
  const store = openStore();
  if (!store) return;
  follow('unsubscribeMenu', menuOf(store), (stored) => {
    isMenuRead.value = true;
    serverMenu.value = menuFrom(stored.data()?.menu);
    if (!pendingChanges.value.changes) CONFIG_MENU.value = serverMenu.value;
  });
}

/** The open store's menu. If the listener has not received it yet, it is read directly. */
export const knownMenu = async (store: string): Promise<Category[]> =>
  isMenuRead.value ? CONFIG_MENU.value : menuFrom((await readSoon(menuOf(store))).data()?.menu);

/**
 * Changes the stored menu in a transaction: colleagues may edit the menu, the kitchen mark a dish as sold out, and
 * orders lower the stock at the same time.
 */
const changeMenu = (store: string, change: MenuChange) =>
  changeOnServer(async (transaction) => {
    const record = menuOf(store);
    const { menu: before, storedAs } = changeableMenu((await transaction.get(record)).data()?.menu);
    const after = change(before);
    transaction.set(record, { menu: storedAs(after) }, { merge: true });
    return { before, after };
  });

let saving: Promise<unknown> = Promise.resolve();

/** Changes the open store's menu: at once on the screen, then on the server. A change that fails disappears again. */
export async function editMenu(store: string, wanted: MenuChange) {
  const change: MenuChange = (menu) => rejectDuplicateFormulas(menu, wanted(menu));
  CONFIG_MENU.value = change(CONFIG_MENU.value);
  const ownChanges = pendingChanges.value;
  ownChanges.changes++;
  const thisChange = saving.then(() => changeMenu(store, change));
  saving = thisChange.catch(() => {});
  try {
    const { before, after } = await thisChange;
    // The listener may already have delivered a newer menu: do not replace that.
    if (ownChanges === pendingChanges.value && isSame(serverMenu.value, before)) serverMenu.value = after;
  } finally {
    ownChanges.changes--;
    if (!ownChanges.changes && ownChanges === pendingChanges.value) CONFIG_MENU.value = serverMenu.value;
  }
}

const isSame = (menu: Category[], other: Category[]) => JSON.stringify(menu) === JSON.stringify(other);
