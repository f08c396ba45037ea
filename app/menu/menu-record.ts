import { follow } from '../ground/listeners';
import { readSoon } from '../ground/reading';
import { openStore, perStore } from '../ground/state';
import { changeOnServer } from '../ground/writing';
import { type Category, changeableMenu, menuFrom } from '../ordering/menu';
import { storeConfig } from '../stores/store-record';
import { withoutTwins } from './changes';

/** What a store sells. */
interface StoredMenu {
  menu: Category[];
}

/** Finds by name and identifier what it means, and throws where that is gone. */
export type MenuChange = (menu: Category[]) => Category[];

/** The open store's menu, and whether it has been read: before that nobody may change it. */
export const CONFIG_MENU = perStore<Category[]>(() => []);
export const isMenuRead = perStore(() => false);

export const menuOf = (store: string) => storeConfig<StoredMenu>(store, 'comande_menu');

/** What the server has said last. */
const latest = perStore<Category[]>(() => []);

/** How many changes of somebody who edits the menu are on their way there. Those of a store that was left do not count. */
const onTheirWay = perStore(() => ({ changes: 0 }));

/** Follows the menu of the open store. What shows it says so with `CONFIG_MENU.whenSet`. */
export function caricaConfigMenu() {
  const store = openStore();
  if (!store) return;
  follow('unsubscribeMenu', menuOf(store), (stored) => {
    isMenuRead.value = true;
    latest.value = menuFrom(stored.data()?.menu);
    if (!onTheirWay.value.changes) CONFIG_MENU.value = latest.value;
  });
}

/** The menu of the open store, also while it is still on its way to a screen that has just been opened. */
export const knownMenu = async (store: string): Promise<Category[]> =>
  isMenuRead.value ? CONFIG_MENU.value : menuFrom((await readSoon(menuOf(store))).data()?.menu);

/** Changes the menu as the server has it now: two people edit it while the kitchen blocks a dish and guests lower the stock. */
const changeMenu = (store: string, change: MenuChange) =>
  changeOnServer(async (transaction) => {
    const record = menuOf(store);
    const { menu: before, storedAs } = changeableMenu((await transaction.get(record)).data()?.menu);
    const after = change(before);
    transaction.set(record, { menu: storedAs(after) }, { merge: true });
    return { before, after };
  });

let saving: Promise<unknown> = Promise.resolve();

/**
 * Changes the open store's menu for whoever edits it: at once on the screen, and one change after the other on the
 * server. After a failure the screen shows again what is stored.
 */
export async function editMenu(store: string, wanted: MenuChange) {
  const change: MenuChange = (menu) => withoutTwins(menu, wanted(menu));
  CONFIG_MENU.value = change(CONFIG_MENU.value);
  const own = onTheirWay.value;
  own.changes++;
  const mine = saving.then(() => changeMenu(store, change));
  saving = mine.catch(() => {});
  try {
    const { before, after } = await mine;
    // Where the server has said more since, that counts.
    if (own === onTheirWay.value && isSame(latest.value, before)) latest.value = after;
  } finally {
    own.changes--;
    if (!own.changes && own === onTheirWay.value) CONFIG_MENU.value = latest.value;
  }
}

const isSame = (menu: Category[], other: Category[]) => JSON.stringify(menu) === JSON.stringify(other);
