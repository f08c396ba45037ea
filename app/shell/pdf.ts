import type { jsPDF, TextOptionsLight } from 'jspdf';
import type { UserOptions } from 'jspdf-autotable';
import { state } from '../ground/state';
import type { TextKey } from './dictionary';
import { drawLine, widthsIn } from './drawn-line';
import { spelledPlainly } from './plain-letters';
import { getPrintText } from './print-texts';
import { saveFile } from './save-file';

/*
 * What all PDF documents have in common. They are put together on the device. Positions are in
 * millimetres from the top left corner, sizes of type in points.
 */

/** The edges between which text and lines run on an upright page, and the width to which paragraphs are wrapped. */
export const LEFT = 14;
export const RIGHT = 196;
export const PARAGRAPH = 180;

type Colour = readonly [red: number, green: number, blue: number];
export const INK: Colour = [15, 23, 42];
export const SOFT_INK: Colour = [100, 116, 139];

/** An A4 document that is being written. A table goes on over as many pages as it needs, and tells how low it ends. */
export type Pdf = Omit<jsPDF, 'save'> & {
  table(content: UserOptions): number;
  save(name: string): Promise<void>;
};

/**
 * Begins a document. Its writer is large, and fetched when somebody first wants one. `about` says what it is, whose, and of
 * which days: where it takes several pages it stands on each, with the number of the page.
 */
export async function newPdf(orientation: 'portrait' | 'landscape' = 'portrait', about = ''): Promise<Pdf> {
  const [{ jsPDF }, { autoTable }] = await Promise.all([import('jspdf'), import('jspdf-autotable')]);
  const page = new jsPDF({ orientation });
  const print = page.text.bind(page);
  page.text = (words, x, y, options, ...rest) => {
    const lines = [words].flat().flatMap((line) => line.split('\n'));
    if (!lines.some(isForeign)) return print(lines.map(inFont), x, y, options, ...rest);
    const height = page.getLineHeight() / page.internal.scaleFactor;
    for (const [row, line] of lines.entries())
      if (isForeign(line)) drawLine(page, line, x, y + row * height, options?.align);
      else print(inFont(line), x, y + row * height, options, ...rest);
    return page;
  };
  const split = page.splitTextToSize.bind(page);
  page.splitTextToSize = (words: string | string[], width, options) =>
    [words]
      .flat()
      .flatMap((paragraph) => paragraph.split(/\r?\n/))
      .flatMap((line) =>
        split(
          line,
          width,
          isForeign(line) ? { ...options, widths: widthsIn(page, line), kerning: {} } : options,
        ),
      );
  const tables = page as unknown as { lastAutoTable: { finalY: number } };
  return Object.assign(page, {
    save(name: string) {
      numberPages(page, about);
      return saveFile(page.output('blob'), name);
    },
    table(content: UserOptions) {
      autoTable(page, content);
      return tables.lastAutoTable.finalY;
    },
  });
}

/** Pages get separated. */
function numberPages(page: jsPDF, about: string) {
  const pages = page.getNumberOfPages();
  if (pages < 2) return;
  const { width, height } = page.internal.pageSize;
  page
    .setFont('helvetica', 'normal')
    .setFontSize(8)
    .setTextColor(...SOFT_INK);
  for (let number = 1; number <= pages; number++)
    page
      .setPage(number)
      .text([about, `${number} / ${pages}`].filter(Boolean).join(' · '), width - LEFT, height - 6, {
        align: 'right',
      });
}

export interface Look {
  size: number;
  colour?: Colour;
  bold?: boolean;
  x?: number;
  align?: TextOptionsLight['align'];
  /** Wraps the text to this width. */
  width?: number;
}

/** Writes a text, its first line on the given height, and tells how many lines it has taken. */
export function writeText(pdf: Pdf, words: string, y: number, look: Look): number {
  const lines = linesOf(pdf, words, look);
  pdf.setTextColor(...(look.colour ?? INK)).text(lines, look.x ?? LEFT, y, { align: look.align });
  return lines.length;
}

/** The lines that a text takes, in the type in which it is about to be written. */
export function linesOf(pdf: Pdf, words: string, { size, bold, width }: Look): string[] {
  pdf.setFont('helvetica', bold ? 'bold' : 'normal').setFontSize(size);
  return width ? pdf.splitTextToSize(words, width) : words.split('\n');
}

const LOGO = { width: 40, height: 20 };

/** The size at which a picture fills the logo's place without being distorted. */
export function logoSize(picture: { width: number; height: number }) {
  const scale = Math.min(LOGO.width / picture.width, LOGO.height / picture.height);
  return { width: picture.width * scale, height: picture.height * scale };
}

/** Draws the company's logo at the top left, and returns its height: none without a logo that can be read. */
export function drawLogo(pdf: Pdf): number {
  const logo = state.COMPANY_LOGO_BASE64;
  if (!logo) return 0;
  try {
    const { width, height } = logoSize(pdf.getImageProperties(logo));
    pdf.addImage(logo, LEFT, 10, width, height, undefined, 'FAST');
    return height;
  } catch (error) {
    console.warn('The logo cannot be printed:', error);
    return 0;
  }
}

/** A label that has to stay on one line, in both languages where they differ. */
export const printLine = (key: TextKey, between = ' / ') => getPrintText(key).replaceAll('\n', between);

const PICTURES =
  /\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|[\u20e3\ufe0f]|\u200d/gu;

/** Text without emoji. All else stays: without its dash, "–18 °C" would be another temperature. */
export const withoutSymbols = (text: string) => text.replace(PICTURES, '').trim();

/** What a document is called on the device: what it is, and whose. */
export const pdfName = (kind: string, name: string) => `${kind}_${name.replaceAll(' ', '_')}.pdf`;

/** All that the built-in typeface can show. Anything else would come out as some other letter. */
const NOT_IN_FONT = /[^\p{ASCII}\xa0-\xff€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ]/gu;

/** A text in letters that can be printed: the name Ionuț keeps its t, −18 °C its minus, and emoji go. */
export const inFont = (text: string) =>
  text.normalize('NFC').replace(NOT_IN_FONT, (sign) => spelledPlainly(sign) ?? (isLetter(sign) ? '?' : ''));

const isLetter = (sign: string) => /[\p{L}\p{N}]/u.test(sign);

/** Whether a line has letters of another alphabet: it may name an allergen, or who has signed. */
const isForeign = (line: string) =>
  (line.normalize('NFC').match(NOT_IN_FONT) ?? []).some(
    (sign) => isLetter(sign) && spelledPlainly(sign) === undefined,
  );
