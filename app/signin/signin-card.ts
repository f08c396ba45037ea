import { signInWithEmailAndPassword } from 'firebase/auth';
import { auth, settings } from '../ground/cloud';
import { element, show } from '../ground/page';
import { linguaAttuale, type TextKey, text } from '../shell/dictionary';
import { isKiosk, toggleKioskMode } from '../shell/kiosk';
import { applicaTraduzioni, startLanguage } from '../shell/language';
import { supportLetter } from './support';

/** Connects the sign-in card. What follows a successful sign-in is up to whoever follows the account. */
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

  await startLanguage();
  markLanguage();
  element<HTMLButtonElement>('btn-login')!.disabled = false;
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

async function signIn(event: Event) {
  event.preventDefault();
  const button = element<HTMLButtonElement>('btn-login')!;
  const error = element('login-error')!;
  error.textContent = '';
  button.textContent = text('js_accesso_login');
  button.disabled = true;
  try {
    await signInWithEmailAndPassword(
      auth,
      element<HTMLInputElement>('email')!.value,
      element<HTMLInputElement>('password')!.value,
    );
  } catch (reason) {
    error.textContent = text('js_errore') + explain(reason as Error & { code?: string });
  }
  button.textContent = text('btn_accedi');
  button.disabled = false;
}

/** The usual refusals of the sign-in service, by the key of a sentence that helps. */
const REFUSALS: Record<string, TextKey> = {
  'auth/invalid-credential': 'login_err_credenziali',
  'auth/invalid-email': 'login_err_credenziali',
  'auth/user-not-found': 'login_err_credenziali',
  'auth/wrong-password': 'login_err_credenziali',
  'auth/too-many-requests': 'login_err_tentativi',
  'auth/network-request-failed': 'login_err_rete',
  'auth/user-disabled': 'login_err_disabilitato',
};

function explain(reason: Error & { code?: string }) {
  const key = REFUSALS[reason.code ?? ''];
  return key ? text(key) : reason.message;
}

/** Shows the typed password, or hides it again. */
function togglePassword() {
  const field = element<HTMLInputElement>('password')!;
  const readable = field.type === 'password';
  field.type = readable ? 'text' : 'password';
  show('icon-eye-open', !readable);
  show('icon-eye-closed', readable);
  element('btn-toggle-password')?.setAttribute('aria-pressed', String(readable));
}
