import type { QueryDocumentSnapshot } from 'firebase/firestore';
import { html, nothing, render } from 'lit-html';
import { fileAddress } from '../ground/files';
import { element, emptyFields, field, show, write } from '../ground/page';
import { auth } from '../ground/project';
import { LAST_DAY, OLDEST_DAY } from '../register/period';
import { dateText } from '../shell/dates';
import { showCustomAlert, showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { save, saveForm } from '../shell/saving';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';
import {
  fileDocument,
  followDocuments,
  type PersonalDocument,
  removeDocument,
  stopFollowing,
  storeDocument,
} from './personal-document-record';

/** ID of the user whose documents a manager has opened for editing, otherwise empty. */
export let CURRENT_DOCS_USER_ID = '';

export const documentsDialog: Sheet = {
  id: 'modal-user-docs',
  needsServer: true,
  close: closeUserDocsModal,
  heading: html`<span id="user-docs-title"></span>`,
  content: html`
    <p id="user-docs-subtitle" class="muted"></p>
    <form id="user-docs-admin-panel" class="card stack hidden" novalidate @submit=${uploadUserDocument}>
      <h3 id="user-docs-new">➕ ${label('user_docs_nuovo_testo')}</h3>
      <input id="user-doc-name" type="text" autocomplete="off" data-i18n-placeholder="user_docs_ph_nome" aria-labelledby="user-docs-new" />
      <div class="fields">
        <label class="field">
          ${label('user_docs_scadenza')}
          <input id="user-doc-expiry" type="date" min=${OLDEST_DAY} max=${LAST_DAY} />
        </label>
        <label class="field">
          ${label('js_doc')}
          <input id="user-doc-file" type="file" accept="image/*,application/pdf" />
        </label>
      </div>
      <button id="btn-upload-user-doc" type="submit" class="btn">💾 ${label('user_docs_btn_salva_testo')}</button>
    </form>
    <div id="user-docs-list"></div>
    <footer class="toolbar">
      <button type="button" class="btn btn-quiet" @click=${closeUserDocsModal}>${label('user_docs_btn_chiudi')}</button>
    </footer>
  `,
};

/** Shows the signed-in user their own certificates and licences. */
export function openMyDocuments() {
  const user = auth.currentUser?.uid;
  if (!user) return showCustomAlert(text('js_err_utente_non_connesso'), text('js_errore'));
  CURRENT_DOCS_USER_ID = '';
  open(text('js_i_miei_documenti'), text('js_tuoi_attestati'), user, false);
}

/** Shows a manager the documents of a user, with a form to add some. */
export function openAdminUserDocs(user: string, email: string) {
  CURRENT_DOCS_USER_ID = user;
  emptyPanel();
  open(text('js_gestione_documenti'), `${text('js_utente_lbl')} ${email}`, user, true);
}

function open(title: string, subtitle: string, user: string, canEdit: boolean) {
  write('user-docs-title', `📂 ${title}`);
  write('user-docs-subtitle', subtitle);
  show('user-docs-admin-panel', canEdit);
  openSheet('modal-user-docs');
  loadUserDocsList(user, canEdit);
}

export function closeUserDocsModal() {
  closeSheet('modal-user-docs');
  stopFollowing();
  CURRENT_DOCS_USER_ID = '';
}

export function loadUserDocsList(user: string, canEdit: boolean) {
  const list = element('user-docs-list')!;
  render(html`<p class="empty">${text('js_ricerca_documenti')}</p>`, list);
  const documentRow = (document: QueryDocumentSnapshot<PersonalDocument>) => {
    const data = document.data();
    return row(data, canEdit ? () => deleteUserDoc(user, document.id, data.file_path) : null);
  };
  followDocuments(
    user,
    (documents) => render(listed(documents, documentRow, text('js_nessun_documento_pres')), list),
    () => render(html`<p class="notice warn" role="status">${text('js_err_offline')}</p>`, list),
  );
}

const row = ({ nome, scadenza, file_url }: PersonalDocument, remove: (() => void) | null) => html`
  <li>
    <span class="push">
      <strong>${nome}</strong><br />
      ${
        scadenza
          ? html`<span class="chip info">${text('js_scadenza_lbl')} ${dateText(scadenza)}</span>`
          : html`<span class="muted small">${text('js_nessuna_scadenza')}</span>`
      }
    </span>
    <a class="btn btn-quiet" href=${fileAddress(file_url) ?? nothing} target="_blank" rel="noopener">${text('js_apri_btn')}</a>
    ${remove ? html`<button type="button" class="btn btn-quiet btn-icon" aria-label="${text('js_elimina_btn')}: ${nome}" @click=${remove}>🗑️</button>` : nothing}
  </li>
`;

const emptyPanel = () => emptyFields(element('user-docs-admin-panel')!);

/** Uploads a document for the user whose documents are open. */
export async function uploadUserDocument() {
  const user = CURRENT_DOCS_USER_ID;
  const name = field('user-doc-name').value.trim();
  const file = field('user-doc-file').files?.[0];
  if (!user) return;
  if (!name) return showCustomAlert(text('js_inserisci_nome_doc'), text('js_attenzione'));
  if (!file) return showCustomAlert(text('js_seleziona_file_pdf_img'), text('js_attenzione'));

  const expiry = field('user-doc-expiry').value || null;
  const filed = await saveForm('btn-upload-user-doc', {
    says: `⏳ ${text('js_caricamento_upload')}`,
    prepare: (progress) => storeDocument(user, file, progress),
    write: (stored) => fileDocument(user, { ...stored, nome: name, scadenza: expiry }),
    failed: (error) => showFailure(text('js_errore_caricamento'), error),
  });
  if (!filed) return;
  await showCustomAlert(html`✅ ${text('js_doc_caricato_ok')}`, text('js_completato'), '✅');
}

export async function deleteUserDoc(user: string, id: string, path?: string) {
  const title = text('js_conferma_eliminazione_titolo');
  if (!(await showCustomConfirm(text('js_conferma_elimina_doc'), title, '🗑️'))) return;
  const failed = (error: Error) => showFailure(text('js_errore_eliminazione'), error);
  await save({ write: () => removeDocument(user, id, path), failed });
}
