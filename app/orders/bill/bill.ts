import { costOfLines } from '../../ordering/bill';
import { chargedFormulas, type FormulaState } from '../../ordering/formulas';
import { isTakeaway, type OpenOrder, type OrderLine } from '../../ordering/order';
import type { TicketNote } from '../../printing/print-job';
import { totalsOf } from '../entry/totals';
import { whenText } from '../takeaway/takeaway-orders';

/** What a bill is made from. */
export interface Served {
  sala: string;
  tavolo: string;
  /** Of the dialog; those of the stored order come first. */
  covers: number;
  /** Dishes that have not been sent yet are among them. */
  lines: OrderLine[];
  order?: OpenOrder;
  /** As they stand in the dialog, with seats that have not been sent yet. */
  formulas?: FormulaState[];
  company: string;
  perCover: number;
}

export const isDelivered = (order?: OpenOrder) => order?.metodo_consegna === 'consegna';

export const takeawayTitle = (order?: OpenOrder) =>
  isDelivered(order) ? '🛵 CONSEGNA A DOMICILIO' : '🛍️ RITIRO AL BANCO';

/** What a table or a customer has to pay, with every part of it. */
export function billOf({ sala, covers, lines, order, formulas, perCover }: Served) {
  const isAsporto = isTakeaway({ sala });
  const charged = isAsporto ? [] : chargedFormulas(order, formulas);
  return {
    ...totalsOf({ sala, covers, perCover, lines, formulas: charged, order }),
    isAsporto,
    perCover: isAsporto ? 0 : perCover,
    isCoverPaid: Boolean(order?.carrello.some(({ pagato_online }) => pagato_online)),
    /** Settled at the till, with all that is on the bill. */
    isSettled:
      isAsporto && order?.stato_pagamento === 'pagato' && costOfLines(lines) <= costOfLines(order.carrello),
  };
}

export type Bill = ReturnType<typeof billOf>;

const PAID = '(V) ';

/** The lines of the printed bill: the formulas, then the dishes. */
export const printedLines = (bill: Bill, lines: OrderLine[]): OrderLine[] => [
  ...bill.seats.map(({ nome, posti, prezzo, isPaid }) => ({
    id: '',
    nome: `${isPaid ? PAID : ''}Formula ${nome}`,
    qty: posti,
    prezzo,
    prezzo_base: prezzo,
    note: '',
    extra_aggiunti: [],
  })),
  ...lines.map((line) => (line.pagato_online ? { ...line, nome: PAID + line.nome } : line)),
];

/** Who gets the order, when and where. */
export const customerNote = (order?: OpenOrder): Partial<TicketNote> => ({
  orarioRitiro: order ? whenText(order) : '',
  clienteNome: order?.cliente_nome ?? '',
  clienteTelefono: order?.cliente_telefono ?? '',
  indirizzoVia: order?.indirizzo_via ?? '',
  indirizzoCitofono: order?.indirizzo_citofono ?? '',
  indirizzoPiano: order?.indirizzo_piano ?? '',
  indirizzoNote: order?.indirizzo_note ?? '',
});

/** What the printed bill says beside them. */
export const billNote = (bill: Bill, { company, order }: Served): Partial<TicketNote> => ({
  nomeAzienda: company,
  isAsporto: bill.isAsporto,
  titoloAsporto: bill.isAsporto ? takeawayTitle(order) : '',
  ...customerNote(order),
  copertiQuantita: bill.coperti,
  copertoCostoUnitario: bill.perCover,
  totaleGiaPagato: bill.paid,
  totaleDaSaldare: bill.due,
  copertoPagato: bill.isCoverPaid,
  ...(bill.isSettled && { statoPagamento: 'pagato' }),
});
