import { type CollectionReference, collection, doc, type WriteBatch } from 'firebase/firestore';
import { readManyOnServer } from '../ground/bulk';
import { storeNow } from '../ground/clock';
import { db } from '../ground/database';
import { follow, followAlways } from '../ground/listeners';
import { newBatch } from '../ground/new-records';
import { isAnswer, withId } from '../ground/reading';
import { type Selection, select } from '../ground/selection';
import { asNumber, asText, asWhen, filled, type Kinds, readAs, settle } from '../ground/stored';
import { changeOnServer } from '../ground/writing';

/** The states of a ticket. They are compared as whole texts, with their emoji. */
export const TICKET_STATES = {
  open: 'APERTO 🔴',
  inCharge: 'IN CARICO 🟡',
  assigned: 'ASSEGNATO 🟠',
  repaired: 'INTERVENTO ESEGUITO 🔵',
  verified: 'VERIFICATO LOCALE 🟣',
  closed: 'CHIUSO 🟢',
} as const;

export type TicketState = (typeof TICKET_STATES)[keyof typeof TICKET_STATES];

/** All states of a ticket that is not closed yet. */
const OPEN_STATES = Object.values(TICKET_STATES).filter((state) => state !== TICKET_STATES.closed);

/** A fault, from the moment it is found until the office closes it. */
export interface Ticket {
  /** The store. */
  locale: string;
  /** What the ticket is about: a machine, a pest, or an object whose name the user has typed. */
  macchinario: string;
  /**
   * The outcome of the reading, or of the pest control visit, that found the fault; "MANUALE" when reported by hand.
   */
  stato_rilevamento: string;
  temperatura_rilevata?: number;
  /** Chlorine and pH are measured only in pools. */
  cloro?: number | null;
  ph?: number | null;
  /**
   * If a reading opened the ticket: what the staff did at once. If the staff opened it by hand: what the problem is.
   */
  azione_immediata: string;
  note_aggiuntive?: string;
  /** Full e-mail address of the user who opened the ticket. The other operator fields hold addresses, too. */
  operatore_apertura: string;
  /** When the ticket was opened, as a text in the legal language. Only for tickets opened by hand. */
  data_apertura?: string;
  /** When the ticket was opened, as a text in the format of the device. Only for tickets opened by a reading. */
  data_stringa_apertura?: string;
  timestamp_apertura: number;
  stato_ticket: TicketState;
  timestamp_ultimo_agg: number;

  // Set when the office takes the ticket over, or hands it to a maintenance worker.
  operatore_presa_carico?: string;
  data_presa_carico?: string;
  note_presa_carico?: string;
  manutentore_assegnato?: string;

  // The following fields are set when the maintenance worker reports on the job.
  esito_manutentore?: string;
  note_manutentore?: string;
  firma_manutentore?: string;
  data_intervento_manutentore?: string;

  // Set when the store confirms the repair, or sends the ticket back to the office.
  note_conferma_locale?: string;
  operatore_conferma?: string;
  data_conferma_locale?: string;

  // The following fields are set when the office closes the ticket.
  operatore_chiusura?: string;
  data_chiusura?: string;
  note_chiusura?: string;
}

/** The text fields of a ticket. A number stored in one of them is converted to text. */
const TEXTS = [
  'locale',
  'macchinario',
  'stato_rilevamento',
  'azione_immediata',
  'note_aggiuntive',
  'operatore_apertura',
  'data_apertura',
  'data_stringa_apertura',
  'stato_ticket',
  'operatore_presa_carico',
  'data_presa_carico',
  'note_presa_carico',
  'manutentore_assegnato',
  'esito_manutentore',
  'note_manutentore',
  'firma_manutentore',
  'data_intervento_manutentore',
  'note_conferma_locale',
  'operatore_conferma',
  'data_conferma_locale',
  'operatore_chiusura',
  'data_chiusura',
  'note_chiusura',
] satisfies (keyof Ticket)[];

const KINDS: Kinds<Ticket> = {
  ...Object.fromEntries(TEXTS.map((field) => [field, asText as () => string])),
  temperatura_rilevata: asNumber,
  cloro: asNumber,
  ph: asNumber,
  timestamp_apertura: asWhen,
  timestamp_ultimo_agg: asWhen,
};

const tickets = (): CollectionReference<Ticket> =>
  collection(db, 'ticket_nc').withConverter(readAs((stored) => settle(filled(stored), KINDS)));

/** A ticket for display. Its fields depend on how it was opened, and old tickets may lack others, too. */
export type ListedTicket = Partial<Ticket> & { id: string };

type Conditions = NonNullable<Selection<Ticket>['where']>;

const IS_OPEN: Conditions = [['stato_ticket', 'in', OPEN_STATES]];

/** Listens to the number of open tickets in one store or all. */
export const followOpenTickets = (
  store: string | undefined,
  show: (count: number) => void,
  slot = 'unsubTicketBadge',
) =>
  follow(
    slot,
    select({ from: tickets(), where: store ? [...IS_OPEN, ['locale', '==', store]] : IS_OPEN }),
    (found) => isAnswer(found) && show(found.size),
    ({ message }) => console.warn('Listener Ticket Error: ', message),
  );

/** Listens to a maintenance worker's tickets until the page closes or the returned function is called. */
export const followTicketsOf = (
  worker: string,
  states: readonly TicketState[],
  show: (tickets: ListedTicket[]) => void,
  nobodyKnows: () => void,
) =>
  followAlways(
    select({
      from: tickets(),
      where: [
        ['manutentore_assegnato', '==', worker],
        ['stato_ticket', 'in', states],
      ],
    }),
    (found) => (isAnswer(found) ? show(found.docs.map(withId)) : nobodyKnows()),
  );

/** Returns the tickets that match these conditions, the latest change first. */
async function readTickets(where: Conditions): Promise<ListedTicket[]> {
  const rows = await readManyOnServer({ from: tickets(), where });
  return rows
    .map(({ id, data }) => ({ ...data, id }))
    .sort((one, other) => other.timestamp_ultimo_agg - one.timestamp_ultimo_agg);
}

export const readOpenTickets = () => readTickets(IS_OPEN);

/** The tickets last changed in a period (epoch ms). The last change of a closed ticket is its closing. */
export const readChangedTickets = (from: number, to: number, state?: TicketState) =>
  readTickets([
    ...(state ? ([['stato_ticket', '==', state]] satisfies Conditions) : []),
    ['timestamp_ultimo_agg', '>=', from],
    ['timestamp_ultimo_agg', '<=', to],
  ]);

type Finding = Omit<Ticket, 'stato_ticket' | 'timestamp_apertura' | 'timestamp_ultimo_agg'>;

/** Adds a new ticket to a batch, so that it can be saved together with the record that caused it. */
export const openTicket = (batch: WriteBatch, found: Finding, moment: Date) =>
  batch.set(doc(tickets()), {
    ...found,
    stato_ticket: TICKET_STATES.open,
    timestamp_apertura: moment.getTime(),
    timestamp_ultimo_agg: moment.getTime(),
  });

/** Opens a ticket for a fault that the staff report by hand. */
export function reportTicket(found: Finding, moment: Date) {
  const batch = newBatch();
  openTicket(batch, found, moment);
  return batch.commit();
}

/**
 * Changes a ticket in a transaction, as a colleague may already have taken the next step: `check` gets the current
 * ticket, and throws if the change is no longer possible.
 */
export const changeTicket = (id: string, check: (now?: Ticket) => void, change: Partial<Ticket>) =>
  changeOnServer(
    async (transaction) => {
      const record = doc(tickets(), id);
      check((await transaction.get(record)).data());
      transaction.update(record, { ...change, timestamp_ultimo_agg: +storeNow() });
    },
    // Leave out the dates, which differ at each attempt: a retry must count as the same change.
    [id, Object.entries(change).filter(([field]) => !field.startsWith('data_'))],
  );
