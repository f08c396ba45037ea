import { signInWithEmailAndPassword, signOut } from 'firebase/auth';
import { auth, connectCloud, settings } from './ground/cloud';
import { watchServer } from './ground/connection';
import { loadSettings } from './ground/settings';
import { watchConnection } from './shell/connection-badge';
import { startLanguage } from './shell/language';
import { initSystemControl } from './shell/system-status';
import { registerWorker } from './shell/worker-registration';

connectCloud(await loadSettings());
if (settings.own) watchServer();
watchConnection();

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
element('logout-btn').addEventListener('click', () => signOut(auth).then(() => location.reload()));

await startLanguage();
initSystemControl();
const { startApplication } = await import('./application');
startApplication();
registerWorker();
