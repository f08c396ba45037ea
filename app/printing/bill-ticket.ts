import { CODES, PAPER_WIDTH, printable, RULE, screenHint } from '../ordering/tickets';
import {
  coverTotal,
  type ItemDetail,
  noteFrom,
  type PrintJob,
  type TicketItem,
  type TicketNote,
} from './print-job';

const { reset, centre, left, right, bold, plain, large, tall, normal, cut } = CODES;

type Note = Partial<TicketNote>;

const euros = (amount: number | string) => `Eur ${Number(amount).toFixed(2)}`;

/** One printed line with a name on the left and an amount on the right. The name is shortened if necessary. */
function row(name: string, amount: string) {
  const room = PAPER_WIDTH - amount.length - 1;
  return `${shortened(name, room, room - 2).padEnd(room)} ${amount}\n`;
}

/** The bill with prices, or a list of the ordered dishes without prices. */
export function billTicket({ type, header, items, totaleGenerale = '0' }: PrintJob): string {
  const isPriced = type === 'preconto';
  const note = noteFrom(header.note);
  const company = note.nomeAzienda || header.locale || 'IL NOSTRO LOCALE';
  return [
    reset,
    `${centre}${bold}${tall}${printable(company).toUpperCase()}\n\n`,
    `${normal}${plain}${isPriced ? 'PRE-CONTO NON FISCALE' : "ECCO COS'HAI ORDINATO"}\n`,
    note.isAsporto ? customer(note, isPriced) : table(header, note, isPriced),
    ...items.map((item) => billRow(item, isPriced)),
    covers(note, isPriced),
    isPriced ? totals(note, totaleGenerale) : `\n${RULE}\n`,
    delivery(note),
    `${normal}${plain}${centre}${isPriced ? 'Grazie e Arrivederci!' : 'BUON APPETITO!'}\n\n\n\n\n`,
    cut,
  ].join('');
}

const customer = (note: Note, isPriced: boolean) =>
  [
    `\n${bold}${printable(note.titoloAsporto) || 'ASPORTO'}${plain}\n`,
    `${large}  ${printable(note.orarioRitiro) || '--:--'}  \n\n${normal}`,
    isPriced ? payment(note) : '',
    `${left}Cliente: ${printable(note.clienteNome)}\n${screenHint(note.clienteNome)}`,
    note.clienteTelefono ? `Telefono: ${printable(note.clienteTelefono)}\n` : '',
    `${RULE}\n`,
  ].join('');

const table = ({ sala, tavolo, operatore, data }: PrintJob['header'], note: Note, isPriced: boolean) =>
  [
    isPriced ? payment(note) : RULE,
    `${left}Sala:   ${printable(sala)}\n`,
    `Tavolo: ${bold}${large}${printable(tavolo)}${plain}${normal}\n`,
    `Op:     ${printable(operatore)}\n`,
    `Data:   ${printable(data)}\n`,
    `${RULE}\n`,
  ].join('');

/**
 * Says what is paid and what is due. "ONLINE" appears only on the bill of a table that has paid nothing at the till.
 */
function payment({ isAsporto, pagatoInCassa, statoPagamento, ...note }: Note) {
  const { totaleGiaPagato: paid = 0, totaleDaSaldare: due = 0 } = note;
  const texts =
    isAsporto || pagatoInCassa
      ? { paid: " GIA' PAGATO: ", due: ' DA SALDARE:  ', settled: '       TUTTO SALDATO            ' }
      : {
          paid: " GIA' PAGATO ONLINE: ",
          due: ' DA SALDARE:         ',
          settled: '   TUTTO SALDATO ONLINE         ',
        };
  if (paid > 0 && due > 0)
    return `${RULE}${texts.paid}${euros(paid)}\n${bold}${texts.due}${euros(due)}\n${plain}${RULE}\n`;
  const isSettled = paid > 0 || statoPagamento === 'pagato';
  return `${RULE}${bold}${isSettled ? texts.settled : '       DA PAGARE IN CASSA       '}\n${plain}${RULE}\n`;
}

function billRow({ qty, nome, prezzoLine = '0', dettagli }: TicketItem, isPriced: boolean) {
  const name = `${qty}x ${printable(nome)}`;
  return [
    isPriced ? row(name, euros(prezzoLine)) : `${shortened(name, PAPER_WIDTH, PAPER_WIDTH - 2)}\n`,
    ...dettagli.map((detail) => detailRow(detail, isPriced)),
  ].join('');
}

const SIGNS = { custom: '', extra: '+ ', nota: '- ' };
const MAX_DETAIL_LENGTH = 15;

/** Remarks are never shortened: only their end may tell which of two boxes has no nuts. */
function detailRow({ testo, tipo, prezzo = 0 }: ItemDetail, isPriced: boolean) {
  const words = printable(testo);
  const text = `  ${SIGNS[tipo]}${tipo === 'nota' ? words : shortened(words, MAX_DETAIL_LENGTH)}`;
  return isPriced && prezzo > 0 ? row(text, `(+${euros(prezzo)})`) : `${text}\n`;
}

const shortened = (text: string, longest: number, kept = longest) =>
  text.length > longest ? `${text.slice(0, kept)}..` : text;

function covers(note: Note, isPriced: boolean) {
  const { isAsporto, copertiQuantita: count = 0, copertoPagato } = note;
  if (isAsporto || count <= 0) return '';
  if (!isPriced) return `\n${count}x COPERTO\n`;
  const total = coverTotal(note);
  return total > 0 ? `\n${row(`${count}x ${copertoPagato ? '(V) ' : ''}COPERTO`, euros(total))}` : '';
}

function totals(
  { totaleGiaPagato: paid = 0, totaleDaSaldare: due = 0, daRestituire: surplus = 0 }: Note,
  total: string,
) {
  if (paid <= 0) return `\n${RULE}${right}${tall}${bold}TOTALE  ${euros(total)}\n\n`;
  return [
    `\n${RULE}${left}`,
    row('Totale Lordo', euros(total)),
    row("Gia' Pagato", `- ${euros(paid)}`),
    `${tall}${bold}${right}\n${surplus > 0 ? `DA RESTITUIRE  ${euros(surplus)}` : `DA SALDARE  ${euros(due)}`}\n\n`,
  ].join('');
}

function delivery({ isAsporto, titoloAsporto, ...address }: Note) {
  if (!isAsporto || !titoloAsporto?.includes('CONSEGNA')) return '';
  const given = (name: string, text?: string) => (text ? `${name}: ${printable(text)}\n` : '');
  return [
    `${normal}${plain}${centre}${RULE}DATI DI CONSEGNA\n`,
    `Indirizzo: ${printable(address.indirizzoVia)}\n`,
    given('Citofono', address.indirizzoCitofono),
    given('Piano', address.indirizzoPiano),
    given('Note', address.indirizzoNote),
    `${RULE}\n`,
  ].join('');
}
