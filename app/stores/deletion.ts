import { html } from 'lit-html';
import { auth } from '../ground/cloud';
import { clearAllListeners } from '../ground/listeners';
import { operations } from '../ground/operations';
import { state } from '../ground/state';
import { showCustomAlert, showCustomConfirm, showFailure, whileBusy } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { askPassword, isWrongPassword, verifyPassword } from '../shell/password-dialog';
import { deleteStore } from './store-record';

/** Deletes a store with its configuration. The user has to confirm it, and to type the password. */
export async function deleteLocale(store: string) {
  if (!auth.currentUser) return;
  if (!navigator.onLine) return showCustomAlert(text('js_err_offline'));
  if (!(await isSure(store))) return;
  const password = await askPassword({
    name: 'del',
    title: text('js_sicurezza_sa'),
    message: html`${text('js_auth_del_msg')} <strong>${store}</strong>, ${text('js_auth_del_pass')}`,
    placeholder: text('js_tua_pass'),
    confirm: text('js_elimina_store'),
  });
  if (password === null) {
    await showCustomAlert(html`❌ ${text('js_del_annullata')}`, spoken('Annullato', 'Cancelled'));
    return;
  }
  try {
    const deleting = spoken(html`Eliminazione in corso...`, html`Deleting...`);
    await whileBusy(confirmedDeletion(store, password), deleting, text('js_sicurezza_sa'));
    await showCustomAlert(
      html`🗑️ ${text('js_store')} "${store}" ${text('js_del_successo')}`,
      text('js_operazione_ok'),
      '✅',
    );
    operations.loadAdminLocalesList();
  } catch (error) {
    if (isWrongPassword(error))
      await showCustomAlert(html`❌ ${text('js_pass_errata')}`, text('js_accesso_negato'), '⛔');
    else await showFailure(text('js_err_del_gen'), error, text('js_err_critico'), '❌');
  }
}

async function confirmedDeletion(store: string, password: string) {
  await verifyPassword(password);
  // Stop the listeners of the configuration screen: one of them would create a deleted document again.
  if (state.CURRENT_LOCALE === store) clearAllListeners();
  await deleteStore(store);
}

const isSure = (store: string) =>
  showCustomConfirm(
    html`
      ⚠️ <strong>${text('js_warn_del_store')}</strong><br /><br />
      ${text('js_msg_del_def')} <strong>"${store}"</strong>.<br /><br />
      ${text('js_msg_del_conf')}
    `,
    text('js_zona_pericolo'),
    '⚠️',
  );
