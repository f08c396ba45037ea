import { openStore } from '../ground/state';
import { type Message, showFailure, showPassingAlert } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';
import { CONFIG_MENU, editMenu, isMenuRead, type MenuChange } from './menu-record';

/**
 * The menu in the global `CONFIG_MENU`, which code outside our modules can set. Throws if the menu has not been read
 * yet: saving would empty it.
 */
function currentMenu() {
  if (!isMenuRead.value) throw new Error('the menu has not been read yet');
  return CONFIG_MENU.value;
}

/** Saves a change of the open store's menu, and returns whether it was stored. By default, saves `CONFIG_MENU`. */
export async function saveMenuConfigToDB(change: MenuChange = currentMenu): Promise<boolean> {
  const store = openStore();
  if (!store) return false;
  try {
    await editMenu(store, change);
    return true;
  } catch (error) {
    console.warn('Errore salvataggio menu:', error);
    showFailure(
      spoken('Errore di salvataggio del menu. ', 'The menu could not be saved. '),
      error,
      spoken('Errore', 'Error'),
    );
    return false;
  }
}

/** Saves a change, and confirms success. */
export async function saveAndTell(change: MenuChange, told: Message, title: string, icon: string) {
  const isSaved = await saveMenuConfigToDB(change);
  if (isSaved) showPassingAlert(told, title, icon);
  return isSaved;
}
