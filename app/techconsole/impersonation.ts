import { doc, getDoc } from 'firebase/firestore';
import { html, render } from 'lit-html';
import { db } from '../ground/cloud';
import { text } from '../shell/dictionary';
import { endImpersonation, impersonate } from '../shell/impersonation';

/** Starts the page again as another account: the given one, or the one typed into the console. */
export async function activateGhostMode(email?: string) {
  const target = email ?? (document.getElementById('ghost-email') as HTMLInputElement).value.trim();
  if (!target) {
    alert(text('js_ins_email_utente', "Inserisci l'email dell'utente."));
    return;
  }
  const panel = document.getElementById('haccp-tech-panel')!;
  panel.classList.add('busy');
  try {
    if (!(await getDoc(doc(db, 'ruoli_utenti', target))).exists()) {
      panel.classList.remove('busy');
      alert(text('js_utente_non_trovato', 'Utente non trovato nel database.'));
      return;
    }
  } catch (error) {
    alert(`${text('js_errore', 'Errore: ')}${(error as Error).message}`);
    panel.classList.remove('busy');
    return;
  }
  impersonate(target);
  panel.classList.remove('busy');
  panel.replaceChildren();
  render(
    html`<section class="ghost-start" role="status">
      <h1>👻 ${text('js_ghosting_avviato', 'GHOSTING AVVIATO...')}</h1>
      <p>${text('js_riavvio_nei_panni', 'Riavvio in corso nei panni di')} <strong>${target}</strong></p>
    </section>`,
    panel,
  );
  setTimeout(() => location.reload(), 500);
}

/** Adds the way back to the technician's own page, beside the sign-out. */
export function showExitGhostButton() {
  document.getElementById('exit-ghost-btn')?.remove();
  const button = document.createElement('button');
  button.id = 'exit-ghost-btn';
  button.type = 'button';
  button.className = 'btn';
  button.textContent = `👻 ${text('js_esci_ghost', 'ESCI GHOST')}`;
  button.onclick = () => {
    if (!confirm(text('js_torna_modalita_tech', 'Tornare alla modalità Tech?'))) return;
    endImpersonation();
    location.reload();
  };
  const signOut = document.getElementById('logout-btn');
  if (signOut) signOut.before(button);
  else document.body.append(button);
}
