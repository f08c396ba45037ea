import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { partsOfNote } from '../ordering/ingredients';
import { isVariant } from '../ordering/lines';
import type { OpenOrder, OrderLine } from '../ordering/order';
import { whileAtWork } from '../shell/busy-button';
import { calendarDay, dayAndMonthText, minutesSince } from '../shell/dates';
import { spoken } from '../shell/dictionary';
import type { Call, DisplayTicket } from './display-tickets';
import { ripristinaUscitaKDS, smarcaUscitaKDS, toggleStatoPiattoKDS } from './marking';
import { isForCustomer } from './urgency';
import './ticket.css';

/** Draws the tickets. Each keeps its element when others change, so that a press hits the ticket that the cook saw. */
export const ticketBoard = (tickets: DisplayTicket[], now: number) =>
  tickets.length
    ? html`
        <div class="kds-tickets">
          ${repeat(
            tickets,
            ({ order, course, call }) => `${order.id} ${course} ${call === 'done'}`,
            (ticket) => ticketCard(ticket, now),
          )}
        </div>
      `
    : html`<p class="kds-nothing"><span>☕</span> ${spoken('Nessun ordine in questa postazione.', 'No order for this station.')}</p>`;

const ticketCard = ({ order, course, call, lines }: DisplayTicket, now: number) => html`
  <article class="kds-ticket" data-call=${call} tabindex="-1">
    <header>
      ${isForCustomer(order) ? customer(order) : table(order, now)}
    </header>
    <h3>
      ${TITLES[call]?.() ?? takeawayTitle(order, now)}
      ${isForCustomer(order) ? nothing : html`<small>(${spoken('PORTATA', 'COURSE')} ${course})</small>`}
    </h3>
    <ul>${lines.map(([line, position]) => html`<li>${dish(order, line, position)}</li>`)}</ul>
    ${courseButton(order, course, call)}
  </article>
`;

const sender = ({ operatore }: OpenOrder) => html`<span>👨‍🍳 ${operatore || 'Cameriere'}</span>`;

const table = (order: OpenOrder, now: number) => html`
  <strong>🍽️ ${spoken('Tavolo', 'Table')} ${order.tavolo}</strong>
  <span class="kds-age">⏱️ ${minutesSince(order.timestamp_invio, now)}m</span>
  <p><span>📍 ${order.sala}</span> ${sender(order)}</p>
`;

function customer(order: OpenOrder) {
  const { metodo_consegna, orario_ritiro, cliente_nome, indirizzo_via } = order;
  const isDelivered = metodo_consegna === 'consegna';
  return html`
    <strong class="kds-customer">
      ${isDelivered ? `🛵 ${spoken('CONSEGNA', 'DELIVERY')}` : `🛍️ ${spoken('RITIRO BANCO', 'COLLECTION')}`}
      (${orario_ritiro || '--:--'})
    </strong>
    <p>
      <span>👤 ${cliente_nome || spoken('Cliente', 'Customer')}</span>
      ${isDelivered && indirizzo_via ? html`<span>📍 ${indirizzo_via}</span>` : nothing}
      ${sender(order)}
    </p>
  `;
}

/** Titles of tickets. Takeaways that are not due yet have their time as title instead. */
const TITLES: Partial<Record<Call, () => string>> = {
  done: () => `✔️ ${spoken('PRONTO', 'READY')}`,
  recalled: () => `🔄 ${spoken('RICHIAMATO', 'RECALLED')}`,
  'at once': () => `🔥 ${spoken('PREPARARE SUBITO!', 'PREPARE AT ONCE!')}`,
  now: () => `🔥 ${spoken('PREPARARE ORA', 'PREPARE NOW')}`,
  waiting: () => `⏳ ${spoken('IN ATTESA', 'WAITING')}`,
};

function takeawayTitle({ orario_ritiro, data_ritiro }: OpenOrder, now: number) {
  const isToday = !data_ritiro || data_ritiro === calendarDay(now);
  const day = isToday ? '' : ` ${spoken('del', 'on')} ${dayAndMonthText(data_ritiro, 'it')}`;
  return `🛍️ ${spoken('PER LE', 'FOR')} ${orario_ritiro || '--:--'}${day}`;
}

function dish({ id }: OpenOrder, line: OrderLine, position: number) {
  const isReady = line.stato_kds === 'pronto' || line.stato_kds === 'consegnato';
  return html`
    <button
      type="button"
      class="kds-dish"
      aria-pressed=${isReady}
      @click=${(event: Event) => whileAtWork(event, toggleStatoPiattoKDS(id, position, line.stato_kds))}
    >
      <span>${isReady ? html`<span class="kds-tick">✔️ </span>` : nothing}<b>${line.qty}x</b> ${line.nome}</span>
      ${details(line)}
    </button>
  `;
}

/** How the dish is made: variants such as the dough, omissions, extras and notes. */
function details({ note, extra_aggiunti = [] }: OrderLine) {
  const { removed, remarks } = partsOfNote(note);
  return [
    ...extra_aggiunti.filter(isVariant).map(({ nome }) => `🍕 ${nome}`),
    ...removed.map((part) => `❌ ${part}`),
    ...extra_aggiunti.filter((extra) => !isVariant(extra)).map(({ nome }) => `+ ${nome}`),
    ...remarks.map((part) => `⚠️ ${part}`),
  ].map((detail) => html`<small>${detail}</small>`);
}

const isDueNow = (call: Call) => call === 'now' || call === 'at once' || call === 'recalled';

const courseButton = (order: OpenOrder, course: number, call: Call) =>
  call === 'done'
    ? html`
        <button type="button" class="btn btn-quiet" @click=${(event: Event) => whileAtWork(event, ripristinaUscitaKDS(order.id, course))}>
          🔄 ${spoken('RIMETTI IN LISTA', 'PUT BACK')}
        </button>
      `
    : html`
        <button type="button" class="btn ${isDueNow(call) ? '' : 'btn-quiet'}" @click=${(event: Event) => whileAtWork(event, smarcaUscitaKDS(order.id, course))}>
          <span class="sign">✔️</span> ${isForCustomer(order) ? spoken('SMARCA ORDINE', 'ORDER DONE') : spoken('SMARCA TUTTO', 'ALL DONE')}
        </button>
      `;
