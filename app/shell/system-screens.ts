import { html, nothing, render, type TemplateResult } from 'lit-html';
import { settings } from '../ground/cloud';
import { operations } from '../ground/operations';
import { element } from '../ground/page';
import { spoken, spokenLabel, text } from './dictionary';
import { isImpersonating, leaveImpersonation, wayBackLabel } from './impersonation';
import './system-screens.css';

/** Screens and a notice that show the state of the service, such as the lock screen. Each is created when needed. */

/** The technician's own page: the state of the service, and a button to the console. */
export function showCurtain(status: string, message: string) {
  document.body.classList.add('is-tech-instance');
  // The technician's page has no tabs, so hide the sidebar. The sign-out button is in the top bar.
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
      ${allowTechLogin ? technicianButton(spokenLabel('Accesso Riservato Zelu', 'Zelu Restricted Access'), clearNotices) : nothing}
      ${isImpersonating() ? technicianButton(wayBackLabel(), leaveImpersonation) : nothing}`,
  );
  disableCoveredElements();
}

/** A button on the lock screen, with which the technician gets past it. */
const technicianButton = (label: string | TemplateResult, leave: () => void) =>
  html`<button type="button" class="system-reserved" @click=${leave}>${label}</button>`;

/** Shows the maintenance notice above the work area, or if that is hidden, above the whole page. */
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

/** Removes the lock screen and the maintenance notice. */
export function clearNotices() {
  element('client-lock-screen')?.remove();
  element('system-maintenance-banner')?.remove();
  disableCoveredElements();
}

/** Asks the user to install a new Android package. The notice cannot be closed. */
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
  disableCoveredElements();
}

function addLayer(id: string, content: TemplateResult, parent: HTMLElement = document.body) {
  const layer = document.createElement('div');
  layer.id = id;
  render(content, layer);
  parent.prepend(layer);
  return layer;
}

const COVERING_LAYERS = ['client-lock-screen', 'android-update-notice'];

/**
 * Keyboard and screen reader must not reach what the lock screen or the update notice covers. Only the shared dialog
 * stays usable, since it appears above the lock screen.
 */
export function disableCoveredElements() {
  const covered = COVERING_LAYERS.some((id) => element(id));
  for (const part of document.body.children) {
    if (part.id !== 'sys-modal' && !COVERING_LAYERS.includes(part.id)) part.toggleAttribute('inert', covered);
  }
}
