import { html, nothing, render } from 'lit-html';
import { markTab } from '../frame/tab-marks';
import { auth } from '../ground/cloud';
import { operations } from '../ground/operations';
import { element } from '../ground/page';
import { label, spoken, spokenLabel, text } from '../shell/dictionary';
import { fillMarkers } from '../shell/language';
import { longList } from '../shell/long-list';
import { openMaintenanceModal } from './intervention-report';
import { stateChip, stateName } from './state-chip';
import { followTicketsOf, type ListedTicket, TICKET_STATES } from './ticket-record';
import { findingOf, officeNote } from './ticket-texts';

const { assigned, repaired, verified, closed } = TICKET_STATES;

/** The worker's two lists: open jobs, and finished ones. */
const TABS = {
  coda: { states: [assigned, repaired], sign: '✅', none: 'js_nessun_int_coda' },
  storico: { states: [verified, closed], sign: '📁', none: 'js_nessun_int_storico' },
} as const;
type MaintenanceTab = keyof typeof TABS;

export let currentMaintTab: MaintenanceTab = 'coda';

/**
 * Stops the listener for the tickets of the open tab. Choosing a tab replaces that listener; leaving a store does not
 * stop it.
 */
export let _maintUnsubscribe: (() => void) | null = null;

const dashboard = html`
  <p class="maintenance-brand">Zelu <b>Velto+</b></p>
  <header class="card toolbar">
    <div class="push">
      <h1>🛠️ ${label('js_manutentore_dash')}</h1>
      <p>
        <span class="chip">${spokenLabel('Manutenzione', 'Maintenance')}</span>
        <span id="tech-email-display" class="muted"></span>
      </p>
    </div>
    <button type="button" class="btn btn-quiet" @click=${() => operations.logout()}>
      🚪 ${label('manutentore_btn_esci_testo')}
    </button>
  </header>
  <nav class="tabs">
    <button id="maint-tab-coda" type="button" class="tab active" @click=${() => switchMaintTab('coda')}>
      ${label('js_in_lavorazione')}
    </button>
    <button id="maint-tab-storico" type="button" class="tab" @click=${() => switchMaintTab('storico')}>
      ${label('js_storico_lavori')}
    </button>
  </nav>
  <div id="maintenance-ticket-list"></div>
  <div id="maintenance-ticket-list-end"></div>
`;

/** Adds the page for maintenance workers, hidden at first. After their sign-in, they see only this page. */
export function drawMaintenanceDashboard() {
  const page = document.createElement('main');
  page.id = 'maintenance-dashboard';
  page.className = 'stack hidden';
  document.body.append(page);
  render(dashboard, page);
  fillMarkers(page);
}

export function switchMaintTab(tab: MaintenanceTab) {
  currentMaintTab = tab;
  markTab(element(`maint-tab-${tab}`)!);
  loadMaintenanceDashboard();
}

/** Shows the maintenance worker's tickets in the open tab, and keeps the list updated. */
export function loadMaintenanceDashboard() {
  jobs.show([], true);
  draw(html`<p class="empty">${text('js_sincronizzazione')}</p>`);
  const worker = auth.currentUser?.email;
  if (!worker) return;
  _maintUnsubscribe?.();
  _maintUnsubscribe = followTicketsOf(
    worker,
    TABS[currentMaintTab].states,
    (tickets) => jobs.show(tickets),
    () => draw(html`<p class="notice warn" role="status">${text('js_err_offline')}</p>`),
  );
}

const draw = (content: unknown) => {
  render(content, element('maintenance-ticket-list')!);
};

const card = (ticket: ListedTicket) => html`
  <li class="card job" data-state=${stateName(ticket)}>
    <header>
      <p class="muted">📍 ${ticket.locale}</p>
      ${stateChip(ticket)}
      <h2>${ticket.macchinario}</h2>
    </header>
    ${
      ticket.stato_rilevamento && ticket.stato_rilevamento !== 'MANUALE'
        ? html`<p><b>${spoken('Rilevato:', 'Found:')}</b> ${findingOf(ticket)}</p>`
        : nothing
    }
    <p><b>${text('js_prob_segnalato')}</b> ${ticket.azione_immediata}</p>
    <p><b>${text('js_nota_ufficio')}</b> ${officeNote(ticket) || text('js_nessuna_nota_agg')}</p>
    ${ticket.stato_ticket === assigned && ticket.esito_manutentore ? lastReport(ticket) : nothing}
    ${currentMaintTab === 'coda' ? nextStep(ticket) : ending(ticket)}
  </li>
`;

/** The list is drawn in steps: after some years, a worker has thousands of jobs. */
const jobs = longList('maintenance-ticket-list', card, () => {
  const { sign, none } = TABS[currentMaintTab];
  return `${sign} ${text(none)}`;
});

const lastReport = ({ esito_manutentore, note_manutentore }: ListedTicket) => html`
  <div class="notice warn">
    <p><b>${text('js_ultimo_agg_da_te')}</b> ${esito_manutentore}</p>
    <p>"${note_manutentore}"</p>
  </div>
`;

const nextStep = ({ id, stato_ticket, macchinario, locale }: ListedTicket) =>
  stato_ticket === repaired
    ? html`<p class="muted">${text('js_in_attesa_store')}</p>`
    : html`<button type="button" class="btn" @click=${() => openMaintenanceModal(id, `${macchinario} 📍 ${locale}`)}>${text('js_gestisci_int')}</button>`;

const ending = ({ data_chiusura, note_chiusura }: ListedTicket) => html`
  <footer>
    <p><b>${text('js_archiviato')}</b> ${data_chiusura || 'N/D'}</p>
    <p><b>${text('js_note_chiusura_uff')}</b> ${note_chiusura || spoken('Nessuna nota', 'No note')}</p>
  </footer>
`;
