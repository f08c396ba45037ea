import type { jsPDF, TextOptionsLight } from 'jspdf';
import type { UserOptions } from 'jspdf-autotable';
import { state } from '../ground/state';
import type { TextKey } from './dictionary';
import { toAscii } from './plain-letters';
import { getPrintText } from './print-texts';
import { saveFile } from './save-file';
import { characterWidths, drawLineAsImage } from './text-as-image';

/*
 * Shared by all PDF documents, which are created on the device. Positions are in millimetres from the top left corner,
 * font sizes in points.
 */

/** The left and right edge of the content on a portrait page, and the width of paragraphs. */
export const LEFT = 14;
export const RIGHT = 196;
export const PARAGRAPH = 180;

type Colour = readonly [red: number, green: number, blue: number];
export const INK: Colour = [15, 23, 42];
export const SOFT_INK: Colour = [100, 116, 139];

/** An A4 document. `table` continues on further pages if necessary, and returns the position of its end. */
export type Pdf = Omit<jsPDF, 'save'> & {
  table(content: UserOptions): number;
  save(name: string): Promise<void>;
};

/** Creates a PDF document. If it has several pages, `about` appears on each, and tells what the document contains. */
export async function newPdf(orientation: 'portrait' | 'landscape' = 'portrait', about = ''): Promise<Pdf> {
  const [{ jsPDF }, { autoTable }] = await Promise.all([import('jspdf'), import('jspdf-autotable')]);
  const page = new jsPDF({ orientation });
  const print = page.text.bind(page);
  page.text = (words, x, y, options, ...rest) => {
    const lines = [words].flat().flatMap((line) => line.split('\n'));
    if (!lines.some(hasForeignLetters)) return print(lines.map(inFont), x, y, options, ...rest);
    const height = page.getLineHeight() / page.internal.scaleFactor;
    for (const [row, line] of lines.entries())
      if (hasForeignLetters(line)) drawLineAsImage(page, line, x, y + row * height, options?.align);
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
          hasForeignLetters(line)
            ? { ...options, widths: characterWidths(page, line), kerning: {} }
            : options,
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

/** Writes a text whose first line is at the height `y`, and returns its number of lines. */
export function writeText(pdf: Pdf, words: string, y: number, look: Look): number {
  const lines = linesOf(pdf, words, look);
  pdf.setTextColor(...(look.colour ?? INK)).text(lines, look.x ?? LEFT, y, { align: look.align });
  return lines.length;
}

/** Sets the font, and splits a text into lines that fit into the given width. */
export function linesOf(pdf: Pdf, words: string, { size, bold, width }: Look): string[] {
  pdf.setFont('helvetica', bold ? 'bold' : 'normal').setFontSize(size);
  return width ? pdf.splitTextToSize(words, width) : words.split('\n');
}

const LOGO = { width: 40, height: 20 };

/** The largest size in which a logo fits into its place without distortion. */
export function logoSize(picture: { width: number; height: number }) {
  const scale = Math.min(LOGO.width / picture.width, LOGO.height / picture.height);
  return { width: picture.width * scale, height: picture.height * scale };
}

/** Draws the company's logo at the top left, and returns its height: 0 without a readable logo. */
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

/** A label on a single line: in the legal language, and also in the user's language if it differs. */
export const printLine = (key: TextKey, between = ' / ') => getPrintText(key).replaceAll('\n', between);

const EMOJI = /\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|[\u20e3\ufe0f]|\u200d/gu;

/** Removes only emoji. The dash in "–18 °C" must stay, since it is the minus sign. */
export const withoutSymbols = (text: string) => text.replace(EMOJI, '').trim();

/** Returns the file name of a PDF document, from its kind and a name, such as that of the store. */
export const pdfName = (kind: string, name: string) => `${kind}_${name.replaceAll(' ', '_')}.pdf`;

/** Characters that the built-in font lacks. They would be printed as other letters. */
const NOT_IN_FONT = /[^\p{ASCII}\xa0-\xff€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ]/gu;

/**
 * Replaces characters that the font lacks: the name Ionuț is printed as Ionut, −18 °C keeps a minus, and emoji
 * disappear.
 */
export const inFont = (text: string) =>
  text.normalize('NFC').replace(NOT_IN_FONT, (sign) => toAscii(sign) ?? (isLetter(sign) ? '?' : ''));

const isLetter = (sign: string) => /[\p{L}\p{N}]/u.test(sign);

/** Whether a line has letters that the PDF font lacks and `toAscii` cannot replace, such as Greek ones. */
const hasForeignLetters = (line: string) =>
  (line.normalize('NFC').match(NOT_IN_FONT) ?? []).some(
    (sign) => isLetter(sign) && toAscii(sign) === undefined,
  );
