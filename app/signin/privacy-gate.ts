import { serverTimestamp, updateDoc } from 'firebase/firestore';
import { html } from 'lit-html';
import { auth } from '../ground/cloud';
import { element, hide, show } from '../ground/page';
import { showCustomAlert } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { openSheet } from '../shell/sheets';
import { roleRecord } from '../stores/role-record';

/** Shows the privacy text: to read it, with a way to close it, or to accept it, without one. */
export function openPrivacyModal(toAccept = false) {
  openSheet('privacy-modal');
  show('btn-privacy-accept', toAccept);
  show('btn-privacy-close', !toAccept);
  show('privacy-close-x', !toAccept);
}

/** Records that the signed-in user accepts the privacy text, and starts again: the gate is open then. */
export async function acceptPrivacy() {
  const email = auth.currentUser?.email;
  const button = element<HTMLButtonElement>('btn-privacy-accept');
  if (!email || !button) return;
  const label = button.textContent;
  button.textContent = text('js_salvataggio');
  button.disabled = true;
  try {
    await updateDoc(roleRecord(email), { privacyAccepted: true, privacyDate: serverTimestamp() });
    hide('privacy-modal');
    location.reload();
  } catch (error) {
    const reason = html`${text('js_errore_salvataggio')}${(error as Error).message}`;
    await showCustomAlert(reason, text('js_errore'));
    button.textContent = label;
    button.disabled = false;
  }
}
