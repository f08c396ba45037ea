import { inMemoryPersistence, setPersistence, signInWithEmailAndPassword } from 'firebase/auth';
import { element, field, isDisplayed, show } from '../ground/page';
import { auth, settings } from '../ground/project';
import { inTime, isLocalWriteError, isStorageTimeout, NoAnswer } from '../ground/timeouts';
import { linguaAttuale, loadTable, spoken, text } from '../shell/dictionary';
import { isKiosk, toggleKioskMode } from '../shell/kiosk';
import { applicaTraduzioni, startLanguage } from '../shell/language';
import { takePictureDown } from './first-screen';
import { supportLetter } from './support';
import { showUnsentRecords } from './unsent-records';

/** Resolves once the texts of the device's language have loaded. The sign-in card already works before that. */
let textsLoaded: Promise<void>;

/** Connects the sign-in card. After a successful sign-in, the application continues with `accountChanged`. */
export async function startSignInCard() {
  element('login-form')?.addEventListener('submit', signIn);
  element('btn-toggle-password')?.addEventListener('click', togglePassword);

  const kiosk = element<HTMLInputElement>('login-kiosk-toggle');
  if (kiosk) {
    kiosk.checked = isKiosk();
    kiosk.addEventListener('change', () => toggleKioskMode(kiosk.checked));
  }

  for (const choice of languageChoices())
    choice.addEventListener('click', () => applicaTraduzioni(choice.lang).then(markLanguage));
  offerSupport();
  showUnsentRecords();
  // Enable the sign-in button now: the page already has Italian texts, and need not wait for another language.
  element<HTMLButtonElement>('btn-login')!.disabled = false;

  // If the chosen language cannot be loaded, load the Italian texts: the page itself contains only some of them, and
  // the others would be empty.
  textsLoaded = startLanguage().then(() => loadTable(linguaAttuale));
  await textsLoaded;
  markLanguage();
}

const languageChoices = () => document.querySelectorAll<HTMLElement>('.signin-languages > button');

function markLanguage() {
  for (const choice of languageChoices())
    choice.setAttribute('aria-pressed', String(choice.lang === linguaAttuale));
}

function offerSupport() {
  if (!settings.support) return;
  for (const link of document.querySelectorAll<HTMLAnchorElement>('.support-link')) {
    link.href = supportLetter(link.dataset.subject!);
    link.classList.remove('hidden');
  }
}

/** Whether the user is signing in. Filled fields alone do not prove it: the browser may have filled them in. */
export const isSigningIn = () =>
  isDisplayed('login-card') &&
  // While the sign-in is running, the button is disabled and loses the focus.
  (element('login-form')!.contains(document.activeElement) || element('btn-login')!.ariaBusy === 'true') &&
  [field('email'), field('password')].some(({ value }) => value !== '');

async function signIn() {
  const button = element<HTMLButtonElement>('btn-login')!;
  const error = element('login-error')!;
  error.textContent = '';
  button.disabled = true;
  button.ariaBusy = 'true';
  const progressShown = textsLoaded.then(() => {
    button.textContent = text('js_accesso_login');
  });
  try {
    // The sign-in package would wait half a minute for a silent server. A later answer still signs the user in.
    const ask = () => inTime(signInWithEmailAndPassword(auth, field('email').value, field('password').value));
    await ask().catch(async (error) => {
      // On a full device, keep the sign-in in memory.
      if (isLocalWriteError(error)) await setPersistence(auth, inMemoryPersistence);
      else if (!isStorageTimeout(error)) throw error;
      await ask();
    });
    // After a successful sign-in, the button stays busy until the application hides this card. The application may
    // still be loading.
  } catch (reason) {
    await progressShown;
    error.textContent = text('js_errore') + explain(reason as Error & { code?: string });
    button.textContent = text('btn_accedi');
    button.disabled = false;
    button.ariaBusy = null;
  }
}

/**
 * Tells the user that the application has not loaded completely, and offers a reload. Without one, most browsers do not
 * request a failed module again.
 */
export function offerReload() {
  takePictureDown();
  const again = document.createElement('button');
  again.type = 'button';
  again.className = 'btn';
  again.textContent = spoken('RIPROVA', 'TRY AGAIN');
  again.addEventListener('click', () => location.reload());
  element('btn-login')?.replaceWith(again);
  element('login-error')!.textContent = spoken(
    "L'applicazione non si è caricata del tutto. Controlla la rete e riprova.",
    'The application has not loaded completely. Check the network and try again.',
  );
}

/** Explains an error of the sign-in service to the user. Its own messages are for developers. */
function explain(reason: Error & { code?: string }): string {
  switch (reason instanceof NoAnswer ? 'auth/network-request-failed' : reason.code) {
    case 'auth/invalid-credential':
    case 'auth/invalid-email':
    case 'auth/user-not-found':
    case 'auth/wrong-password':
      return spoken(
        'email o password non corretti. Controlla e riprova.',
        'wrong email or password. Check them and try again.',
      );
    case 'auth/too-many-requests':
      return spoken(
        'troppi tentativi. Aspetta qualche minuto e riprova.',
        'too many attempts. Wait a few minutes and try again.',
      );
    case 'auth/network-request-failed':
      return spoken(
        'nessuna connessione. Controlla la rete e riprova.',
        'no connection. Check the network and try again.',
      );
    case 'auth/user-disabled':
      return spoken(
        'questo account è disattivato. Rivolgiti al tuo responsabile.',
        'this account is disabled. Please ask your manager.',
      );
    default:
      return reason.message;
  }
}

/** Shows the typed password, or hides it again. */
function togglePassword() {
  const password = field('password');
  const readable = password.type === 'password';
  password.type = readable ? 'text' : 'password';
  show('icon-eye-open', !readable);
  show('icon-eye-closed', readable);
  element('btn-toggle-password')?.setAttribute('aria-pressed', String(readable));
}
