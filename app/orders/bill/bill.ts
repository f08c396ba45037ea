import type { Account, SeatCharge } from '../../ordering/account';
import { isTakeaway, type OpenOrder, type OrderLine } from '../../ordering/order';
import type { TicketNote } from '../../printing/print-job';
import { whenText } from '../takeaway/takeaway-orders';

export interface BillData {
  sala: string;
  tavolo: string;
  /** All dishes, including those that are not sent yet. */
  lines: OrderLine[];
  account: Account;
  order?: OpenOrder;
  company: string;
}

export const isDelivered = (order?: OpenOrder) => order?.metodo_consegna === 'consegna';

export const takeawayTitle = (order?: OpenOrder) =>
  isDelivered(order) ? '🛵 CONSEGNA A DOMICILIO' : '🛍️ RITIRO AL BANCO';

/** Whether each order line is paid. A free dish counts as paid if the payment service has marked it. */
export const paidLines = ({ lines, account }: Pick<BillData, 'lines' | 'account'>) =>
  lines.map((line, place) => {
    const { cost, owed } = account.lines[place]!;
    return { line, isPaid: cost > 0 ? owed === 0 : Boolean(line.pagato_online) };
  });

/** Splits the seats of a formula into paid and unpaid ones. */
export const seatsOf = ({ nome, posti, prezzo, online, cassa }: SeatCharge) => {
  const paid = Math.floor((online + cassa) / prezzo + 0.001);
  return [
    { nome, posti: paid, prezzo, cost: paid * prezzo, isPaid: true },
    { nome, posti: posti - paid, prezzo, cost: (posti - paid) * prezzo, isPaid: false },
  ].filter((part) => part.posti > 0);
};

const PAID = '(V) ';

/** The lines of the printed bill: the formulas, then the dishes. */
export const printedLines = (bill: Pick<BillData, 'lines' | 'account'>): OrderLine[] => [
  ...bill.account.seats.flatMap(seatsOf).map(({ nome, posti, prezzo, isPaid }) => ({
    id: '',
    nome: `${isPaid ? PAID : ''}Formula ${nome}`,
    qty: posti,
    prezzo,
    prezzo_base: prezzo,
    note: '',
    extra_aggiunti: [],
  })),
  ...paidLines(bill).map(({ line, isPaid }) => (isPaid ? { ...line, nome: PAID + line.nome } : line)),
];

/** Customer, pick-up time and address. */
export const customerNote = (order?: OpenOrder): Partial<TicketNote> => ({
  orarioRitiro: order ? whenText(order) : '',
  clienteNome: order?.cliente_nome ?? '',
  clienteTelefono: order?.cliente_telefono ?? '',
  indirizzoVia: order?.indirizzo_via ?? '',
  indirizzoCitofono: order?.indirizzo_citofono ?? '',
  indirizzoPiano: order?.indirizzo_piano ?? '',
  indirizzoNote: order?.indirizzo_note ?? '',
});

export const isCoverPaid = ({ covers: { cost, owed } }: Account) => cost > 0 && owed === 0;

/** What the printed bill says about the company, the customer, the cover charge and the payments. */
export function billNote({ sala, company, order, account }: BillData): Partial<TicketNote> {
  const isAsporto = isTakeaway({ sala });
  const { online, cassa, due, surplus, covers, isPaid } = account;
  return {
    nomeAzienda: company,
    isAsporto,
    titoloAsporto: isAsporto ? takeawayTitle(order) : '',
    ...customerNote(order),
    copertiQuantita: covers.coperti,
    copertoCostoUnitario: isAsporto ? 0 : covers.perCover,
    totaleGiaPagato: online + cassa,
    totaleDaSaldare: due,
    copertoPagato: isCoverPaid(account),
    ...(cassa > 0 && { pagatoInCassa: true }),
    ...(surplus > 0 && { daRestituire: surplus }),
    ...(isPaid && { statoPagamento: 'pagato' }),
  };
}
