import { asLine, asList, asMap, asName } from '../ground/stored';
import { spelledPlainly } from '../shell/plain-letters';
import { asStation } from './stations';

// What tickets are made of, for the printers of the staff's page and of the guests' phones. Printers take ESC/POS codes.

export const CODES = {
  reset: '\x1b@',
  buzzer: '\x1bB\x03\x02',
  centre: '\x1ba\x01',
  left: '\x1ba\x00',
  right: '\x1ba\x02',
  bold: '\x1bE\x01',
  plain: '\x1bE\x00',
  large: '\x1d!\x11',
  tall: '\x1d!\x01',
  normal: '\x1d!\x00',
  cut: '\x1dVA\x03',
} as const;

/** Characters on a line of paper. */
export const PAPER_WIDTH = 32;
export const RULE = `${'-'.repeat(PAPER_WIDTH)}\n`;

/** An accent at the end of a word is written behind it: "Caffe'". */
const LAST_ACCENT = /([àèéìíòóùú])(?![\p{L}\p{M}])/giu;

/**
 * A text in plain letters, which every printer has at the same place, whatever code page it is set to. What they cannot
 * spell becomes a blank, and so does a code that somebody has hidden in a name.
 */
export const printable = (text = '') =>
  text
    .normalize('NFC')
    .replace(LAST_ACCENT, (letter) => `${spelledPlainly(letter)}'`)
    .replace(/[^ -~]/gu, (sign) => spelledPlainly(sign) ?? ' ')
    .trim();

/** Whether a text says more than `printable` keeps of it: a letter of another alphabet. Emoji are no loss. */
const isCut = (text = '') =>
  [...text.normalize('NFC')].some((sign) => /[\p{L}\p{N}]/u.test(sign) && spelledPlainly(sign) === undefined);

/**
 * Smileys, hearts, ticks and hands that greet. In the name of a dish each picture is an ornament; in what a guest wants any other
 * may be the wish: on paper "🚫 noci" and "✗ noci" ask for nuts.
 */
const GREETING =
  /[\s\p{Cc}\p{Sk}\u{1f600}-\u{1f644}\u{1f64b}-\u{1f64f}\u{1f493}-\u{1f49f}\u{1f970}🤗🤩🤤🤞👋👌👍👏💪🎉🎂✨☺❤♥✅✔]/u;

const isWishCut = (remark: string) =>
  [...remark.normalize('NFC')].some((sign) => spelledPlainly(sign) === undefined && !GREETING.test(sign));

const HINT = '   NOTA: LEGGI SULLO SCHERMO\n';

/** Stands below a name of whose words some are missing on paper. */
export const screenHint = (...names: (string | undefined)[]) => (names.some(isCut) ? HINT : '');

/** The same below a dish, for what was said of it too: it may be an allergy. */
export const dishHint = (names: string[], remarks: string[]) =>
  remarks.some(isWishCut) ? HINT : screenHint(...names);

/** A whole ticket as the printers' queue keeps it. */
export const encoded = (ticket: string) =>
  btoa(Array.from(new TextEncoder().encode(ticket), (byte) => String.fromCharCode(byte)).join(''));

/** One printout that waits for the program at the till. */
export interface QueuedTicket {
  printerIp: string;
  payload_base64: string;
  timestamp: number;
  tipo_stampa: 'comanda' | 'chiamata' | 'preconto' | 'comanda_cliente' | 'comanda_qr' | 'comanda_cliente_qr';
  stato: 'da_stampare';
}

export interface Printer {
  name: string;
  ip: string;
  /** The stations that it prints for; `cassa` is the till. */
  partite: string[];
}

/** A store's printers, in their places in its table. Older tables have another name. */
export function printersFrom(stored: { lista?: unknown; printers?: unknown } | undefined): Printer[] {
  return asList(tableIn(stored)).map(printerFrom);
}

/** The table as it is stored. Older ones have another name. */
export const tableIn = (stored: { lista?: unknown; printers?: unknown } | undefined) =>
  stored?.lista ?? stored?.printers;

export function printerFrom(stored: unknown): Printer {
  const printer = asMap<Record<keyof Printer, unknown>>(stored);
  return {
    name: asName(printer?.name),
    ip: asLine(printer?.ip)?.trim() ?? '',
    partite: asList(printer?.partite).map(asStation),
  };
}

const printerOf = (printers: Printer[], station: string) =>
  printers.find(({ partite }) => partite.includes(station));

/** The printer that prints for a station: its own, else the kitchen's, else the first there is. */
export const printerFor = (printers: Printer[], station: string) =>
  printerOf(printers, station) ?? printerOf(printers, 'cucina') ?? printers[0];

/** What is for customers comes from the till alone. */
export const tillPrinter = (printers: Printer[]) => printerOf(printers, 'cassa');
