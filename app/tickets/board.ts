import { html, render } from 'lit-html';
import { markTab } from '../frame/tab-marks';
import { element, show, write } from '../ground/page';
import { reasonOf } from '../shell/dialogs';
import { label, spoken, type TextKey, text } from '../shell/dictionary';
import { listed } from '../shell/listed';
import { openSheet, type Sheet } from '../shell/sheets';
import type { ClosedFilter } from './closed-period';
import { ticketCard } from './ticket-card';
import { type BoardMode, type BoardTab, chosen, loadTickets, shownTickets } from './ticket-list';

const period = (filter: ClosedFilter, name: TextKey) => html`
  <button
    type="button"
    class="btn btn-quiet"
    data-period=${filter}
    aria-pressed=${filter === chosen.closed}
    @click=${() => setClosedTicketFilter(filter)}
  >${label(name)}</button>
`;

export const ticketBoard: Sheet = {
  id: 'ticket-board',
  needsServer: true,
  heading: html`🛠️ ${label('tck_modal_titolo_testo')}`,
  content: html`
    <nav class="tabs" aria-labelledby="ticket-board-title">
      <button id="tck-tab-aperti" type="button" class="tab active" @click=${() => switchTicketTab('aperti')}>
        🔴 ${label('tck_tab_aperti_testo')} (<span id="tck-open-count">…</span>)
      </button>
      <button id="tck-tab-chiusi" type="button" class="tab" @click=${() => switchTicketTab('chiusi')}>
        🟢 ${label('tck_tab_chiusi_testo')}
      </button>
    </nav>
    <div id="ticket-closed-filters" class="hidden">
      ${period('oggi', 'tck_filtro_oggi')} ${period('ieri', 'tck_filtro_ieri')}
      ${period('mese_corso', 'tck_filtro_mese_corso')} ${period('mese_prec', 'tck_filtro_mese_prec')}
      ${period('anno', 'tck_filtro_anno')}
    </div>
    <div id="ticket-list"></div>
  `,
};

export function openTicketModal(mode: BoardMode) {
  chosen.mode = mode;
  openSheet(ticketBoard.id);
  switchTicketTab('aperti');
}

export function switchTicketTab(tab: BoardTab) {
  chosen.tab = tab;
  markTab(element(`tck-tab-${tab}`)!);
  show('ticket-closed-filters', tab === 'chiusi');
  return loadTickets();
}

export function setClosedTicketFilter(filter: ClosedFilter) {
  chosen.closed = filter;
  for (const chip of element('ticket-closed-filters')!.querySelectorAll<HTMLElement>('[data-period]'))
    chip.ariaPressed = String(chip.dataset.period === filter);
  return loadTickets();
}

/** The IDs of the expanded tickets. */
const expanded = new Set<string>();

export function drawTickets() {
  const tickets = shownTickets.value;
  // While the tickets load, do not show the number of another store.
  if (chosen.tab === 'aperti') write('tck-open-count', Array.isArray(tickets) ? String(tickets.length) : '…');
  if (!tickets) {
    expanded.clear();
    return draw(html`<p class="empty">📡 ${text('js_caricamento_ticket')}</p>`);
  }
  if (tickets instanceof Error)
    return draw(html`<p class="notice bad" role="alert">${text('js_errore')}${reasonOf(tickets)}</p>`);

  const card = (ticket: (typeof tickets)[number]) =>
    ticketCard(ticket, expanded.has(ticket.id), () => toggleTicketDetails(ticket.id));
  draw(listed(tickets, card, spoken('🎉 Nessun ticket trovato.', '🎉 No tickets found.')));
}

const draw = (content: unknown) => {
  render(content, element('ticket-list')!);
};

/** Shows or hides a ticket's history and its next step. */
export function toggleTicketDetails(id: string) {
  const isShown = expanded.delete(id);
  if (!isShown) expanded.add(id);
  drawTickets();
  if (isShown) return;
  const toCard = () => element(`ticket-${id}`)?.scrollIntoView({ behavior: 'smooth', block: 'start' });
  setTimeout(toCard, 50);
}
