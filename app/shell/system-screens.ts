import { html, nothing, render, type TemplateResult } from 'lit-html';
import { settings } from '../ground/cloud';
import { operations } from '../ground/operations';
import { element } from '../ground/page';
import { spoken, spokenLabel, text } from './dictionary';
import { isTechnicianAway, leaveImpersonation, wayBackLabel } from './impersonation';
import './system-screens.css';

/** What the technician's orders lay over the page. Each layer is made when it is needed, and then removed. */

/** The technician's own page: how the service runs, and the way to the console. */
export function showCurtain(status: string, message: string) {
  document.body.classList.add('is-tech-instance');
  // Without its tabs the sidebar is the page's foot, where the technician signs out.
  document.querySelector('.sidebar-nav')?.classList.add('hidden');
  if (!element('tech-curtain')) {
    addLayer(
      'tech-curtain',
      html`<section class="system-panel">
        <h1>Zelu System Control</h1>
        <p class="system-panel-subtitle">
          ${spokenLabel('Console Amministrazione SaaS', 'SaaS Administration Console')} • ${settings.technician}
        </p>
        <div id="tech-curtain-status-slot" role="status"></div>
        <button type="button" class="btn" @click=${() => operations.openTechPanel()}>
          ${spokenLabel('Apri Console di Controllo', 'Open Control Console')}
        </button>
        <button type="button" class="btn btn-quiet" @click=${() => operations.logout()}>
          ${spokenLabel('Esci', 'Logout')}
        </button>
      </section>`,
    );
  }
  render(serviceStatus(status, message), element('tech-curtain-status-slot')!);
}

const serviceStatus = (status: string, message: string) => {
  const [colour, name] =
    status === 'locked'
      ? ['bad', spokenLabel('SISTEMA BLOCCATO (LOCKED)', 'SYSTEM LOCKED')]
      : status === 'warning'
        ? ['warn', spokenLabel('MANUTENZIONE (WARNING)', 'MAINTENANCE (WARNING)')]
        : ['ok', spokenLabel('OPERATIVO (ACTIVE)', 'RUNNING (ACTIVE)')];
  return html`
    <p class="system-state">
      ${spokenLabel('Stato Infrastruttura', 'Infrastructure')}
      <strong class="chip ${colour}">● ${name}</strong>
    </p>
    ${message ? html`<p class="system-state-message">${message}</p>` : nothing}
  `;
};

export function removeCurtain() {
  document.body.classList.remove('is-tech-instance');
  element('tech-curtain')?.remove();
}

export function showLockScreen(message: string, allowTechLogin: boolean) {
  addLayer(
    'client-lock-screen',
    html`<section class="system-panel" role="alert">
        <p class="system-panel-icon" aria-hidden="true">⛔</p>
        <h1 data-i18n="js_sys_bloccato">${text('js_sys_bloccato')}</h1>
        ${
          message
            ? html`<p>${message}</p>`
            : html`<p data-i18n="js_sys_contatta_admin">
                ${text('js_sys_contatta_admin')}
              </p>`
        }
      </section>
      ${allowTechLogin ? wayOut(spokenLabel('Accesso Riservato Zelu', 'Zelu Restricted Access'), clearNotices) : nothing}
      ${isTechnicianAway() ? wayOut(wayBackLabel(), leaveImpersonation) : nothing}`,
  );
  closeOffWhatIsCovered();
}

/** The lock covers the whole page, and only the technician can take it away: their way there lies on top of it. */
const wayOut = (label: string | TemplateResult, leave: () => void) =>
  html`<button type="button" class="system-reserved" @click=${leave}>${label}</button>`;

/** The maintenance notice: on top of the work area where there is one to be seen, else across the page. */
export function showBanner(message: string) {
  const workArea = document.querySelector<HTMLElement>('.app-workspace');
  addLayer(
    'system-maintenance-banner',
    html`<span class="system-pulse" aria-hidden="true">⚠️</span> ${
      message
        ? html`<span>${message}</span>`
        : html`<span data-i18n="js_sys_manutenzione">
            ${text('js_sys_manutenzione')}
          </span>`
    }`,
    workArea?.checkVisibility() ? workArea : document.body,
  ).role = 'status';
}

/** Takes the lock screen and the maintenance notice away. */
export function clearNotices() {
  element('client-lock-screen')?.remove();
  element('system-maintenance-banner')?.remove();
  closeOffWhatIsCovered();
}

/** Asks for a new Android package. It cannot be closed: the old one no longer fits. */
export function showUpdateNotice(download: () => void) {
  if (element('android-update-notice')) return;
  addLayer(
    'android-update-notice',
    html`<section class="system-panel" role="alert">
      <h1>🚀 ${spoken('Aggiornamento App', 'App Update')}</h1>
      <p>
        ${spoken(
          html`È disponibile una nuova versione dell'App Zelu Velto+.<br />Devi aggiornare per continuare a lavorare.`,
          html`A new version of the Zelu Velto+ app is available.<br />You have to update before you can go on.`,
        )}
      </p>
      <button type="button" class="btn" @click=${download}>
        ${spoken('SCARICA AGGIORNAMENTO', 'DOWNLOAD THE UPDATE')}
      </button>
    </section>`,
  );
  closeOffWhatIsCovered();
}

function addLayer(id: string, content: TemplateResult, parent: HTMLElement = document.body) {
  const layer = document.createElement('div');
  layer.id = id;
  render(content, layer);
  parent.prepend(layer);
  return layer;
}

const COVERS = ['client-lock-screen', 'android-update-notice'];

/** Keyboard and screen reader must not reach what a layer covers; the shared dialog lies above it. */
export function closeOffWhatIsCovered() {
  const covered = COVERS.some((id) => element(id));
  for (const part of document.body.children) {
    if (part.id !== 'sys-modal' && !COVERS.includes(part.id)) part.toggleAttribute('inert', covered);
  }
}
