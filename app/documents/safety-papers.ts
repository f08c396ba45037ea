/*
 * Shows two archives of safety papers side by side, one of the store and one of the whole company,
 * and uploads new papers. `showSafetyPapers` fills both lists with rows from `safetyPaper`. The
 * form here files into the store's archive through `saveSicurezzaDoc`, which leaves the checks and
 * the upload to `uploadSafetyPaper`. That function takes its archive and field ids as arguments,
 * so other forms can use it too.
 */
import { html, nothing } from 'lit-html';
import { listThenForm } from '../frame/list-then-form';
import { field } from '../ground/page';
import { auth } from '../ground/project';
import type { Listed } from '../ground/reading';
import { may } from '../ground/rights';
import { workingStore } from '../ground/state';
import { dateText } from '../shell/dates';
import { showCustomAlert } from '../shell/dialogs';
import { label, type Text, text } from '../shell/dictionary';
import { fileLink, latestFirst, showList } from './listing';
import { type Archive, groupSafetyPapers, type Paper, storeSafetyPapers } from './paper-record';
import { upload } from './paper-upload';
import { deleteButton } from './safety-deletion';

/** Papers on safety at work, such as the risk assessment, of the store and of the whole company. */
export const safetyPapersTab = listThenForm({
  list: html`
    <h3>📍 ${label('doc_sic_doc_locali')}</h3>
    <div id="sic-docs-list"></div>
    <h3>🌍 ${label('doc_sic_doc_aziendali')}</h3>
    <div id="sic-docs-global-list"></div>
  `,
  add: label('doc_sic_salva_doc'),
  form: html`
    <form class="card stack" data-needs-server="true" novalidate @submit=${saveSicurezzaDoc}>
      <header>
        <h3 id="sic-doc-new">➕ ${label('doc_sic_carica_doc')}</h3>
        <p class="muted small">${label('doc_sic_desc_doc')}</p>
      </header>
      <input id="sic-doc-name" type="text" autocomplete="off" data-i18n-placeholder="doc_sic_ph_doc" aria-labelledby="sic-doc-new" />
      <input id="sic-doc-file" type="file" accept="image/*,application/pdf" data-i18n-label="js_doc" />
      <button id="btn-save-sic-doc" type="submit" class="btn">💾 ${label('doc_sic_salva_doc')}</button>
    </form>
  `,
});

/**
 * The two lists are loaded independently, each with its own place and messages. Only the store's
 * archive depends on `store`.
 */
export function showSafetyPapers(store: string) {
  showList({
    place: 'sic-docs-global-list',
    from: groupSafetyPapers().papers,
    order: latestFirst,
    // Passes no third argument, so company papers have no delete button in this tab, whatever the
    // user's rights.
    row: (paper) => safetyPaper(paper, 'group-paper'),
    reading: text('js_sic_caricamento_doc_glob'),
    none: text('js_sic_no_doc_glob'),
    look: 'records',
  });
  showList({
    place: 'sic-docs-list',
    from: storeSafetyPapers(store).papers,
    order: latestFirst,
    // The right is checked for each row as it is drawn. The button gets the stored name, while the
    // row shows a substitute when that name is empty.
    row: (paper) =>
      safetyPaper(
        paper,
        'info',
        may('managePapers') ? deleteButton('sicurezza_docs', paper, paper.nome) : nothing,
      ),
    reading: text('js_sic_caricamento_doc_loc'),
    none: text('js_sic_no_doc_loc'),
    look: 'records',
  });
}

/**
 * `look` becomes a CSS class that tells the two archives apart, and `remove` is whatever the
 * caller wants at the end of the row. A `timestamp` of 0 counts as missing, so the row says that
 * there is no date instead of showing the first day of 1970.
 */
export const safetyPaper = (
  { nome, timestamp, file_url }: Listed<Paper>,
  look: string,
  remove: unknown = nothing,
) => html`
  <li class="paper ${look}">
    <span class="push">
      <strong>📄 ${nome || text('js_sic_doc_senza_nome')}</strong>
      <span class="muted small">
        ${text('js_sic_caricato_il')} ${timestamp ? dateText(timestamp) : text('js_sic_data_non_disp')}
      </span>
    </span>
    ${fileLink(file_url, nome)} ${remove}
  </li>
`;

export async function saveSicurezzaDoc() {
  const store = workingStore();
  if (!store) return;
  // These ids have to match the inputs and the button in the form of `safetyPapersTab`.
  const chosen = { name: 'sic-doc-name', file: 'sic-doc-file', button: 'btn-save-sic-doc' };
  await uploadSafetyPaper(storeSafetyPapers(store), chosen, '📍', text('js_sic_doc_loc_ok'));
}

/** Uploads the file that the user has chosen in a form, with the typed name. */
export async function uploadSafetyPaper(
  archive: Archive,
  form: Record<'name' | 'file' | 'button', string>,
  icon: string,
  success: Text,
) {
  const nome = field(form.name).value.trim();
  const file = field(form.file).files?.[0];
  // Checked before the upload starts, so a missing name or file sends nothing.
  if (!nome || !file) return showCustomAlert(text('js_sic_err_doc_file'), text('js_attenzione'));
  // Falls back to an empty string when nobody is signed in or the account has no e-mail address.
  const operatore = auth.currentUser?.email ?? '';
  const filed = await upload(archive, file, { nome, operatore }, form.button, text('js_errore'));
  // Only an upload that was also filed leads to the success message.
  if (filed) await showCustomAlert(html`${icon} ${success}`, text('js_successo'));
}
