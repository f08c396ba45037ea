import { partsOfNote } from '../ordering/ingredients';
import { type Category, NO_STATION, storedStationOf } from '../ordering/menu';
import { courseOf, type Order, type OrderLine } from '../ordering/order';
import {
  CODES,
  dishHint,
  encoded,
  type Printer,
  printable,
  printerFor,
  type QueuedTicket,
  RULE,
  screenHint,
  tillPrinter,
} from '../ordering/tickets';
import { dateAndTimeText } from '../shell/dates';

const { reset, buzzer, centre, left, bold, plain, large, tall, normal, cut } = CODES;

/** A guest's order to print. */
interface Sent extends Pick<Order, 'sala' | 'tavolo' | 'coperti'> {
  /** `added`: the new lines. `all`: all lines of the table. */
  added: OrderLine[];
  all: OrderLine[];
  /** How the guest pays. */
  payment: string;
  company: string;
  now: number;
  /** Whether more parts of this order follow. Only the last part prints the customer's copy of the order. */
  goesOn?: boolean;
}

/** A ticket to print, and its printer's position in the store's list of printers. */
interface PlacedTicket {
  place: number;
  ticket: QueuedTicket;
}

/**
 * The tickets for a guest's order: the new dishes for each station with a printer, and a list of the table's dishes. If
 * the order is sent in parts, only the last part prints this list.
 */
export function ticketsOf(sent: Sent, printers: Printer[], menu: Category[]): PlacedTicket[] {
  const byStation = grouped(sent.added, (line) => storedStationOf(menu, line.id, line));
  const queued = (
    printer: Printer | undefined,
    tipo_stampa: QueuedTicket['tipo_stampa'],
    ticket: string,
  ): PlacedTicket[] => {
    if (!printer?.ip) return [];
    const { ip: printerIp } = printer;
    const job = { printerIp, payload_base64: encoded(ticket), timestamp: sent.now, tipo_stampa };
    return [{ place: printers.indexOf(printer), ticket: { ...job, stato: 'da_stampare' } }];
  };
  return [
    ...byStation.flatMap(([station, lines]) =>
      station === NO_STATION
        ? []
        : queued(printerFor(printers, station), 'comanda_qr', kitchenTicket(sent, lines)),
    ),
    ...(sent.goesOn ? [] : queued(tillPrinter(printers), 'comanda_cliente_qr', customerCopy(sent))),
  ];
}

/** Groups lines by a key, in the order in which the keys first occur. */
const grouped = <Key>(lines: OrderLine[], by: (line: OrderLine) => Key): [Key, OrderLine[]][] =>
  [...new Set(lines.map(by))].map((key) => [key, lines.filter((line) => by(line) === key)]);

const dateOf = ({ now }: Sent) => dateAndTimeText(now, 'it');

function kitchenTicket(sent: Sent, lines: OrderLine[]): string {
  const courses = grouped(lines, courseOf).sort(([one], [other]) => one - other);
  return [
    reset,
    buzzer,
    `${centre}${bold}${large}TAVOLO ${printable(sent.tavolo)}${plain}${normal}\n${screenHint(sent.tavolo)}`,
    `${centre}Sala: ${printable(sent.sala)} (ORDINE QR)\n`,
    RULE,
    ...courses.flatMap(([course, dishes]) => [
      `\n${centre}${bold}-- PORTATA ${course} --${plain}\n`,
      ...dishes.map(kitchenLine),
    ]),
    `\n\n${left}Data: ${dateOf(sent)}\nOp: Cliente QR (${printable(sent.payment)})\n\n\n\n\n`,
    cut,
  ].join('');
}

function kitchenLine({ qty, nome, note, extra_aggiunti = [] }: OrderLine): string {
  const { removed, remarks } = partsOfNote(printable(note));
  return [
    `${left}${tall}${bold}${qty}x ${printable(nome)}${plain}${normal}\n`,
    ...removed.map((part) => `   --- ${part.toUpperCase()}\n`),
    ...extra_aggiunti.map((extra) => `   +++ ${printable(extra.nome).toUpperCase()}\n`),
    ...remarks.map((part) => `   *** ${part.toUpperCase()} ***\n`),
    dishHint([nome, ...extra_aggiunti.map((extra) => extra.nome)], [note]),
  ].join('');
}

const customerCopy = (sent: Sent) =>
  [
    reset,
    `${centre}${bold}${tall}${printable(sent.company).toUpperCase()}\n\n`,
    `${normal}${plain}ECCO COS'HAI ORDINATO\n`,
    RULE,
    `${bold}   ${printable(sent.payment)}   \n${plain}`,
    RULE,
    `${left}Sala:   ${printable(sent.sala)}\n`,
    `Tavolo: ${bold}${large}${printable(sent.tavolo)}${plain}${normal}\n`,
    `Op:     Ordine da QR Code\nData:   ${dateOf(sent)}\n`,
    RULE,
    '\n',
    ...sent.all.map(customerLine),
    sent.coperti > 0 ? `${bold}${sent.coperti}x COPERTO\n${plain}` : '',
    `\n${RULE}\n${normal}${plain}${centre}BUON APPETITO!\n\n\n\n\n`,
    cut,
  ].join('');

function customerLine({ qty, nome, note, extra_aggiunti = [] }: OrderLine): string {
  const { removed, remarks } = partsOfNote(printable(note));
  return [
    `${bold}${qty}x ${printable(nome)}${plain}\n`,
    ...removed.map((part) => `  - ${part}\n`),
    ...extra_aggiunti.map((extra) => `  + ${printable(extra.nome)}\n`),
    ...remarks.map((part) => `  * ${part}\n`),
    '\n',
  ].join('');
}
