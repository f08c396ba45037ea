import { html, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { readMany } from '../ground/bulk';
import { followAlways } from '../ground/listeners';
import { element } from '../ground/page';
import { auth, settings } from '../ground/project';
import { may } from '../ground/rights';
import { showCustomAlert, showCustomConfirm } from '../shell/dialogs';
import { label, richText, spoken, text } from '../shell/dictionary';
import { assignedStores, type RoleRecord, revokeRights, roleRecords } from '../shell/role-record';
import { rowButton } from '../shell/row-button';
import { save } from '../shell/saving';
import { openAdminUserDocs } from './documents-dialog';
import { isTurnedAway } from './roles';
import { editUser } from './user-form';

export const userList = html`
  <section class="stack">
    <h3>${label('opt_utenti_attivi')}</h3>
    <div id="admin-users-list"></div>
  </section>
`;

interface User {
  email: string;
  record: RoleRecord;
}

let followed = false;

/** Lists all users with a role, except technicians. Keeps the list updated until the page is closed. */
export function loadUsersList() {
  if (followed || !may('manageStaff')) return;
  followed = true;
  let known = 0;
  // With a thousand users, the listener first fires after seconds: until then, show the result of a quick read.
  readMany({ from: roleRecords() }).then((read) => {
    if (read.length <= known) return;
    known = read.length;
    showUsers(read.map(({ id, data }) => ({ email: id, record: data })));
  }, console.warn);
  followAlways(
    roleRecords(),
    ({ docs, metadata }) => {
      if (metadata.fromCache && docs.length < known) return;
      known = docs.length;
      showUsers(docs.map((document) => ({ email: document.id, record: document.data() })));
    },
    (error) => {
      console.warn('Users:', error.message);
      followed = false;
    },
  );
}

function showUsers(all: User[]) {
  const users = all.filter(({ email, record }) => record.role !== 'tech' && email !== settings.technician);
  render(
    users.length
      ? html`<ul class="list">${repeat(users, ({ email }) => email, row)}</ul>`
      : html`<p class="empty">${text('js_nessun_utente')}</p>`,
    element('admin-users-list')!,
  );
}

/** Allows a line break before the "@" of a long address. */
const breakBeforeAt = (email: string) =>
  email.split('@').map((part, place) => (place ? html`<wbr />@${part}` : part));

const ICONS: Partial<Record<string, string>> = { superadmin: '👑', admin: '🛠️', lettore: '👀' };

function row({ email, record }: User) {
  const role = record.role ?? 'utente';
  const stores = assignedStores(record).join(', ') || spoken('Nessun Locale', 'No Store');
  return html`
    <li class="staff-user">
      <div>
        <strong>${breakBeforeAt(email)}</strong>
        <span class="staff-rights">
          <span class="chip">${ICONS[role] ?? '👤'} ${role.toUpperCase()}</span>
          ${
            record.notifiche_attive === false
              ? statusIcon('🔕', false, spoken('Notifiche Spente', 'Notifications Off'))
              : statusIcon('🔔', true, spoken('Notifiche Attive', 'Notifications On'))
          }
          ${
            record.chat_globale === false
              ? statusIcon('🌍', false, spoken('Chat Globale Spenta', 'Company Chat Off'))
              : statusIcon('🌍', true, spoken('Chat Globale Attiva', 'Company Chat On'))
          }
          <span class="staff-assigned" title=${stores}>📍 ${stores}</span>
        </span>
      </div>
      <div class="toolbar">
        ${rowButton('📂', spoken('Fascicolo Documenti', 'Documents File'), email, () => openAdminUserDocs(record.uid ?? email, email))}
        ${rowButton('✏️', spoken('Modifica Permessi', 'Edit Permissions'), email, () => editUser(email))}
        ${
          email === auth.currentUser?.email
            ? html`<span class="staff-self muted">(${text('js_tu')})</span>`
            : rowButton('🗑️', text('js_revoca_accesso_titolo'), email, () => deleteUser(email))
        }
      </div>
    </li>
  `;
}

const statusIcon = (icon: string, on: boolean, meaning: string) =>
  html`<span role="img" class=${on ? 'on' : 'off'} title=${meaning} aria-label=${meaning}>${icon}</span>`;

/** Removes a user's role, and with it all rights. The account itself is kept. */
export async function deleteUser(key: string) {
  if (isTurnedAway()) return;
  const title = text('js_revoca_accesso_titolo');
  if (!(await showCustomConfirm(richText('js_revocare_accesso', [key]), title, '🗑️'))) return;
  if (await save({ write: () => revokeRights(key) }))
    await showCustomAlert(text('js_accesso_revocato'), text('js_successo'), '✅');
}
