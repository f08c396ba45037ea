import { html, nothing, type TemplateResult } from 'lit-html';
import { operatorName } from '../register/register-record';
import { whileButtonWorks } from '../shell/busy-button';
import { spoken, text } from '../shell/dictionary';
import { closeTicket, takeChargeTicket, verifyLocalTicket } from './actions';
import { stateChip, stateName } from './state-chip';
import { mayTake } from './steps';
import { type ListedTicket, TICKET_STATES } from './ticket-record';
import { findingOf, officeNote, openedAt } from './ticket-texts';

/** A ticket on the ticket board. It expands to show its history and the possible next step. */
export const ticketCard = (ticket: ListedTicket, isUnfolded: boolean, toggle: () => void) => html`
  <li id="ticket-${ticket.id}" class="ticket" data-state=${stateName(ticket)}>
    <button type="button" class="ticket-head" aria-expanded=${isUnfolded} @click=${toggle}>
      <strong>${ticket.macchinario}</strong>
      <span class="ticket-store">📍 ${ticket.locale}</span>
      ${stateChip(ticket)}
      <span class="ticket-day">${(openedAt(ticket) || 'N/D').split(',')[0]}</span>
    </button>
    ${isUnfolded ? html`<div class="ticket-course">${course(ticket)} ${nextStep(ticket)}</div>` : nothing}
  </li>
`;

const course = (ticket: ListedTicket) => html`
  <ol>
    ${opening(ticket)} ${office(ticket)} ${report(ticket)} ${verification(ticket)} ${closing(ticket)}
  </ol>
`;

const fact = (name: string, value: string | undefined) => html`<p><b>${name}</b> ${value}</p>`;

const by = (email: string | undefined, nobody = '') =>
  fact(spoken('Da:', 'By:'), operatorName(email) || nobody);

const opening = (ticket: ListedTicket) => html`
  <li data-state="open">
    <h3>🔴 ${spoken('APERTO IL:', 'OPENED ON:')} ${openedAt(ticket) || 'N/D'}</h3>
    ${by(ticket.operatore_apertura, spoken('Sistema', 'System'))}
    ${
      ticket.stato_rilevamento === 'MANUALE'
        ? fact(spoken('Dettagli:', 'Details:'), ticket.azione_immediata)
        : html`
            ${fact(spoken('Problema:', 'Problem:'), findingOf(ticket))}
            ${fact(spoken('Azione:', 'Action:'), ticket.azione_immediata)}
          `
    }
  </li>
`;

const office = (ticket: ListedTicket) =>
  ticket.note_presa_carico || ticket.manutentore_assegnato
    ? html`
        <li data-state="inCharge">
          <h3>📋 ${spoken('Assegnazione / Presa in Carico', 'Assigned / Accepted')}</h3>
          ${
            ticket.manutentore_assegnato
              ? fact(spoken('Assegnato a:', 'Assigned to:'), operatorName(ticket.manutentore_assegnato))
              : nothing
          }
          ${fact(spoken('Nota Ufficio:', 'Head office note:'), officeNote(ticket) || text('js_nessuna_nota_agg'))}
        </li>
      `
    : nothing;

const report = (ticket: ListedTicket) =>
  ticket.esito_manutentore
    ? html`
        <li data-state="repaired">
          <h3>🔵 ${spoken('RAPPORTO TECNICO', 'TECHNICIAN’S REPORT')}</h3>
          <p>${ticket.esito_manutentore}</p>
          ${fact(spoken('Data:', 'Date:'), ticket.data_intervento_manutentore)}
          ${fact(spoken('Firma:', 'Signature:'), ticket.firma_manutentore || 'N/D')}
          <p class="ticket-note">${ticket.note_manutentore}</p>
        </li>
      `
    : nothing;

const verification = (ticket: ListedTicket) =>
  ticket.note_conferma_locale
    ? html`
        <li data-state="verified">
          <h3>🟣 ${spoken('VERIFICA LOCALE:', 'CHECKED BY THE STORE:')} ${ticket.data_conferma_locale}</h3>
          ${by(ticket.operatore_conferma)}
          <p class="ticket-note">${ticket.note_conferma_locale}</p>
        </li>
      `
    : nothing;

const closing = (ticket: ListedTicket) =>
  ticket.note_chiusura
    ? html`
        <li data-state="closed">
          <h3>🟢 ${spoken('CHIUSO DEFINITIVAMENTE IL:', 'CLOSED FOR GOOD ON:')} ${ticket.data_chiusura}</h3>
          ${by(ticket.operatore_chiusura)}
          <p class="ticket-note">${ticket.note_chiusura}</p>
        </li>
      `
    : nothing;

/** A button on the ticket, such as "Accept". It ignores further presses until the first one is handled. */
const button = (words: string, press: () => Promise<void>, look = '') => {
  const pressed = ({ currentTarget }: Event) =>
    whileButtonWorks(currentTarget as HTMLButtonElement, words, press);
  return html`<button type="button" class="btn ${look}" @click=${pressed}>${words}</button>`;
};

const waiting = (words: string) => html`<p class="muted">${words}</p>`;

/** The button for the user's next step, or a note that says whom the ticket waits for. */
function nextStep({ id, stato_ticket }: ListedTicket): TemplateResult | typeof nothing {
  const closes = mayTake('close');
  switch (stato_ticket) {
    case TICKET_STATES.open:
      return mayTake('takeCharge')
        ? button(spoken('🙋‍♂️ ASSEGNA / PRENDI IN CARICO', '🙋‍♂️ ASSIGN / ACCEPT'), () => takeChargeTicket(id))
        : waiting(
            spoken(
              "⏳ In attesa di presa in carico dall'Ufficio.",
              '⏳ Waiting for head office to accept it.',
            ),
          );
    case TICKET_STATES.inCharge:
    case TICKET_STATES.assigned:
      return closes
        ? button(spoken('✅ FORZA CHIUSURA', '✅ CLOSE ANYWAY'), () => closeTicket(id))
        : waiting(
            spoken(
              '⏳ Lavorazione in corso da parte del tecnico/ufficio...',
              '⏳ The technician or head office is working on it...',
            ),
          );
    case TICKET_STATES.repaired:
      if (mayTake('verify'))
        return button(
          spoken('👀 VERIFICA INTERVENTO', '👀 CHECK THE REPAIR'),
          () => verifyLocalTicket(id),
          'pulsing',
        );
      return closes
        ? html`
            ${waiting(spoken('⏳ In attesa di verifica da parte dello store.', '⏳ Waiting for the store to check it.'))}
            ${button(spoken('(Forza Chiusura Ufficio)', '(Close anyway)'), () => closeTicket(id), 'btn-quiet')}
          `
        : nothing;
    case TICKET_STATES.verified:
      return closes
        ? button(
            spoken('✅ ARCHIVIA DEFINITIVAMENTE', '✅ ARCHIVE FOR GOOD'),
            () => closeTicket(id),
            'pulsing',
          )
        : waiting(
            spoken(
              '✅ Verificato. In attesa di archiviazione ufficio.',
              '✅ Checked. Waiting for head office to archive it.',
            ),
          );
    default:
      return nothing;
  }
}
