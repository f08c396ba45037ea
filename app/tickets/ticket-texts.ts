import { legalDateText } from '../shell/dates';
import type { ListedTicket } from './ticket-record';

const MARK = 'Note ufficio:';

/** What the office has written. The note of an assignment also names the worker, who is shown apart from it. */
export const officeNote = ({ note_presa_carico: note = '' }: ListedTicket) =>
  note.includes(MARK) ? note.slice(note.indexOf(MARK) + MARK.length).trim() : note;

/** When the ticket was opened, or nothing where it does not say. */
export const openedAt = ({ data_apertura, timestamp_apertura }: ListedTicket) =>
  data_apertura || (timestamp_apertura ? legalDateText(timestamp_apertura) : '');

/** What was measured and how it was judged. A pest is found without a temperature. */
export const findingOf = ({ temperatura_rilevata, stato_rilevamento = '' }: ListedTicket) =>
  temperatura_rilevata === undefined ? stato_rilevamento : `${temperatura_rilevata}°C - ${stato_rilevamento}`;
