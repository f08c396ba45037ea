import { html, nothing } from 'lit-html';
import { operatorName } from '../../register/register-record';
import type { TextKey } from '../../shell/dictionary';
import { printLine, withoutSymbols } from '../../shell/pdf';
import { getPrintText } from '../../shell/print-texts';
import type { ListedTicket } from '../../tickets/ticket-record';
import { actionOf, officeNote, openedAt } from '../../tickets/ticket-texts';
import type { Section } from '../section';

/** Non-conformities, and how they were resolved. */
export const tickets = (): Section<ListedTicket> => ({
  choice: 'ticket',
  title: printLine('js_rep_sto_nc'),
  look: 'ticket-table-mini',
  rows: (gathered) => gathered.tickets,
  columns: [
    {
      heading: getPrintText('js_sede_stato'),
      width: 14,
      cell: ({ locale, stato_ticket }) =>
        html`<b>${locale}</b><small class="line print-danger">${clean(stato_ticket)}</small>`,
    },
    {
      heading: getPrintText('js_guasto_ril'),
      width: 17,
      cell: ({ macchinario, stato_rilevamento }) =>
        html`<b>${clean(macchinario)}</b><span class="line bad">${clean(stato_rilevamento)}</span>`,
    },
    { heading: getPrintText('js_ape_allarme'), width: 23, cell: opening },
    { heading: getPrintText('js_presa_carico'), width: 23, cell: takingOver },
    { heading: getPrintText('js_risoluzione_lbl'), width: 23, cell: resolution },
  ],
});

const clean = (words = '') => withoutSymbols(words);

const line = (label: string, words: string | undefined) => html`<span class="line">${label} ${words}</span>`;
const labelled = (key: TextKey, words: string | undefined) => line(printLine(key, '/'), words);

const opening = (ticket: ListedTicket) => html`
  ${labelled('js_data_lbl', openedAt(ticket) || 'N/A')}
  ${line('Op:', operatorName(ticket.operatore_apertura) || printLine('js_sistema', '/'))}
  ${labelled('js_azione_lbl', clean(actionOf(ticket)))}
`;

function takingOver(ticket: ListedTicket) {
  const { note_presa_carico, manutentore_assegnato: worker } = ticket;
  if (!note_presa_carico && !worker) return html`<i class="quiet">${printLine('js_non_preso_carico')}</i>`;
  return html`
    ${labelled('js_data_lbl', ticket.data_presa_carico || '---')}
    ${line('Op:', operatorName(ticket.operatore_presa_carico) || '---')}
    ${worker ? line('Tech:', operatorName(worker)) : nothing}
    ${labelled('js_note_lbl', clean(officeNote(ticket)))}
  `;
}

/** The final notes of the maintenance worker, the store and the office. */
const resolution = (ticket: ListedTicket) => html`
  ${
    ticket.esito_manutentore
      ? html`
          <div class="ticket-step">
            ${line('[TECNICO]', ticket.data_intervento_manutentore)}
            ${line('Esito:', clean(ticket.esito_manutentore))}
            ${line('Firma:', clean(ticket.firma_manutentore) || '--')}
            ${line('Note:', clean(ticket.note_manutentore))}
          </div>
        `
      : nothing
  }
  ${
    ticket.note_conferma_locale
      ? html`
          <div class="ticket-step">
            ${line('[STORE]', ticket.data_conferma_locale)}
            ${line('Verifica:', clean(ticket.note_conferma_locale))}
          </div>
        `
      : nothing
  }
  ${
    ticket.note_chiusura
      ? html`
          ${line('[UFFICIO]', `${ticket.data_chiusura ?? ''} (${operatorName(ticket.operatore_chiusura)})`)}
          ${line('Note:', clean(ticket.note_chiusura))}
        `
      : html`<b class="bad">${printLine('js_ticket_ancora_aperto')}</b>`
  }
`;
