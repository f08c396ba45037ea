import { html, render } from 'lit-html';
import { element, field, isDisplayed } from '../ground/page';
import { readOnServer } from '../ground/reading';
import { reasonOf } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { impersonate, leaveImpersonation, wayBackLabel } from '../shell/impersonation';
import { accountEmail, roleRecord } from '../shell/role-record';

/** Reloads the page as another user: the given one, or the one typed into the console. */
export async function activateGhostMode(email?: string) {
  const target = email ?? accountEmail(field('ghost-email').value);
  if (!target) {
    alert(text('js_ins_email_utente'));
    return;
  }
  const panel = element('haccp-tech-panel')!;
  panel.classList.add('busy');
  const problem = await problemWith(target);
  panel.classList.remove('busy');
  if (problem) {
    alert(problem);
    return;
  }
  impersonate(target);
  render(
    html`<section class="ghost-start" role="status">
      <h1>👻 ${text('js_ghosting_avviato')}</h1>
      <p>${text('js_riavvio_nei_panni')} <strong>${target}</strong></p>
    </section>`,
    panel,
  );
  setTimeout(() => location.reload(), 500);
}

async function problemWith(email: string) {
  try {
    const known = (await readOnServer(roleRecord(email))).exists();
    return known ? null : text('js_utente_non_trovato');
  } catch (error) {
    return `${text('js_errore')}${reasonOf(error as Error)}`;
  }
}

/** Adds the button that ends the impersonation. */
export function showExitGhostButton() {
  element('exit-ghost-btn')?.remove();
  const button = document.createElement('button');
  button.id = 'exit-ghost-btn';
  button.type = 'button';
  button.className = 'btn';
  button.textContent = wayBackLabel();
  button.onclick = leaveImpersonation;
  // Maintenance workers have no sidebar with a logout button: put the button onto the page itself.
  if (isDisplayed('logout-btn')) element('logout-btn')!.before(button);
  else document.body.append(button);
}
