import { serverTimestamp, updateDoc } from 'firebase/firestore';
import { auth } from '../ground/cloud';
import { hide, show } from '../ground/page';
import { isSaved } from '../ground/writing';
import { whileButtonWorks } from '../shell/busy-button';
import { showFailure } from '../shell/dialogs';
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
  if (!email) return;
  await whileButtonWorks('btn-privacy-accept', text('js_salvataggio'), async () => {
    const write = updateDoc(roleRecord(email), { privacyAccepted: true, privacyDate: serverTimestamp() });
    if (!(await isSaved(write, (error) => showFailure(text('js_errore_salvataggio'), error)))) return;
    hide('privacy-modal');
    location.reload();
  });
}
