import { EmailAuthProvider, reauthenticateWithCredential } from 'firebase/auth';
import { html, render, type TemplateResult } from 'lit-html';
import { auth } from '../ground/project';
import { inTime } from '../ground/timeouts';
import { text } from './dictionary';

interface Question {
  /** Prefix for the IDs of the dialog's elements. */
  name: string;
  title: string;
  message: TemplateResult;
  placeholder?: string;
  confirm: string;
  /** If the field is empty, the dialog stays open instead of returning `null`. */
  insists?: boolean;
}

/**
 * Asks the signed-in user for their password before something that cannot be undone. Returns `null` if they cancel, or
 * if they type nothing and `insists` is off.
 */
export function askPassword({
  name,
  title,
  message,
  placeholder = '',
  confirm,
  insists = false,
}: Question): Promise<string | null> {
  const cameFrom = document.activeElement as HTMLElement | null;
  const layer = document.createElement('div');
  layer.className = 'overlay';
  document.body.append(layer);

  return new Promise((settle) => {
    const answer = (password: string | null) => {
      layer.remove();
      cameFrom?.focus();
      settle(password);
    };
    const submit = () => {
      if (field.value || !insists) return answer(field.value || null);
      field.ariaInvalid = 'true';
      field.focus();
    };
    render(
      html`
        <form class="sys-card" role="dialog" aria-modal="true" aria-labelledby="${name}-title" @submit=${submit}>
          <div class="sys-icon" aria-hidden="true">🔑</div>
          <h2 id="${name}-title">${title}</h2>
          <p id="${name}-message">${message}</p>
          <input
            id="${name}-pass-input"
            class="sys-input"
            type="password"
            autocomplete="off"
            placeholder=${placeholder}
            aria-labelledby="${name}-message"
          />
          <div class="sys-actions">
            <button id="${name}-btn-cancel" type="button" class="btn btn-quiet" @click=${() => answer(null)}>
              ${text('js_annulla_btn')}
            </button>
            <button id="${name}-btn-confirm" type="submit" class="btn btn-danger">${confirm}</button>
          </div>
        </form>
      `,
      layer,
    );
    const field = layer.querySelector('input')!;
    field.focus();
  });
}

/** Resolves if this is the signed-in user's password; rejects if it is not, or if the server is silent. */
export async function verifyPassword(password: string) {
  const user = auth.currentUser!;
  await inTime(reauthenticateWithCredential(user, EmailAuthProvider.credential(user.email ?? '', password)));
}

/** The sign-in service has several error codes for a wrong password. */
export const isWrongPassword = (error: unknown) =>
  ['auth/wrong-password', 'auth/invalid-credential', 'auth/invalid-login-credentials'].includes(
    (error as { code?: string }).code ?? '',
  );
