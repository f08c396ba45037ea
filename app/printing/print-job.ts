import { asLine, asMap, asNumber, asStory, type Kinds, settle } from '../ground/stored';

export type TicketKind = 'comanda' | 'chiamata' | 'preconto' | 'comanda_cliente';

/** The content of one ticket. */
export interface PrintJob {
  printerIp: string;
  type: TicketKind;
  header: {
    /** The store's name. Only on tickets for customers. */
    locale?: string;
    sala: string;
    tavolo: string;
    data: string;
    operatore: string;
    /** Further data for the ticket, such as the customer's address: a `TicketNote` as JSON text. */
    note: string;
  };
  items: TicketItem[];
  /** Total of the bill in euros, including the cover charge. */
  totaleGenerale?: string;
}

export interface TicketItem {
  qty: number;
  nome: string;
  uscita?: number;
  prezzoLine?: string;
  dettagli: ItemDetail[];
  /** The dish before the change, as an earlier ticket has shown it. */
  prima?: TicketItem;
}

/** A remark, an extra, or a variant of the dish, such as its dough. */
export interface ItemDetail {
  testo: string;
  tipo: 'nota' | 'extra' | 'custom';
  prezzo?: number;
}

export interface TicketNote {
  nomeAzienda: string;
  isAsporto: boolean;
  titoloAsporto: string;
  orarioRitiro: string;
  clienteNome: string;
  clienteTelefono: string;
  indirizzoVia: string;
  indirizzoCitofono: string;
  indirizzoPiano: string;
  indirizzoNote: string;
  copertiQuantita: number;
  copertoCostoUnitario: number;
  copertoPagato: boolean;
  /** `totaleGiaPagato`: what is paid. `totaleDaSaldare`: what is still due. */
  totaleGiaPagato: number;
  totaleDaSaldare: number;
  /** Whether anything was paid at the till. */
  pagatoInCassa: boolean;
  /** What was paid beyond the total, and has to be refunded. */
  daRestituire: number;
  /** `pagato` if the whole order is paid. */
  statoPagamento: string;
  numeroUscita: number;
  /** Says that dishes of an earlier ticket were changed or cancelled. */
  variazione: string;
  /** The previous name of a takeaway order, as on its earlier tickets. */
  prima: string;
}

const KINDS: Kinds<Partial<TicketNote>> = {
  nomeAzienda: asLine,
  titoloAsporto: asLine,
  orarioRitiro: asLine,
  clienteNome: asLine,
  clienteTelefono: asLine,
  indirizzoVia: asLine,
  indirizzoCitofono: asLine,
  indirizzoPiano: asLine,
  indirizzoNote: asStory,
  copertiQuantita: asNumber,
  copertoCostoUnitario: asNumber,
  totaleGiaPagato: asNumber,
  totaleDaSaldare: asNumber,
  daRestituire: asNumber,
  numeroUscita: asNumber,
  variazione: asLine,
  prima: asLine,
};

export function noteFrom(note: string): Partial<TicketNote> {
  try {
    return settle(asMap(JSON.parse(note)) ?? {}, KINDS);
  } catch {
    return {};
  }
}

export const coverTotal = ({
  isAsporto,
  copertiQuantita = 0,
  copertoCostoUnitario = 0,
}: Partial<TicketNote>) =>
  !isAsporto && copertiQuantita > 0 && copertoCostoUnitario > 0 ? copertiQuantita * copertoCostoUnitario : 0;
