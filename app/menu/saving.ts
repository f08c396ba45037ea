import { html } from 'lit-html';
import { openStore } from '../ground/state';
import { showFailure, showPassingAlert } from '../shell/dialogs';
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
    showFailure('Errore di salvataggio del menu. ', error, 'Errore');
    return false;
  }
}

/** The same, and tells once it has arrived. */
export async function saveAndTell(change: MenuChange, told: string, title: string, icon: string) {
  const isSaved = await saveMenuConfigToDB(change);
  if (isSaved) showPassingAlert(html`${told}`, title, icon);
  return isSaved;
}
