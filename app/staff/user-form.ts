import { html } from 'lit-html';
import { goToForm } from '../frame/list-then-form';
import { element, emptyFields, field, show, showStart } from '../ground/page';
import { auth, settings } from '../ground/project';
import { readSoon } from '../ground/reading';
import { may } from '../ground/rights';
import type { Role } from '../ground/state';
import { changesOf } from '../ground/stored';
import { whileButtonWorks } from '../shell/busy-button';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, spoken, spokenLabel, text } from '../shell/dictionary';
import { locked } from '../shell/locked';
import {
  accountEmail,
  assignedStores,
  changeRights,
  grantRights,
  type Rights,
  type RoleRecord,
  roleRecord,
} from '../shell/role-record';
import { save } from '../shell/saving';
import { accountFor } from './new-account';
import { isTurnedAway, OFFERED_ROLES, offeredRole } from './roles';
import {
  couldNotRead,
  ensureBoxesFor,
  storesRead,
  tickedStores,
  tickStores,
  toggleAllLocales,
} from './store-boxes';

/** The form that creates a user, or edits their rights. */
export const userForm = html`
  <form id="user-form" class="card stack" novalidate @submit=${createNewUser}>
    <p class="muted">${label('opt_crea_nuovi_acc')}</p>
    <div class="fields">
      <label class="field">
        ${label('label_email')}
        <input id="new-user-email" type="email" autocomplete="off" autocapitalize="off" data-i18n-placeholder="opt_ph_email" />
      </label>
      <label class="field">
        ${label('label_password')}
        <input id="new-user-pass" type="password" autocomplete="new-password" data-i18n-placeholder="opt_ph_pass" />
      </label>
      <label class="field">
        ${label('opt_ruolo')}
        <select id="new-user-role">
          ${Object.entries(OFFERED_ROLES).map(([role, name]) => html`<option value=${role} data-i18n=${name}></option>`)}
        </select>
      </label>
    </div>

    <fieldset class="stack">
      <label class="switch">
        <strong>🌍 ${label('opt_user_loc_all')}</strong>
        <input id="new-user-loc-all" type="checkbox" @change=${takeAllStores} />
      </label>
      <div id="new-user-locales-grid" class="staff-stores"></div>
      <p class="muted small">
        ${spokenLabel(
          'Seleziona le unità a cui questo utente ha accesso (L’utente riceverà le notifiche solo per i locali assegnati).',
          'Select the stores that this user may enter (notifications come from the assigned stores only).',
        )}
      </p>
    </fieldset>

    <div class="fields switches">
      <label class="switch">
        <span>
          <strong>🔔 ${label('opt_user_notif')}</strong>
          <small>
            ${spokenLabel(
              'Se spento, l’utente non riceverà NESSUNA notifica.',
              'When off, the user gets NO notifications at all.',
            )}
          </small>
        </span>
        <input id="new-user-notifiche" type="checkbox" checked />
      </label>
      <label class="switch">
        <span>
          <strong>💬 ${label('opt_user_chat_glob')}</strong>
          <small>
            ${spokenLabel('Iscrivi al canale "Tutti" (Bacheca Generale).', 'Adds the user to the company-wide channel.')}
          </small>
        </span>
        <input id="new-user-chat-globale" type="checkbox" checked />
      </label>
    </div>

    <div class="toolbar">
      <button id="btn-create-user" type="submit" class="btn">${label('opt_btn_crea_utente')}</button>
      <button id="btn-cancel-user" type="button" class="btn btn-quiet hidden" @click=${cancelUserEdit}>
        ${label('js_annulla_btn')}
      </button>
    </div>
  </form>
`;

export const isEditing = () => field('new-user-email').disabled;

function takeAllStores({ currentTarget }: Event) {
  toggleAllLocales((currentTarget as HTMLInputElement).checked);
}

/** Creates a user, or saves the one being edited. */
export async function createNewUser() {
  if (isTurnedAway()) return;
  const working = spoken('⏳ Lavorazione...', '⏳ Working...');
  await whileButtonWorks('btn-create-user', working, () => storesRead);
  const password = field('new-user-pass').value.trim();
  const locali_assegnati = tickedStores();
  const editing = isEditing();
  const key = field('new-user-email').value;
  const email = editing ? key : accountEmail(key);

  if (!email) return showCustomAlert(text('js_ins_email'), text('js_dati_mancanti'));
  if (email === settings.technician) return showCustomAlert(technicianNotice(), text('js_attenzione'));
  if (!locali_assegnati) return showCustomAlert(html`${couldNotRead()}`, text('js_errore'));
  if (!editing && password.length < 6)
    return showCustomAlert(text('js_err_pass_corta'), text('js_pass_debole'));

  const rights: Rights = {
    email,
    role: field('new-user-role').value as Role,
    locali_assegnati,
    notifiche_attive: field('new-user-notifiche').checked,
    chat_globale: field('new-user-chat-globale').checked,
  };
  if (givesUpOwnRights(rights) && !(await isSure())) return;

  const grant = async () => {
    // Create the account before its role: otherwise a stranger could open one with this e-mail, and get the role.
    const account = editing ? null : await accountFor(email, password);
    const write = () => (account ? grantRights(rights, account) : changeExisting(rights));
    const failed = (error: Error) => showFailure(`${text('js_errore_db')} `, error);
    if (!(account || editing) || !(await save({ write, failed }))) return;
    const saved = spoken(html`✅ Utente ${email} salvato con successo!`, html`✅ User ${email} saved!`);
    await showCustomAlert(saved, text('js_successo'), '✅');
    cancelUserEdit();
  };
  // Lock the form during the save. Afterwards the form is emptied, and anything typed in the meantime would be lost.
  await locked(element('user-form')!, () => whileButtonWorks('btn-create-user', working, grant));
  updateButtonText();
}

/** The user's rights as last loaded into the form or saved. */
let edited: RoleRecord = {};

/** Saves only changed fields: another manager may have changed the others meanwhile, such as the role. */
async function changeExisting(rights: Rights) {
  const stores = (record: RoleRecord) => record.locali_assegnati?.join('/');
  const { locali_assegnati, ...others } = rights;
  const change: Partial<Rights> = changesOf(others, edited);
  if (stores(rights) !== stores(edited)) change.locali_assegnati = locali_assegnati;
  if (!(await changeRights(rights.email, change))) throw new Error(text('js_utente_non_trovato'));
  edited = { ...edited, ...rights };
}

/** The form cannot change the technician's account: no role that it offers would restore the technician's rights. */
const technicianNotice = () =>
  spoken(
    html`Questo è l’account del tecnico, che ha già tutti i locali. Usa un’altra e-mail per chi lavora qui.`,
    html`This is the technician’s account, which has all stores already. Use another e-mail for people who work here.`,
  );

/** Whether a manager is giving up their own right to manage the staff. Only another manager could restore it. */
const givesUpOwnRights = ({ email, role }: Rights) =>
  email === auth.currentUser?.email && !may('manageStaff', role);

const isSure = () =>
  showCustomConfirm(
    spoken(
      html`Stai togliendo a te stesso il ruolo di Superadmin: solo un altro Superadmin potrà restituirtelo. Continuare?`,
      html`You are taking the Superadmin role away from yourself: only another Superadmin can give it back. Continue?`,
    ),
    spoken('Il tuo ruolo', 'Your own role'),
    '⚠️',
  );

let requestedKey = '';

/** Loads a user into the form. If the manager chooses another user meanwhile, only that one is shown. */
export async function editUser(key: string) {
  if (!key)
    return showCustomAlert(
      spoken(html`Errore: Impossibile identificare l’utente.`, html`Error: the user cannot be identified.`),
      spoken('Errore Dati', 'Data Error'),
    );
  requestedKey = key;
  try {
    const record = (await readSoon(roleRecord(key))).data();
    await ensureBoxesFor(record ? assignedStores(record) : []);
    if (requestedKey !== key) return;
    if (!record) return showCustomAlert(text('js_utente_non_trovato'), text('js_errore'));
    fillForm(key, record);
  } catch (error) {
    await showFailure(text('js_errore'), error, spoken('Errore DB', 'DB Error'));
  }
}

function fillForm(email: string, record: RoleRecord) {
  edited = record;
  emptyFields(element('user-form')!);
  field('new-user-email').value = email;
  setEditing(true);
  field('new-user-role').value = offeredRole(record);
  field('new-user-notifiche').checked = record.notifiche_attive !== false;
  field('new-user-chat-globale').checked = record.chat_globale !== false;
  tickStores(assignedStores(record));
  goToForm(element('user-form')!);
}

/** Empties the form, ready for the next new user. */
export function cancelUserEdit() {
  requestedKey = '';
  emptyFields(element('user-form')!);
  setEditing(false);
  tickStores([]);
  showStart(element('user-form'));
}

/** An existing user's e-mail and password can't be changed in the form. */
function setEditing(editing: boolean) {
  const password = field('new-user-pass');
  password.placeholder = editing
    ? spoken('Non modificabile da qui', 'Cannot be changed here')
    : text('opt_ph_pass');
  password.disabled = editing;
  field('new-user-email').disabled = editing;
  show('btn-cancel-user', editing);
  updateButtonText();
}

function updateButtonText() {
  element('btn-create-user')!.textContent = isEditing()
    ? spoken('💾 Salva Modifiche', '💾 Save Changes')
    : text('opt_btn_crea_utente');
}
