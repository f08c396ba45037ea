import { openStore } from '../ground/state';
import { type Message, showFailure, showPassingAlert } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';
import { CONFIG_MENU, editMenu, isMenuRead, type MenuChange } from './menu-record';

/** The menu as somebody has changed it from outside. One that has not been read yet is not empty. */
function asItStands() {
  if (!isMenuRead.value) throw new Error('the menu has not been read yet');
  return CONFIG_MENU.value;
}

/**
 * Saves a change of the open store's menu, and says whether it has arrived. The screen shows it at once. Called from outside
 * without a change, it saves the whole menu.
 */
export async function saveMenuConfigToDB(change: MenuChange = asItStands): Promise<boolean> {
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

/** The same, and tells once it has arrived. */
export async function saveAndTell(change: MenuChange, told: Message, title: string, icon: string) {
  const isSaved = await saveMenuConfigToDB(change);
  if (isSaved) showPassingAlert(told, title, icon);
  return isSaved;
}
