/*
 * Deletes a single safety entry, or a paper of the whole company, once the user has confirmed, and
 * makes the button that list rows use for it.
 */
import { workingStore } from '../ground/state';
import { showCustomConfirm, showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import { groupSafetyPapers, removePaper } from './paper-record';
import { removeFromList, type SafetyList } from './safety-record';

/** Deletes an entry of a store's safety lists, or a paper of the whole company. */
export async function deleteSicurezzaDoc(list: SafetyList, id: string, path?: string, ofGroup = false) {
  // Read before the question is asked, so a change of store while the dialog is open does not
  // redirect the deletion.
  const store = workingStore();
  const question = text(ofGroup ? 'js_sic_conf_elimina_glob' : 'js_sic_conf_elimina_loc');
  if (!(await showCustomConfirm(question, text('js_conferma_eliminazione_tit'), '🗑️'))) return;
  await save({
    write: async () => {
      if (ofGroup) await removePaper(groupSafetyPapers(), id, path);
      else if (store) await removeFromList(store, list, id, path);
    },
    failed: (error) => showFailure(text('js_errore'), error),
  });
}

/**
 * Leaves `ofGroup` at false, so this button acts on the working store's lists and not on company
 * papers.
 */
export const deleteButton = (list: SafetyList, entry: { id: string; file_path?: string }, name: string) =>
  rowButton('🗑️', text('js_elimina_btn'), name, () => deleteSicurezzaDoc(list, entry.id, entry.file_path));
