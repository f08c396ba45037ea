import { REMOVED } from '../ordering/ingredients';
import { TAKEAWAY } from '../ordering/order';
import { CODES, dishHint, printable, RULE, screenHint } from '../ordering/tickets';
import { type ItemDetail, noteFrom, type PrintJob, type TicketItem } from './print-job';

const { reset, buzzer, centre, left, bold, plain, large, tall, normal, cut } = CODES;

const tableName = (table: string) =>
  `${centre}${bold}${large}TAVOLO ${printable(table)}${plain}${normal}\n${screenHint(table)}`;
const roomName = (room: string) => `${centre}Sala: ${printable(room)}\n`;

const tableOrCustomer = ({ sala, tavolo }: PrintJob['header']) =>
  sala === TAKEAWAY ? customerName(tavolo) : tableName(tavolo);

/** A station's ticket: dishes to make, or changes and cancellations of earlier ones. */
export function kitchenTicket({ header, items }: PrintJob): string {
  const { sala, data, operatore, note } = header;
  const { variazione, prima } = noteFrom(note);
  return [
    reset,
    buzzer,
    variazione ? `${centre}${bold}${large}>>> ${printable(variazione)} <<<\n${plain}${normal}` : '',
    tableOrCustomer(header),
    prima ? `${centre}${bold}PRIMA: ${printable(prima)}${plain}\n${screenHint(prima)}` : '',
    roomName(sala),
    RULE,
    ...items.flatMap((item, position) => [
      item.uscita === items[position - 1]?.uscita
        ? ''
        : `\n${centre}${bold}-- PORTATA ${item.uscita} --${plain}\n`,
      dish(item),
    ]),
    `\n\n${left}Data: ${printable(data)}\nOp: ${printable(operatore)}\n\n\n\n\n`,
    cut,
  ].join('');
}

const MAX_NAME_LENGTH = 22;

function customerName(label: string) {
  const { name, time } = customerAndTime(label);
  return [
    `${centre}${bold}${large}${printable(name).slice(0, MAX_NAME_LENGTH)}${plain}${normal}\n${screenHint(name)}`,
    time ? `${centre}${bold}${tall}Ore: ${printable(time)}${plain}${normal}\n` : '',
  ].join('');
}

/** Splits a takeaway order's label. The name can contain dashes, as for delivery services: "GLOVO - #49A2 - 20:15". */
export function customerAndTime(label: string): { name: string; time?: string } {
  const dash = label.lastIndexOf(' - ');
  const time = label.slice(dash + 3);
  if (dash >= 0 && /^\d\d:\d\d/.test(time)) return { name: label.slice(0, dash), time };
  const [name = '', rest] = label.split(' - ');
  return { name, time: rest };
}

const dish = (item: TicketItem) =>
  `${left}${previousState(item)}${tall}${bold}${item.qty}x ${printable(item.nome)}${plain}${normal}\n${detailsWithHint(item)}`;

function detailsWithHint({ nome, dettagli }: TicketItem) {
  const texts = (areRemarks: boolean) =>
    dettagli.filter(({ tipo }) => (tipo === 'nota') === areRemarks).map(({ testo }) => testo);
  return `${detailRows(dettagli)}${dishHint([nome, ...texts(false)], texts(true))}`;
}

/**
 * The previous state of a changed dish. Without it, the cook could change another portion, such as one with an allergy
 * note.
 */
function previousState({ uscita, prima }: TicketItem) {
  if (!prima) return '';
  const course = prima.uscita === uscita ? '' : ` (PORTATA ${prima.uscita})`;
  return `PRIMA${course}: ${prima.qty}x ${printable(prima.nome)}\n${detailsWithHint(prima)}ADESSO:\n`;
}

/** How a dish is made: first variants such as the dough, then removed ingredients, extras and remarks. */
function detailRows(details: ItemDetail[]) {
  const said = details.map(({ tipo, testo }) => ({ tipo, text: printable(testo) }));
  const rows = (which: (detail: (typeof said)[number]) => boolean, row: (text: string) => string) =>
    said.filter(which).map(({ text }) => `   ${row(text.toUpperCase())}\n`);
  const isRemoved = (text: string) => REMOVED.test(text);
  return [
    ...rows(
      ({ tipo }) => tipo === 'custom',
      (text) => `>>> ${text} <<<`,
    ),
    ...rows(
      ({ tipo, text }) => tipo !== 'custom' && isRemoved(text),
      (text) => `--- SENZA ${text.replace(REMOVED, '').trim()}`,
    ),
    ...rows(
      ({ tipo, text }) => tipo === 'extra' && !isRemoved(text),
      (text) => `+++ ${text}`,
    ),
    ...rows(
      ({ tipo, text }) => tipo === 'nota' && !isRemoved(text),
      (text) => `*** ${text} ***`,
    ),
  ].join('');
}

/** Tells a station to start a course, or that a takeaway customer has arrived. */
export function courseCallTicket({ header, items }: PrintJob): string {
  const { sala, data, operatore, note } = header;
  const { numeroUscita } = noteFrom(note);
  return [
    reset,
    buzzer,
    buzzer,
    `${centre}${bold}${large}>>> CHIAMATA <<<\n${plain}${normal}`,
    `${centre}${bold}${tall}${numeroUscita ? `AVANTI PORTATA ${numeroUscita}` : 'CLIENTE ARRIVATO'}\n${plain}${normal}`,
    RULE,
    tableOrCustomer(header),
    roomName(sala),
    RULE,
    left,
    ...items.map(({ qty, nome }) => `${bold}${qty}x ${printable(nome)}${plain}\n${screenHint(nome)}`),
    `\n\n${left}Op: ${printable(operatore)}\nData: ${printable(data)}\n\n\n\n\n`,
    cut,
  ].join('');
}
