import { html } from 'lit-html';
import { listThenForm } from '../frame/list-then-form';
import { showManagementView } from '../frame/screens';
import type { ManagementView } from '../frame/subsystem';
import { may } from '../ground/rights';
import { showCustomAlert } from '../shell/dialogs';
import { label, spokenLabel, text } from '../shell/dictionary';
import { rowButton } from '../shell/row-button';
import { latestFirst, showList } from './listing';
import { groupSafetyPapers } from './paper-record';
import { deleteSicurezzaDoc } from './safety-deletion';
import { safetyPaper, uploadSafetyPaper } from './safety-papers';

const VIEW = 'admin-view-global-docs';

/** Head office's view of the safety papers that apply to all stores. */
export const groupPapersView: ManagementView = {
  id: VIEW,
  heading: html`🌍 ${label('opt_arch_doc_aziendali_titolo_testo')}`,
  content: html`
    <p class="muted">
      ${spokenLabel(
        "Carica qui DVR, Nomine RSPP, e documenti validi per l'intera azienda. Saranno visibili in automatico (in sola lettura) nel Fascicolo Sicurezza di tutti i locali.",
        'Upload the risk assessment, safety appointments and documents that apply to the whole company. Every store sees them in its Documents File, under Safety.',
      )}
    </p>
    ${listThenForm({
      list: html`<div id="list-global-docs-admin"></div>`,
      add: label('opt_doc_glob_nuovo_testo'),
      form: html`
        <form class="card stack" novalidate @submit=${saveGlobalSicurezzaDoc}>
          <h3 id="global-doc-new">➕ ${label('opt_doc_glob_nuovo_testo')}</h3>
          <input
            id="global-doc-name"
            type="text"
            autocomplete="off"
            placeholder="Nome (Es. DVR Generale 2026...)"
            data-english-placeholder="E.g. Risk Assessment 2026"
            aria-labelledby="global-doc-new"
          />
          <input id="global-doc-file" type="file" accept="image/*,application/pdf" data-i18n-label="js_doc" />
          <button id="btn-save-global-doc" type="submit" class="btn">💾 ${label('opt_btn_carica_cloud_testo')}</button>
        </form>
      `,
    })}
  `,
  tile: {
    icon: '🌍',
    heading: label('opt_arch_doc_aziendali_testo'),
    hint: spokenLabel(
      'Gestione globale DVR, Nomine e Manuali validi per tutti i locali.',
      'Risk assessment, appointments and manuals that apply to all stores.',
    ),
    action: label('opt_btn_gest_doc_glob_testo'),
    open: openGlobalDocsManagement,
  },
};

export function openGlobalDocsManagement() {
  if (!may('manageCatalogues'))
    return showCustomAlert(text('js_glob_doc_err_admin'), text('js_accesso_negato'), '🚫');
  showManagementView(VIEW);
  loadGlobalSicurezzaDocsAdmin();
}

export const loadGlobalSicurezzaDocsAdmin = () =>
  showList({
    place: 'list-global-docs-admin',
    from: groupSafetyPapers().papers,
    order: latestFirst,
    row: (paper) => {
      const remove = () => deleteSicurezzaDoc('sicurezza_docs', paper.id, paper.file_path, true);
      return safetyPaper(paper, 'info', rowButton('🗑️', text('js_elimina_btn'), paper.nome, remove));
    },
    reading: text('js_caricamento_semplice'),
    none: text('js_glob_doc_nessun_doc'),
    look: 'records',
    outlivesStore: true,
  });

export function saveGlobalSicurezzaDoc() {
  const form = { name: 'global-doc-name', file: 'global-doc-file', button: 'btn-save-global-doc' };
  return uploadSafetyPaper(groupSafetyPapers(), form, '🌍', text('js_glob_doc_archiviato'));
}
