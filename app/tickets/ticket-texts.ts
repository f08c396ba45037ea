import { recordedAt } from '../shell/dates';
import type { ListedTicket } from './ticket-record';

const MARK = 'Note ufficio:';

/** Returns the office's note. The stored text may also name the assigned worker, who is left out here. */
export const officeNote = ({ note_presa_carico: note = '' }: ListedTicket) =>
  note.includes(MARK) ? note.slice(note.indexOf(MARK) + MARK.length).trim() : note;

/** When the ticket was opened, or an empty text if unknown. */
export const openedAt = (ticket: ListedTicket) =>
  recordedAt(ticket.timestamp_apertura, ticket.data_apertura || ticket.data_stringa_apertura);

/** The measured values and their outcome. Without a measured temperature, only the outcome. */
export function findingOf({ temperatura_rilevata, cloro, ph, stato_rilevamento = '' }: ListedTicket) {
  if (temperatura_rilevata === undefined) return stato_rilevamento;
  const ofPool = [...(cloro == null ? [] : [`Cl: ${cloro}`]), ...(ph == null ? [] : [`pH: ${ph}`])];
  return `${[`${temperatura_rilevata}°C`, ...ofPool].join(' | ')} - ${stato_rilevamento}`;
}

/** The corrective action for printing, with the staff's note, as the action may be 'Altro (vedi note)'. */
export const actionOf = ({ azione_immediata, note_aggiuntive }: ListedTicket) =>
  [azione_immediata, note_aggiuntive].filter(Boolean).join(' - ');
