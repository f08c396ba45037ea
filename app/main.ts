import { onAuthStateChanged, signInWithEmailAndPassword, signOut } from 'firebase/auth';
import { auth, connectCloud, settings } from './ground/cloud';
import { watchServer } from './ground/connection';
import { loadSettings } from './ground/settings';
import { registerWorker } from './shell/worker-registration';

connectCloud(await loadSettings());
if (settings.own) watchServer();

const element = <T extends HTMLElement>(id: string) => document.getElementById(id) as T;

element<HTMLFormElement>('login-form').addEventListener('submit', async (event) => {
  event.preventDefault();
  const error = element('login-error');
  error.textContent = '';
  try {
    await signInWithEmailAndPassword(
      auth,
      element<HTMLInputElement>('email').value,
      element<HTMLInputElement>('password').value,
    );
  } catch (reason) {
    error.textContent = `Errore: ${(reason as Error).message}`;
  }
});
element('logout-btn').addEventListener('click', () => signOut(auth));

onAuthStateChanged(auth, (account) => {
  element('login-card').classList.toggle('hidden', Boolean(account));
  element('app').classList.toggle('hidden', !account);
  element('user-chip').textContent = account?.email ?? '';
});

registerWorker();
