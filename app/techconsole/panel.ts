import { html, render } from 'lit-html';
import { type Row, readMany } from '../ground/bulk';
import { settings } from '../ground/cloud';
import { field, show } from '../ground/page';
import { readOnServer } from '../ground/reading';
import { inTime } from '../ground/silence';
import { showFailure, whileBusy } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { roleRecords } from '../shell/role-record';
import { type SystemControl, systemControl } from '../shell/system-control-record';
import { CURRENT_APP_VERSION, packageAddress } from '../shell/versions';
import { type StoreRecord, storeRecords } from '../stores/store-record';
import { type Account, accountChoices } from './accounts';
import { showGlobalAnalytics } from './group-figures';
import { activateGhostMode } from './impersonation';
import { interruptionNotices } from './reset';
import { saveSystemSettings, saveTechApkUpdate, saveTechPwaVersion } from './service-control';
import { ALL_STORES, closePanel } from './target';
import { cloningCard, exportCard, kitCard, photoCard, resetButton, viewTools } from './tools';
import './techconsole.css';

/** Opens the technician's console anew, with what is stored at this moment. */
export async function openTechPanel() {
  closePanel();
  try {
    // What the console shows is saved again, so it must not be old.
    const now = Promise.all([
      readOnServer(systemControl()),
      readMany({ from: roleRecords() }),
      readMany({ from: storeRecords() }),
    ]);
    const [stored, accounts, stores] = await whileBusy(
      inTime(now),
      html`Lettura della configurazione...`,
      'System Control',
    );
    closePanel();
    const panel = document.createElement('div');
    panel.id = 'haccp-tech-panel';
    panel.className = 'overlay';
    const control = stored.data() ?? { appVersion: CURRENT_APP_VERSION };
    render(
      consoleOf(
        control,
        accounts.map(({ id, data }) => ({ email: id, role: data.role })),
        stores,
      ),
      panel,
    );
    document.body.append(panel);
    panel.querySelector<HTMLElement>('.tab')?.focus();
  } catch (error) {
    console.warn('Technician console:', error);
    await showFailure(text('js_errore'), error);
  }
}

const consoleOf = (control: SystemControl, accounts: Account[], stores: Row<StoreRecord>[]) => html`
  <header class="toolbar">
    <h1 class="push">Zelu Velto+ <span>/ System Control</span></h1>
    <button type="button" class="btn btn-quiet btn-icon" data-cross aria-label="Chiudi" @click=${closePanel}>×</button>
  </header>
  <label class="field tech-target">
    <span>Target Operativo:</span>
    <select id="tech-global-target">
      <option value="">-- Seleziona Target --</option>
      <option value=${ALL_STORES}>TUTTO IL PARCO (Globale)</option>
      ${stores.map(({ id }) => html`<option value=${id}>${id}</option>`)}
    </select>
  </label>
  ${interruptionNotices(stores)}
  <nav class="tabs">
    <button type="button" class="tab active" aria-current="true" data-opens="tech-core" @click=${openTab}>CORE</button>
    <button type="button" class="tab" data-opens="tech-versions" @click=${openTab}>VERSIONI</button>
    <button type="button" class="tab" data-opens="tech-tools" @click=${openTab}>TOOLS</button>
  </nav>
  <div id="tech-core" class="stack">${serviceCard(control)} ${figuresCard}</div>
  <div id="tech-versions" class="stack hidden">${pagesCard(control)} ${androidCard(control)}</div>
  <div id="tech-tools" class="stack hidden">
    ${viewTools} ${exportCard()} ${cloningCard} ${impersonationCard(accounts)} ${kitCard} ${photoCard} ${resetButton}
  </div>
  <footer><button type="button" class="btn btn-quiet" @click=${closePanel}>Chiudi Console</button></footer>
`;

function openTab({ currentTarget }: Event) {
  const chosen = currentTarget as HTMLElement;
  for (const tab of chosen.parentElement!.querySelectorAll<HTMLElement>('.tab'))
    show(tab.dataset.opens!, tab === chosen);
}

const MODES = [
  ['active', 'ACTIVE - Sistema Operativo'],
  ['warning', 'WARNING - Manutenzione Visibile'],
  ['locked', 'LOCKED - Blocco Totale Accessi'],
] as const;

const serviceCard = ({ status, adminMessage }: SystemControl) => html`
  <section class="card stack">
    <h2>Stato Operativo del Sistema</h2>
    <label class="field">
      <span>Modalità Servizio</span>
      <select id="tech-sys-status">
        ${MODES.map(([mode, label]) => html`<option value=${mode} ?selected=${mode === status}>${label}</option>`)}
      </select>
    </label>
    <label class="field">
      <span>Messaggio Globale (Banner / Schermata Blocco)</span>
      <input
        id="tech-sys-msg"
        type="text"
        autocomplete="off"
        value=${adminMessage ?? ''}
        placeholder="Inserisci comunicazione di servizio per i client..."
      />
    </label>
    <button type="button" class="btn" id="tech-save-status" @click=${saveSystemSettings}>
      Applica Configurazione Sistema
    </button>
  </section>
`;

const figuresCard = html`
  <section class="card stack">
    <h2>Telemetria &amp; Utilizzo Database</h2>
    <p class="muted">Verifica contatori giornalieri, letture e anomalie registrate.</p>
    <button type="button" class="btn btn-quiet" @click=${showGlobalAnalytics}>Apri Analytics Firebase</button>
  </section>
`;

const pagesCard = ({ appVersion }: SystemControl) => html`
  <section class="card stack">
    <h2>Aggiornamento PWA (Client Web)</h2>
    <label class="field">
      <span>Forza il ricaricamento della cache su tutti i browser collegati.</span>
      <input id="tech-pwa-version" type="text" autocomplete="off" value=${appVersion ?? ''} />
    </label>
    <button type="button" class="btn" id="tech-save-pwa" @click=${saveTechPwaVersion}>
      Aggiorna Versione PWA
    </button>
  </section>
`;

const androidCard = ({ apk_version, apk_download_link }: SystemControl) => html`
  <section class="card stack">
    <h2>Distribuzione App Nativa (Android APK)</h2>
    <p class="muted">Imposta la build minima richiesta e l'URL diretto del pacchetto APK.</p>
    <label class="field">
      <span>Build APK Attesa</span>
      <input
        id="tech-apk-version"
        type="text"
        autocomplete="off"
        value=${apk_version ?? '01_10'}
        placeholder="Es. 01_10"
      />
    </label>
    <label class="field">
      <span>URL Pacchetto APK</span>
      <input
        id="tech-apk-link"
        type="text"
        inputmode="url"
        autocomplete="off"
        value=${apk_download_link ?? packageAddress()}
      />
    </label>
    <button type="button" class="btn" id="tech-save-apk" @click=${saveTechApkUpdate}>
      Pubblica Aggiornamento APK
    </button>
  </section>
`;

const impersonationCard = (accounts: Account[]) => {
  const technician = settings.technician ?? '';
  return html`
    <section class="card stack">
      <div class="toolbar">
        <h2 class="push">Impersonazione Utente (Ghost Session)</h2>
        <button type="button" class="btn btn-quiet" @click=${() => activateGhostMode(technician)}>
          Ripristina ${technician}
        </button>
      </div>
      <p class="muted">Accedi con i permessi e la vista di un account registrato per diagnostica.</p>
      <select id="ghost-user-select" aria-label="Account Registrato" @change=${takeChosenAccount}>
        <option value="">-- Seleziona Account Registrato --</option>
        ${accountChoices(accounts, technician).map(
          ({ email, label }) => html`<option value=${email}>${label}</option>`,
        )}
      </select>
      <input
        id="ghost-email"
        type="text"
        inputmode="email"
        autocomplete="off"
        autocapitalize="off"
        aria-label="E-mail"
        placeholder="Oppure digita l'indirizzo email manualmente..."
      />
      <button type="button" class="btn" @click=${() => activateGhostMode()}>Avvia Sessione</button>
    </section>
  `;
};

function takeChosenAccount({ currentTarget }: Event) {
  const { value } = currentTarget as HTMLSelectElement;
  if (value) field('ghost-email').value = value;
}
