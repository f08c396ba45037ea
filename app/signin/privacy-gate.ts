import { auth } from '../ground/cloud';
import { hide, show } from '../ground/page';
import { showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { acceptPrivacyText } from '../shell/role-record';
import { save } from '../shell/saving';
import { openSheet } from '../shell/sheets';

/**
 * Shows the privacy text: to read it, with a way to close it, or to accept it. Who does not accept signs out, and leaves
 * a shared tablet to the next.
 */
export function openPrivacyModal(toAccept = false) {
  openSheet('privacy-modal');
  show('btn-privacy-accept', toAccept);
  show('btn-privacy-leave', toAccept);
  show('btn-privacy-close', !toAccept);
  show('privacy-close-x', !toAccept);
}

/** Records that the signed-in user accepts the privacy text, and starts again: the gate is open then. */
export async function acceptPrivacy() {
  const email = auth.currentUser?.email;
  if (!email) return;
  const accepted = await save({
    button: 'btn-privacy-accept',
    says: text('js_salvataggio'),
    write: () => acceptPrivacyText(email),
    failed: (error) => showFailure(text('js_errore_salvataggio'), error),
  });
  if (!accepted) return;
  hide('privacy-modal');
  location.reload();
}
