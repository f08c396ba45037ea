import { html, render, type TemplateResult } from 'lit-html';
import type { RegisterView } from '../frame/subsystem';
import { operations } from '../ground/operations';
import { element } from '../ground/page';
import { label } from '../shell/dictionary';
import { dayFilter, filters, periods } from './filters';
import { registerDays } from './period';
import { applyCorrectFilter, setLocalRegPreset, setViews, switchRegistroView } from './views';
import './register.css';

const tabOf = ({ id, tab }: RegisterView) => html`
  <button id=${tab.id} type="button" class="tab" @click=${() => switchRegistroView(id)}>
    ${tab.icon} ${label(tab.name)}
  </button>
`;

/** Opens the tickets in a dialog above the register. The tab of the register's open view stays active. */
function openTickets(event: Event) {
  event.stopPropagation();
  operations.openTicketModal('LOCALE');
}

const ticketTab = () => html`
  <button id="btn-reg-ticket" type="button" class="tab" @click=${openTickets}>
    🛠️ ${label('reg_tab_ticket')} <span id="badge-reg-ticket" class="badge hidden">0</span>
  </button>
`;

function dayTyped() {
  registerDays.choose(null);
  applyCorrectFilter();
}

const controls = filters({
  id: 'local-reg-controls',
  atHand: periods(['oggi', 'settimana', 'mese'], setLocalRegPreset),
  rest: html`
    <header class="register-sync">
      <h2>🔍 ${label('reg_filtri_ril_testo')}</h2>
      <p>Cloud Sync <b>${label('reg_sync_attivo')}</b></p>
    </header>
    ${dayFilter('filter-date-start', label('reg_da'), dayTyped)}
    ${dayFilter('filter-date-end', label('reg_a'), dayTyped)}
    <div id="register-filters"></div>
  `,
});

/**
 * The register screen, for one store or for all stores. For all stores, other controls replace the tabs and filters.
 */
export const registerScreen = html`
  <section id="sa-register-controls" class="stack hidden"></section>
  <nav id="local-reg-tabs-container" class="tabs" aria-labelledby="heading-registro"></nav>
  ${controls}
  <div id="register-views" class="stack"></div>
`;

/** Draws the register's views, and the controls that it has when it shows all stores. */
export function drawRegister(brought: RegisterView[], groupControls: TemplateResult) {
  const views = setViews(brought);
  render([views.map(tabOf), ticketTab()], element('local-reg-tabs-container')!);
  render(
    views.map(({ id, filters }) => filters && html`<div id="filters-${id}">${filters}</div>`),
    element('register-filters')!,
  );
  render(
    views.map(
      ({ id, content }) => html`<section id="view-reg-${id}" class="stack hidden">${content}</section>`,
    ),
    element('register-views')!,
  );
  render(groupControls, element('sa-register-controls')!);
}
