import { html, render } from 'lit-html';
import { STILL_TO_COME } from '../frame/subsystem';
import { operations } from '../ground/operations';
import { label } from '../shell/dictionary';
import { fillMarkers } from '../shell/language';
import './tickets.css';

const dashboard = html`
  <header class="card toolbar">
    <div class="push">
      <h1>🛠️ ${label('js_manutentore_dash')}</h1>
      <p id="tech-email-display" class="muted"></p>
    </div>
    <button type="button" class="btn btn-quiet" @click=${() => operations.logout()}>
      🚪 ${label('manutentore_btn_esci_testo')}
    </button>
  </header>
  ${STILL_TO_COME}
`;

/** Draws, hidden, the page on which a maintenance worker works; it takes the place of the whole application. */
export function drawMaintenanceDashboard() {
  const page = document.createElement('main');
  page.id = 'maintenance-dashboard';
  page.className = 'stack hidden';
  document.body.append(page);
  render(dashboard, page);
  fillMarkers(page);
}
