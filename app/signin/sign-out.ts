import { signOut } from 'firebase/auth';
import { waitForPendingWrites } from 'firebase/firestore';
import { html } from 'lit-html';
import { auth, db } from '../ground/cloud';
import { clearAllListeners } from '../ground/listeners';
import { showCustomAlert, showCustomConfirm, whileBusy } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { endImpersonation } from '../shell/impersonation';
import { forgetUpdateAttempt } from '../shell/versions';

/** How long a sign-out waits for records that are still on their way to the server. */
const PATIENCE = 3000;

/** The sidebar's sign-out: at once, unless records would stay behind. */
export async function eseguiLogout() {
  if (!(await maySignOut())) return;
  clearAllListeners();
  endImpersonation();
  forgetUpdateAttempt();
  await signOut(auth);
  location.reload();
}

/** The sign-out that asks first. */
export async function logout() {
  const sure = await showCustomConfirm(text('js_conferma_logout_msg'), text('js_conferma_uscita'));
  if (!sure || !(await maySignOut())) return;
  try {
    await signOut(auth);
    location.reload();
  } catch (error) {
    await showCustomAlert(
      html`${text('js_errore_uscita')}${(error as Error).message}`,
      text('js_errore_critico'),
    );
  }
}

/**
 * Records that have not reached the server are sent only while the person who made them is signed in. They get a
 * moment to arrive; if some are left, that person decides.
 */
async function maySignOut(): Promise<boolean> {
  const sent = waitForPendingWrites(db).then(() => true);
  const patience = new Promise<boolean>((done) => setTimeout(done, PATIENCE, false));
  const title = text('uscita_dati_titolo');
  if (await whileBusy(Promise.race([sent, patience]), text('uscita_dati_invio'), title, '📤')) return true;
  return showCustomConfirm(text('uscita_dati_restano'), title, '📤', text('uscita_dati_esci'));
}
