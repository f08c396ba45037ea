import { html } from 'lit-html';
import { showManagementView } from '../frame/screens';
import { element, field, show } from '../ground/page';
import { readSoon } from '../ground/reading';
import { may } from '../ground/rights';
import { type Language, state } from '../ground/state';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { label, spokenLabel, text } from '../shell/dictionary';
import { save } from '../shell/saving';
import { type CompanyData, changeCompanyData, changeCompanySettings, companyData } from './company-record';
import { encodeLogo, TooLarge } from './logo';

export const settingsView = html`
  <p class="muted">${label('opt_conf_dati_glob')}</p>
  <section class="card stack setting">
    <header>
      <h3>🏛️ ${label('opt_titolo_azienda_madre_testo')}</h3>
      <p class="muted small">${label('opt_desc_azienda_madre')}</p>
    </header>
    <div class="fields company-data">
      <label class="field">
        ${label('opt_ragione_sociale')}
        <input id="azienda-ragione-sociale" type="text" autocomplete="organization" />
      </label>
      <label class="field">
        ${label('opt_piva_cf')}
        <input id="azienda-piva" type="text" autocomplete="off" />
      </label>
      <label class="field">
        ${label('opt_sede_legale')}
        <input id="azienda-sede-legale" type="text" autocomplete="off" data-i18n-placeholder="opt_ph_sede_legale" />
      </label>
    </div>
    <div class="toolbar">
      <button id="btn-save-company-data" type="button" class="btn" @click=${saveFromButton}>
        💾 ${label('opt_btn_salva_azienda_testo')}
      </button>
    </div>
  </section>

  <section class="card stack setting">
    <header>
      <h3>🖼️ ${label('opt_logo_pdf')}</h3>
      <p class="muted small">${label('opt_carica_img')}</p>
    </header>
    <img id="company-logo-preview" class="company-logo hidden" alt="Logo" />
    <form class="toolbar">
      <input id="company-logo-file" type="file" accept="image/png,image/jpeg" aria-label="Logo" />
      <button id="btn-save-company-logo" type="button" class="btn" @click=${saveCompanyLogo}>
        💾 ${label('opt_btn_salva_logo_testo')}
      </button>
    </form>
  </section>

  <section class="card stack setting">
    <header>
      <h3 id="heading-legal-lang">⚖️ ${spokenLabel('Lingua Legale dell’Azienda', 'Legal Language of the Company')}</h3>
      <p class="muted small">
        ${spokenLabel(
          'Imposta la lingua ufficiale per tutte le stampe (PDF e Etichette) richieste dalle autorità.',
          'Sets the official language of everything printed for the authorities (PDF files and labels).',
        )}
      </p>
    </header>
    <form class="toolbar">
      <select id="company-legal-lang" aria-labelledby="heading-legal-lang">
        <option value="it" data-i18n="opt_lang_it"></option>
        <option value="en" data-i18n="opt_lang_en"></option>
      </select>
      <button id="btn-save-legal-lang" type="button" class="btn" @click=${saveCompanyLegalLang}>
        💾 ${label('opt_btn_salva_lingua_testo')}
      </button>
    </form>
  </section>
`;

/** Opens the company's settings. Only for the role `superadmin`. */
export function openCompanySettings() {
  if (!may('setUpCompany'))
    return showCustomAlert(text('js_accesso_ris_sa'), text('js_accesso_negato'), '🚫');
  showManagementView('admin-view-company-settings');
  showLogo();
  field('company-legal-lang').value = state.COMPANY_LEGAL_LANG;
}

function showLogo() {
  const logo = state.COMPANY_LOGO_BASE64;
  if (logo) element<HTMLImageElement>('company-logo-preview')!.src = logo;
  show('company-logo-preview', Boolean(logo));
}

const FIELDS = {
  ragione_sociale: 'azienda-ragione-sociale',
  piva: 'azienda-piva',
  sede_legale: 'azienda-sede-legale',
} as const;
const fields = Object.entries(FIELDS) as [keyof typeof FIELDS, string][];

/** The legal data as last read or saved; `undefined` before that. */
let storedData: CompanyData | undefined;

/** Shows the stored legal data, except in fields that the user has changed meanwhile. */
export async function loadCompanyData() {
  const shown = fields.map(([, id]) => field(id).value);
  try {
    const stored = await readSoon(companyData());
    const data = stored.data();
    storedData = data ?? {};
    if (!data) return;
    for (const [index, [name, id]] of fields.entries())
      if (field(id).value === shown[index]) field(id).value = data[name] ?? '';
  } catch (error) {
    console.info('Company data:', (error as Error).message);
  }
}

function saveFromButton({ currentTarget }: Event) {
  saveCompanyData(currentTarget as HTMLButtonElement);
}

export async function saveCompanyData(pressed: HTMLButtonElement) {
  const typed = fields.map(([name, id]) => [name, field(id).value.trim()] as const);
  // Save only changed fields: a colleague may have corrected the others. If the stored data has not loaded, save only
  // fields that are filled in.
  const data = Object.fromEntries(
    typed.filter(([name, value]) => (storedData ? value !== storedData[name] : value)),
  );
  if (!(await save({ button: pressed, says: saving(), write: () => changeCompanyData(data), failed })))
    return;
  storedData = { ...storedData, ...data };
  loadCompanyData();
  await showCustomAlert(text('js_dati_salvati'), text('js_successo'), '✅');
}

export async function saveCompanyLogo() {
  const file = field('company-logo-file').files?.[0];
  if (!file) return showCustomAlert(text('js_seleziona_img_logo'), text('js_attenzione'));
  let logo = '';
  const saved = await save({
    button: 'btn-save-company-logo',
    says: `⏳ ${text('js_compressione_corso')}`,
    prepare: async () => {
      logo = await encodeLogo(file);
    },
    write: () => changeCompanySettings({ logo_base64: logo }),
    failed: (error) =>
      error instanceof TooLarge
        ? showCustomAlert(text('js_err_img_troppo_grande'), text('js_errore_fb'))
        : failed(error),
  });
  if (!saved) return;
  state.COMPANY_LOGO_BASE64 = logo;
  showLogo();
  await showCustomAlert(html`✅ ${text('js_logo_salvato_ok')}`, text('js_successo'), '✅');
}

export async function saveCompanyLegalLang() {
  const language = field('company-legal-lang').value as Language | '';
  if (!language) return;
  const write = () => changeCompanySettings({ legal_lang: language });
  if (!(await save({ button: 'btn-save-legal-lang', says: saving(), write, failed }))) return;
  state.COMPANY_LEGAL_LANG = language;
  await showCustomAlert(text('js_lingua_leg_ok'), text('js_completato'), '✅');
}

const saving = () => `⏳ ${text('js_salvataggio_corso')}`;

const failed = (error: Error) => showFailure(text('js_errore_salvataggio'), error);
