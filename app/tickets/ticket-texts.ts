import { recordedAt } from '../shell/dates';
import type { ListedTicket } from './ticket-record';

const MARK = 'Note ufficio:';

/** What the office has written. The note of an assignment also names the worker, who is shown apart from it. */
export const officeNote = ({ note_presa_carico: note = '' }: ListedTicket) =>
  note.includes(MARK) ? note.slice(note.indexOf(MARK) + MARK.length).trim() : note;

/** When the ticket was opened, or nothing where it does not say. */
export const openedAt = (ticket: ListedTicket) =>
  recordedAt(ticket.timestamp_apertura, ticket.data_apertura || ticket.data_stringa_apertura);

/** What was measured and how it was judged. A pest is found without a temperature. */
export function findingOf({ temperatura_rilevata, cloro, ph, stato_rilevamento = '' }: ListedTicket) {
  if (temperatura_rilevata === undefined) return stato_rilevamento;
  const ofPool = [...(cloro == null ? [] : [`Cl: ${cloro}`]), ...(ph == null ? [] : [`pH: ${ph}`])];
  return `${[`${temperatura_rilevata}°C`, ...ofPool].join(' | ')} - ${stato_rilevamento}`;
}

/** What was done at once, for paper, with the staff's own words behind it: the action may be 'Altro (vedi note)'. */
export const actionOf = ({ azione_immediata, note_aggiuntive }: ListedTicket) =>
  [azione_immediata, note_aggiuntive].filter(Boolean).join(' - ');
