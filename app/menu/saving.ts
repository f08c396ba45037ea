import { openStore } from '../ground/state';
import { type Message, showFailure, showPassingAlert } from '../shell/dialogs';
import { spoken } from '../shell/dictionary';
import { editMenu, type MenuChange } from './menu-record';

/** Saves a change of the open store's menu, and says whether it has arrived. The screen shows it at once. */
export async function saveMenuConfigToDB(change: MenuChange): Promise<boolean> {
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
