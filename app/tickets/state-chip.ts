import { html, nothing } from 'lit-html';
import { type ListedTicket, TICKET_STATES } from './ticket-record';

/** The name of a ticket's state in the CSS. */
export const stateName = ({ stato_ticket }: ListedTicket) =>
  Object.entries(TICKET_STATES).find(([, words]) => words === stato_ticket)?.[0] ?? nothing;

/** The state of a ticket, in its colour. */
export const stateChip = (ticket: ListedTicket) =>
  html`<span class="chip ticket-state" data-state=${stateName(ticket)}>${ticket.stato_ticket}</span>`;
