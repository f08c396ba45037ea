import { auth } from '../ground/cloud';
import { hide, show } from '../ground/page';
import { showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { acceptPrivacyText } from '../shell/role-record';
import { save } from '../shell/saving';
import { openSheet } from '../shell/sheets';

/** Shows the privacy text, to read or, with `toAccept`, to accept. A user who does not accept can only sign out. */
export function openPrivacyModal(toAccept = false) {
  openSheet('privacy-modal');
  show('btn-privacy-accept', toAccept);
  show('btn-privacy-leave', toAccept);
  show('btn-privacy-close', !toAccept);
  show('privacy-close-x', !toAccept);
}

/** Saves that the signed-in user accepts the privacy text, and reloads the page, which lets them in now. */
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
