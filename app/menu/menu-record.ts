import { follow } from '../ground/listeners';
import { openStore, perStore } from '../ground/state';
import { changeOnServer } from '../ground/writing';
import { type Category, menuFrom } from '../ordering/menu';
import { storeConfig } from '../stores/store-record';

/** What a store sells. */
export interface StoredMenu {
  menu: Category[];
}

/** The open store's menu, and whether it has been read: before that nobody may change it. */
export const CONFIG_MENU = perStore<Category[]>(() => []);
export const isMenuRead = perStore(() => false);

export const menuOf = (store: string) => storeConfig<StoredMenu>(store, 'comande_menu');

/** Follows the menu of the open store. What shows it says so with `CONFIG_MENU.whenSet`. */
export function caricaConfigMenu() {
  const store = openStore();
  if (!store) return;
  follow('unsubscribeMenu', menuOf(store), (stored) => {
    isMenuRead.value = true;
    CONFIG_MENU.value = menuFrom(stored.data()?.menu);
  });
}

/**
 * Changes the menu of a store as the server has it now: two people edit it while the kitchen blocks a dish and guests
 * lower the stock. `change` finds by name and identifier what it means, and throws where that is gone.
 */
export const changeMenu = (store: string, change: (menu: Category[]) => Category[]) =>
  changeOnServer(async (transaction) => {
    const record = menuOf(store);
    const stored = await transaction.get(record);
    transaction.set(record, { menu: change(menuFrom(stored.data()?.menu)) });
  });
