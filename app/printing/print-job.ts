import { asLine, asMap, asNumber, asStory, type Kinds, settle } from '../ground/stored';

export type TicketKind = 'comanda' | 'chiamata' | 'preconto' | 'comanda_cliente';

/** What one ticket is made from. */
export interface PrintJob {
  printerIp: string;
  type: TicketKind;
  header: {
    /** The store, on what customers get. */
    locale?: string;
    sala: string;
    tavolo: string;
    data: string;
    operatore: string;
    /** What whoever prints has to say beside the dishes: `TicketNote` as a JSON text. */
    note: string;
  };
  items: TicketItem[];
  /** With the covers. */
  totaleGenerale?: string;
}

export interface TicketItem {
  qty: number;
  nome: string;
  uscita?: number;
  prezzoLine?: string;
  dettagli: ItemDetail[];
  /** The same dish as the station knows it from an earlier ticket. */
  prima?: TicketItem;
}

/** A remark, a paid extra, or a variant of the dish itself: its dough, for instance. */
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
  /** What is paid, and what is still due. */
  totaleGiaPagato: number;
  totaleDaSaldare: number;
  /** Some of it was paid at the till. */
  pagatoInCassa: boolean;
  /** Paid for what was taken away since. */
  daRestituire: number;
  /** `pagato` where the whole order was settled at the till. */
  statoPagamento: string;
  numeroUscita: number;
  /** That the dishes were ordered before, and are changed or dropped. */
  variazione: string;
  /** What a takeaway order was called on the tickets before. */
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
