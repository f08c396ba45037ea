import { signOut } from 'firebase/auth';
import { waitForPendingWrites } from 'firebase/firestore';
import { html, nothing } from 'lit-html';
import { auth, reloadWhenReachable } from '../ground/cloud';
import { db } from '../ground/database';
import { deleteCache, isInMemory } from '../ground/full-device';
import { clearAllListeners } from '../ground/listeners';
import { clearPendingMark, usersWithPendingWrites } from '../ground/pending-writes';
import { readOnServer } from '../ground/reading';
import { isLocalWriteError, isStorageTimeout, pause } from '../ground/timeouts';
import { freeReserve } from '../ground/webkit';
import { showCustomConfirm, showFailure, whileBusy } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
import { countPhotosLeft } from '../shell/offline-photo-record';
import { sendLeftPhotos } from '../shell/offline-photos';
import { roleRecord } from '../shell/role-record';
import { forgetUpdateAttempt } from '../shell/versions';
import { markUnsentRecords } from './unsent-records';

/** Maximum wait for each step of a sign-out, in ms: sending data, checking the server, and freeing space. */
const MAX_WAIT = 3000;

/** Signs out. Only asks for a confirmation if something would be left unsent, or if the server is silent. */
export async function eseguiLogout() {
  if (!(await maySignOut())) return;
  forgetUpdateAttempt();
  // If the sign-out fails, keep the listeners: the user can go on working.
  await forgetAccount().then(clearAllListeners, tellOfFailure);
}

/**
 * Signs out. If the device is too full for that, frees the reserved space, and then deletes the cache if no writes are
 * pending.
 */
export async function forgetAccount() {
  for (const makeRoom of usersWithPendingWrites().length ? [freeReserve] : [freeReserve, deleteCache]) {
    try {
      return await signOut(auth);
    } catch (error) {
      if (isStorageTimeout(error as Error)) continue;
      if (!isLocalWriteError(error as Error)) throw error;
    }
    await Promise.race([makeRoom(), pause(MAX_WAIT)]);
  }
  await signOut(auth);
}

/** Asks for a confirmation, and then signs out. */
export async function logout() {
  const sure = await showCustomConfirm(text('js_conferma_logout_msg'), text('js_conferma_uscita'));
  if (sure && (await maySignOut())) await forgetAccount().catch(tellOfFailure);
}

async function tellOfFailure(error: unknown) {
  await showFailure(text('js_errore_uscita'), error, text('js_errore_critico'));
  // On a full device, the cache may have been deleted to make room, so reload.
  if (isLocalWriteError(error as Error)) await reloadWhenReachable();
}

/**
 * Waits a moment until unsent data is sent. If some is left, or if the server is silent, asks the user whether to sign
 * out.
 */
async function maySignOut(): Promise<boolean> {
  const sending = spoken(html`Invio degli ultimi dati...`, html`Sending the latest data...`);
  const unsent = spoken('Dati non ancora inviati', 'Data not sent yet');
  const standing = Promise.all([whatIsLeft(), canSignInAgain()]);
  const [left, hasWayBack] = await whileBusy(standing, sending, unsent, '📤');
  if (!left && hasWayBack) return true;
  return showCustomConfirm(
    html`<div class="stack">${left ? (isInMemory() ? isLost(left) : staysHere(left)) : nothing} ${hasWayBack ? nothing : noWayBack()}</div>`,
    left ? unsent : spoken('Nessuna connessione', 'No connection'),
    left ? '📤' : '📵',
    spoken('Esci comunque', 'Log out anyway'),
  );
}

const staysHere = (left: string) =>
  spoken(
    html`<p>
      Non ancora arrivato al server: <b>${left}</b>.<br /><br />
      Se esci adesso <b>resta su questo dispositivo</b> e partirà solo quando accederai di nuovo qui.
    </p>`,
    html`<p>
      Not at the server yet: <b>${left}</b>.<br /><br />
      If you log out now it <b>stays on this device</b> and is sent only when you log in here again.
    </p>`,
  );

/** A page without a cache stores no pending writes, so signing out would lose them. */
const isLost = (left: string) =>
  spoken(
    html`<p>Non ancora arrivato al server: <b>${left}</b>.<br /><br />Se esci adesso <b>va perso</b>: la memoria è piena.</p>`,
    html`<p>Not at the server yet: <b>${left}</b>.<br /><br />If you log out now it <b>is lost</b>: the storage is full.</p>`,
  );

const noWayBack = () =>
  spoken(
    html`<p>Senza rete <b>nessuno può accedere</b>: se esci adesso, qui non si lavora più finché la rete non torna.</p>`,
    html`<p>Without a network <b>nobody can log in</b>: if you log out now, no work is possible here until it is back.</p>`,
  );

/**
 * Resolves to `false` after the timeout. Time that the device has slept does not count, or the timeout would come
 * before any answer.
 */
const falseAfterMaxWait = async () => {
  for (let waited = 0; waited < MAX_WAIT; waited += 500) await pause(500);
  return false;
};

/** Whether the server answers: without it, nobody can sign in. */
const canSignInAgain = () =>
  Promise.race([
    readOnServer(roleRecord(auth.currentUser?.email ?? '-')).then(
      () => true,
      () => false,
    ),
    falseAfterMaxWait(),
  ]);

async function whatIsLeft(): Promise<string> {
  const tooLong = falseAfterMaxWait().then(() => true);
  const [recordsLeft] = await Promise.all([
    Promise.race([waitForPendingWrites(db).then(() => false), tooLong]),
    Promise.race([sendLeftPhotos(), tooLong]),
  ]);
  // Ignore unsent photos here: they are also sent when another user signs in.
  markUnsentRecords(auth.currentUser?.email ?? '', recordsLeft && !isInMemory());
  if (!recordsLeft) clearPendingMark();
  const photos = await countPhotosLeft().catch(() => 0);
  return [
    ...(recordsLeft ? [spoken('alcuni dati che hai inserito', 'some of the data you entered')] : []),
    ...(photos ? [spoken(`${photos} foto`, `${photos} ${photos === 1 ? 'photo' : 'photos'}`)] : []),
  ].join(', ');
}
