import { html } from 'lit-html';
import { showCustomAlert, whileBusy } from '../shell/dialogs';
import { type Text, text } from '../shell/dictionary';
import { askPassword, verifyPassword } from '../shell/password-dialog';

interface Words {
  title: string;
  question: Text;
  success: Text;
  failure: Text;
}

/** Removes a document that an inspector may ask for, after the user has entered their own password. */
export async function removeWithPassword(remove: () => Promise<void>, words: Words) {
  const { title, question, success, failure } = words;
  const message = html`${question}`;
  const password = await askPassword({
    name: 'pest-del',
    title,
    message,
    confirm: text('js_ok_btn'),
    insists: true,
  });
  if (password === null) return;
  try {
    await whileBusy(verifyPassword(password).then(remove), text('js_verifica'), title);
  } catch (error) {
    console.warn(error);
    return showCustomAlert(failure, text('js_accesso_negato'), '⛔');
  }
  await showCustomAlert(success, text('js_info'), '✅');
}
