import { html, render } from 'lit-html';
import { type Row, readMany } from '../ground/bulk';
import { settings } from '../ground/cloud';
import { field, show } from '../ground/page';
import { readOnServer } from '../ground/reading';
import { inTime } from '../ground/timeouts';
import { showFailure, whileBusy } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';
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

/** Reloads the data of the technician's console, and opens it. */
export async function openTechPanel() {
  closePanel();
  try {
    // The technician may save these settings again. Old values from the cache would replace newer ones, so ask the
    // server.
    const now = Promise.all([
      readOnServer(systemControl()),
      readMany({ from: roleRecords() }),
      readMany({ from: storeRecords() }),
    ]);
    const [stored, accounts, stores] = await whileBusy(
      inTime(now),
      spoken(html`Lettura della configurazione...`, html`Reading the configuration...`),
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
    <button
      type="button"
      class="btn btn-quiet btn-icon"
      data-cross
      aria-label=${text('js_chiudi')}
      @click=${closePanel}
    >
      ×
    </button>
  </header>
  <label class="field tech-target">
    <span>${spoken('Target Operativo:', 'Target:')}</span>
    <select id="tech-global-target">
      <option value="">${spoken('-- Seleziona Target --', '-- Choose a Target --')}</option>
      <option value=${ALL_STORES}>${spoken('TUTTO IL PARCO (Globale)', 'THE WHOLE GROUP (Global)')}</option>
      ${stores.map(({ id }) => html`<option value=${id}>${id}</option>`)}
    </select>
  </label>
  ${interruptionNotices(stores)}
  <nav class="tabs">
    <button type="button" class="tab active" aria-current="true" data-opens="tech-core" @click=${openTab}>CORE</button>
    <button type="button" class="tab" data-opens="tech-versions" @click=${openTab}>
      ${spoken('VERSIONI', 'VERSIONS')}
    </button>
    <button type="button" class="tab" data-opens="tech-tools" @click=${openTab}>TOOLS</button>
  </nav>
  <div id="tech-core" class="stack">${serviceCard(control)} ${figuresCard()}</div>
  <div id="tech-versions" class="stack hidden">${pagesCard(control)} ${androidCard(control)}</div>
  <div id="tech-tools" class="stack hidden">
    ${viewTools()} ${exportCard()} ${cloningCard()} ${impersonationCard(accounts)} ${kitCard()} ${photoCard()}
    ${resetButton()}
  </div>
  <footer>
    <button type="button" class="btn btn-quiet" @click=${closePanel}>
      ${spoken('Chiudi Console', 'Close Console')}
    </button>
  </footer>
`;

function openTab({ currentTarget }: Event) {
  const chosen = currentTarget as HTMLElement;
  for (const tab of chosen.parentElement!.querySelectorAll<HTMLElement>('.tab'))
    show(tab.dataset.opens!, tab === chosen);
}

const modes = () => [
  ['active', spoken('ACTIVE - Sistema Operativo', 'ACTIVE - System Running')],
  ['warning', spoken('WARNING - Manutenzione Visibile', 'WARNING - Maintenance Notice')],
  ['locked', spoken('LOCKED - Blocco Totale Accessi', 'LOCKED - Nobody Gets In')],
];

const serviceCard = ({ status, adminMessage }: SystemControl) => html`
  <section class="card stack">
    <h2>${spoken('Stato Operativo del Sistema', 'System Status')}</h2>
    <label class="field">
      <span>${spoken('Modalità Servizio', 'Service Mode')}</span>
      <select id="tech-sys-status">
        ${modes().map(([mode, label]) => html`<option value=${mode} ?selected=${mode === status}>${label}</option>`)}
      </select>
    </label>
    <label class="field">
      <span>
        ${spoken('Messaggio Globale (Banner / Schermata Blocco)', 'Message to All (Banner / Lock Screen)')}
      </span>
      <input
        id="tech-sys-msg"
        type="text"
        autocomplete="off"
        value=${adminMessage ?? ''}
        placeholder=${spoken(
          'Inserisci comunicazione di servizio per i client...',
          'What should the users know?',
        )}
      />
    </label>
    <button type="button" class="btn" id="tech-save-status" @click=${saveSystemSettings}>
      ${spoken('Applica Configurazione Sistema', 'Apply System Settings')}
    </button>
  </section>
`;

const figuresCard = () => html`
  <section class="card stack">
    <h2>${spoken('Telemetria & Utilizzo Database', 'Telemetry & Database Use')}</h2>
    <p class="muted">
      ${spoken(
        'Verifica contatori giornalieri, letture e anomalie registrate.',
        'Shows how much was recorded today, and how many anomalies.',
      )}
    </p>
    <button type="button" class="btn btn-quiet" @click=${showGlobalAnalytics}>
      ${spoken('Apri Analytics Firebase', 'Open Firebase Analytics')}
    </button>
  </section>
`;

const pagesCard = ({ appVersion }: SystemControl) => html`
  <section class="card stack">
    <h2>${spoken('Aggiornamento PWA (Client Web)', 'PWA Update (Web Client)')}</h2>
    <label class="field">
      <span>
        ${spoken(
          'Forza il ricaricamento della cache su tutti i browser collegati.',
          'Makes all connected browsers load this version.',
        )}
      </span>
      <input id="tech-pwa-version" type="text" autocomplete="off" value=${appVersion ?? ''} />
    </label>
    <button type="button" class="btn" id="tech-save-pwa" @click=${saveTechPwaVersion}>
      ${spoken('Aggiorna Versione PWA', 'Update PWA Version')}
    </button>
  </section>
`;

const androidCard = ({ apk_version, apk_download_link }: SystemControl) => html`
  <section class="card stack">
    <h2>${spoken('Distribuzione App Nativa (Android APK)', 'Native App (Android APK)')}</h2>
    <p class="muted">
      ${spoken(
        "Imposta la build minima richiesta e l'URL diretto del pacchetto APK.",
        'Sets the build that every Android device must have, and where it is found.',
      )}
    </p>
    <label class="field">
      <span>${spoken('Build APK Attesa', 'Expected APK Build')}</span>
      <input
        id="tech-apk-version"
        type="text"
        autocomplete="off"
        value=${apk_version ?? '01_10'}
        placeholder=${spoken('Es. 01_10', 'E.g. 01_10')}
      />
    </label>
    <label class="field">
      <span>${spoken('URL Pacchetto APK', 'APK Address')}</span>
      <input
        id="tech-apk-link"
        type="text"
        inputmode="url"
        autocomplete="off"
        value=${apk_download_link ?? packageAddress('Zelu-HACCP.apk')}
      />
    </label>
    <button type="button" class="btn" id="tech-save-apk" @click=${saveTechApkUpdate}>
      ${spoken('Pubblica Aggiornamento APK', 'Publish APK Update')}
    </button>
  </section>
`;

const impersonationCard = (accounts: Account[]) => {
  const technician = settings.technician ?? '';
  return html`
    <section class="card stack">
      <div class="toolbar">
        <h2 class="push">${spoken('Impersonazione Utente (Ghost Session)', 'Work as a User (Ghost Session)')}</h2>
        <button type="button" class="btn btn-quiet" @click=${() => activateGhostMode(technician)}>
          ${spoken('Ripristina', 'Back to')} ${technician}
        </button>
      </div>
      <p class="muted">
        ${spoken(
          'Accedi con i permessi e la vista di un account registrato per diagnostica.',
          'See and do what a registered account can, to find a fault.',
        )}
      </p>
      <select
        id="ghost-user-select"
        aria-label=${spoken('Account Registrato', 'Registered Account')}
        @change=${takeChosenAccount}
      >
        <option value="">
          ${spoken('-- Seleziona Account Registrato --', '-- Choose an Account --')}
        </option>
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
        placeholder=${spoken("Oppure digita l'indirizzo email manualmente...", 'Or type the e-mail address...')}
      />
      <button type="button" class="btn" @click=${() => activateGhostMode()}>
        ${spoken('Avvia Sessione', 'Start Session')}
      </button>
    </section>
  `;
};

function takeChosenAccount({ currentTarget }: Event) {
  const { value } = currentTarget as HTMLSelectElement;
  if (value) field('ghost-email').value = value;
}
