import { asLine, asList, asMap, asName } from '../ground/stored';
import { toAscii } from '../shell/plain-letters';
import { asStation } from './stations';

// Parts of tickets, for both the staff's page and the guests' page. The codes are printer commands (ESC/POS).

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

/** How many characters fit into one line of a printed ticket. */
export const PAPER_WIDTH = 32;
export const RULE = `${'-'.repeat(PAPER_WIDTH)}\n`;

/** Accents at the end of a word become an apostrophe: "Caffe'". */
const LAST_ACCENT = /([àèéìíòóùú])(?![\p{L}\p{M}])/giu;

/**
 * Converts a text to ASCII, which all printers print correctly, whatever their code page. Characters without an
 * equivalent become blanks, as do printer codes hidden in a name.
 */
export const printable = (text = '') =>
  text
    .normalize('NFC')
    .replace(LAST_ACCENT, (letter) => `${toAscii(letter)}'`)
    .replace(/[^ -~]/gu, (sign) => toAscii(sign) ?? ' ')
    .trim();

/** Whether a text would lose letters or digits on paper, such as Chinese ones. Emoji do not count. */
const losesLetters = (text = '') =>
  [...text.normalize('NFC')].some((sign) => /[\p{L}\p{N}]/u.test(sign) && toAscii(sign) === undefined);

/**
 * Symbols without a meaning, such as smileys and hearts. Any other symbol in a guest's note may be essential: without
 * it, "🚫 noci" and "✗ noci" would ask for nuts.
 */
const HARMLESS_SYMBOLS =
  /[\s\p{Cc}\p{Sk}\u{1f600}-\u{1f644}\u{1f64b}-\u{1f64f}\u{1f493}-\u{1f49f}\u{1f970}🤗🤩🤤🤞👋👌👍👏💪🎉🎂✨☺❤♥✅✔]/u;

const losesMeaning = (remark: string) =>
  [...remark.normalize('NFC')].some((sign) => toAscii(sign) === undefined && !HARMLESS_SYMBOLS.test(sign));

const HINT = '   NOTA: LEGGI SULLO SCHERMO\n';

/** A hint to read the screen, printed below names that lose letters on paper. */
export const screenHint = (...names: (string | undefined)[]) => (names.some(losesLetters) ? HINT : '');

/**
 * Returns a hint to read the screen if the printer lacks important characters of a dish or its notes: they may name an
 * allergy.
 */
export const dishHint = (names: string[], remarks: string[]) =>
  remarks.some(losesMeaning) ? HINT : screenHint(...names);

/** Encodes a ticket for the print queue. */
export const encoded = (ticket: string) =>
  btoa(Array.from(new TextEncoder().encode(ticket), (byte) => String.fromCharCode(byte)).join(''));

/** A ticket in the print queue, for a separate program that prints it. */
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
  /** The stations that the printer prints for; `cassa` is the till. */
  partite: string[];
}

/** Reads a store's printers. Unreadable ones keep their place in the list. */
export function printersFrom(stored: { lista?: unknown; printers?: unknown } | undefined): Printer[] {
  return asList(storedPrinterTable(stored)).map(printerFrom);
}

/** The stored list of printers. Older stores have it under another name. */
export const storedPrinterTable = (stored: { lista?: unknown; printers?: unknown } | undefined) =>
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

/** Returns the station's printer. If there is none, returns the kitchen's printer, or else the first one. */
export const printerFor = (printers: Printer[], station: string) =>
  printerOf(printers, station) ?? printerOf(printers, 'cucina') ?? printers[0];

/** The printer at the till: only this one prints tickets for customers. */
export const tillPrinter = (printers: Printer[]) => printerOf(printers, 'cassa');
