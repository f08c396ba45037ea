import { html, render } from 'lit-html';
import { showManagementView } from '../../frame/screens';
import type { ManagementView } from '../../frame/subsystem';
import { element, field } from '../../ground/page';
import { readSoon } from '../../ground/reading';
import { may } from '../../ground/rights';
import { showCustomAlert, showFailure } from '../../shell/dialogs';
import { label, spokenLabel, text } from '../../shell/dictionary';
import { save } from '../../shell/saving';
import { storeRecords } from '../../stores/store-record';
import { putInCharge, readStoreInCharge, StoreGone } from './in-charge-record';

const VIEW = 'admin-view-legionella-global';
const PANEL = 'sa-legionella-dynamic-content';

/** The view in which the head office chooses the store that keeps the legionella register. */
export const inChargeView: ManagementView = {
  id: VIEW,
  heading: html`💧 ${label('opt_gest_leg_titolo_testo')}`,
  content: html`<div id=${PANEL}></div>`,
  tile: {
    icon: '💧',
    heading: label('opt_gest_legionella_testo'),
    hint: spokenLabel(
      'Imposta il locale tecnico per il registro idrico ASL.',
      'Choose the store that keeps the water register for inspectors.',
    ),
    action: label('opt_btn_conf_legionella_testo'),
    open: openLegionellaManagement,
  },
};

export function openLegionellaManagement() {
  if (!may('manageCatalogues')) return showCustomAlert(text('js_accesso_ris_sa'), text('js_accesso_negato'));
  showManagementView(VIEW);
  return initLegionellaAdminConfig(PANEL);
}

/** Offers all stores. The one that keeps the legionella register is selected. */
export async function initLegionellaAdminConfig(id: string) {
  const place = element(id);
  if (!place) return;
  render(html`<p class="empty">${text('js_caricamento_leg')}</p>`, place);
  try {
    const [stores, chosen] = await Promise.all([readSoon(storeRecords()), readStoreInCharge()]);
    render(panel(stores.docs.map((store) => store.id)), place);
    field('legionella-global-target').value = chosen;
  } catch (error) {
    console.warn(error);
    const reason = (error as Error).message;
    render(html`<p class="notice bad" role="alert">${text('js_errore_caricamento')} ${reason}</p>`, place);
  }
}

const panel = (stores: string[]) => html`
  <form class="card stack setting" @submit=${saveLegionellaAdminConfig}>
    <header>
      <h3>💧 ${text('js_legionella_titolo_sa')}</h3>
      <p class="muted small">${text('js_legionella_desc_sa')}</p>
    </header>
    <label class="field">
      <span>${text('js_locale_deputato')}</span>
      <select id="legionella-global-target">
        <option value="">${text('js_sel_locale_deputato')}</option>
        ${stores.map((name) => html`<option value=${name}>${name}</option>`)}
      </select>
    </label>
    <button id="btn-save-legionella-config" type="submit" class="btn">${text('js_salva_config')}</button>
    <div class="notice small">
      <strong>${text('js_linee_guida_leg')}</strong>
      <p>${text('js_linee_guida_desc')}</p>
    </div>
  </form>
`;

export async function saveLegionellaAdminConfig() {
  const store = field('legionella-global-target').value;
  const saved = await save({
    button: 'btn-save-legionella-config',
    write: () => putInCharge(store),
    failed: (error) =>
      error instanceof StoreGone
        ? showCustomAlert(text('js_err_locale_non_trovato'), text('js_errore'), '❌')
        : showFailure(text('js_errore_salvataggio'), error, text('js_errore'), '❌'),
  });
  if (saved) await showCustomAlert(text('js_config_leg_salvata'), text('js_salvataggio_completato'), '✅');
}
