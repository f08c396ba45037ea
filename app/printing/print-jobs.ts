import { costOfLines } from '../ordering/account';
import { isVariant } from '../ordering/lines';
import { type Category, NO_STATION, storedStationOf } from '../ordering/menu';
import { courseOf, type Extra, type OrderLine } from '../ordering/order';
import type { SlipLine } from '../ordering/sending';
import { type Printer, printerFor } from '../ordering/tickets';
import {
  coverTotal,
  type ItemDetail,
  noteFrom,
  type PrintJob,
  type TicketItem,
  type TicketKind,
} from './print-job';

interface Printout {
  type: TicketKind;
  header: PrintJob['header'];
  lines: SlipLine[];
}

const remarks = ({ note = '' }: OrderLine): ItemDetail[] =>
  note
    .split(' | ')
    .map((part) => part.trim())
    .filter(Boolean)
    .map((testo) => ({ testo, tipo: 'nota' }));

/** What the till prints for a customer. */
export function billJob({ type, header, lines }: Printout, { ip }: Printer): PrintJob {
  return {
    printerIp: ip,
    type,
    header,
    items: lines.map((line) => ({
      qty: line.qty,
      nome: line.nome,
      prezzoLine: costOfLines([line]).toFixed(2),
      dettagli: [...remarks(line), ...pricedExtras(line)],
    })),
    totaleGenerale: (costOfLines(lines) + coverTotal(noteFrom(header.note))).toFixed(2),
  };
}

const pricedExtras = ({ extra_aggiunti = [], qty }: OrderLine): ItemDetail[] =>
  extra_aggiunti
    .toSorted(
      (one, other) => Number(isVariant(other)) - Number(isVariant(one)) || one.nome.localeCompare(other.nome),
    )
    .map((extra) => ({ ...extraDetail(extra), prezzo: extra.prezzo * qty }));

const extraDetail = (extra: Extra): ItemDetail => ({
  testo: extra.nome,
  tipo: isVariant(extra) ? 'custom' : 'extra',
});

/** One ticket for each station. A station without a printer uses that of another. */
export function stationJobs(
  { type, header, lines }: Printout,
  printers: Printer[],
  menu: Category[],
): PrintJob[] {
  const byStation = new Map<string, SlipLine[]>();
  for (const line of lines) {
    const station = storedStationOf(menu, line.id, line).trim().toLowerCase() || 'cucina';
    if (station !== NO_STATION) byStation.set(station, [...(byStation.get(station) ?? []), line]);
  }
  return [...byStation].flatMap(([station, dishes]) => {
    const printerIp = printerFor(printers, station)?.ip;
    if (!printerIp) return [];
    const items = dishes
      .toSorted((one, other) => courseOf(one) - courseOf(other))
      .map((line) => ({ ...toMake(line), ...(line.was && { prima: toMake(line.was) }) }));
    return [{ printerIp, type, header, items }];
  });
}

const toMake = (line: OrderLine): TicketItem => ({
  qty: line.qty,
  nome: line.nome,
  uscita: courseOf(line),
  dettagli: [...remarks(line), ...(line.extra_aggiunti ?? []).map(extraDetail)],
});
