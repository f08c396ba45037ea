import { type CollectionReference, collection, doc, type WriteBatch } from 'firebase/firestore';
import { db } from '../ground/database';

/** The states of a ticket. They are compared as whole texts, signs included. */
export const TICKET_STATES = {
  open: 'APERTO 🔴',
  inCharge: 'IN CARICO 🟡',
  assigned: 'ASSEGNATO 🟠',
  repaired: 'INTERVENTO ESEGUITO 🔵',
  verified: 'VERIFICATO LOCALE 🟣',
  closed: 'CHIUSO 🟢',
} as const;

export type TicketState = (typeof TICKET_STATES)[keyof typeof TICKET_STATES];

/** All states in which somebody still has to act. */
export const OPEN_STATES = Object.values(TICKET_STATES).filter((state) => state !== TICKET_STATES.closed);

/** Something that is not as it should be, from the moment it is found until the office closes it. */
export interface Ticket {
  /** The store. */
  locale: string;
  /** What it is about: equipment, an object named by hand, a pest. */
  macchinario: string;
  /** The outcome of the reading or of the intervention that found it; "MANUALE" when reported by hand. */
  stato_rilevamento: string;
  temperatura_rilevata?: number;
  /** What was done at once, or what the problem is. */
  azione_immediata: string;
  note_aggiuntive?: string;
  /** The full e-mail address, as in all fields that name somebody. */
  operatore_apertura: string;
  /** In the legal language. A ticket has this text or the next one. */
  data_apertura?: string;
  /** In the way of the device that opened it. */
  data_stringa_apertura?: string;
  timestamp_apertura: number;
  stato_ticket: TicketState;
  timestamp_ultimo_agg: number;

  // The office takes it over, or hands it to a maintenance worker.
  operatore_presa_carico?: string;
  data_presa_carico?: string;
  note_presa_carico?: string;
  manutentore_assegnato?: string;

  // The worker reports.
  esito_manutentore?: string;
  note_manutentore?: string;
  firma_manutentore?: string;
  data_intervento_manutentore?: string;

  // The store checks the repair.
  note_conferma_locale?: string;
  operatore_conferma?: string;
  data_conferma_locale?: string;

  // The office closes it.
  operatore_chiusura?: string;
  data_chiusura?: string;
  note_chiusura?: string;
}

export const tickets = () => collection(db, 'ticket_nc') as CollectionReference<Ticket>;

type Found = Omit<Ticket, 'stato_ticket' | 'timestamp_apertura' | 'timestamp_ultimo_agg'>;

/** Opens a ticket together with the record of what was found. */
export const openTicket = (batch: WriteBatch, found: Found, moment: Date) =>
  batch.set(doc(tickets()), {
    ...found,
    stato_ticket: TICKET_STATES.open,
    timestamp_apertura: moment.getTime(),
    timestamp_ultimo_agg: moment.getTime(),
  });
