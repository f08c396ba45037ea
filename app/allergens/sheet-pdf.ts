import { storeNow } from '../ground/clock';
import { state } from '../ground/state';
import { dateText } from '../shell/dates';
import { showCustomAlert, showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import {
  drawLogo,
  INK,
  type Look,
  linesOf,
  newPdf,
  PARAGRAPH,
  type Pdf,
  pdfName,
  withoutSymbols,
  writeText,
} from '../shell/pdf';
import { getPrintText } from '../shell/print-texts';
import { sheetOf, sheets } from './catalogue';
import { entryIn, tracesFor } from './eu-allergens';
import { isWarning } from './processing';
import { type Part, partsOf } from './recipe-parts';
import type { AllergenSheet } from './sheet-record';
import { warningsOf } from './undeclared-note';

/** Creates a PDF document of an allergen sheet. Sheets that are stored as a file are not printed. */
export async function printSingleAllergene(id: string) {
  try {
    // Load all sheets first: some allergens may only be declared in the sheets of the ingredients.
    await sheets.follow().catch(console.warn);
    const pdf = await newPdf();
    // Read the sheet to print only now: it may have changed while the PDF library was loading.
    const sheet = await sheetOf(id);
    if (!sheet) throw new Error(text('js_scheda_non_trovata'));
    if (!sheet.is_digital) return showCustomAlert(text('js_pdf_est_info_stampa'), text('js_info'));
    writeSheet(pdf, sheet, await partsOf(sheet));
    await pdf.save(pdfName('Scheda_Singola', sheet.nome));
  } catch (error) {
    showFailure('', error, text('js_errore_di_stampa'));
  }
}

const TOP = 20;
/** Position of the lowest line of text on a page, in mm from the top. Only the footer is lower. */
const LAST_LINE = 277;
const FOOTER = 287;

const BLACK = [0, 0, 0] as const;
const GREY = [150, 150, 150] as const;
const BLUE = [37, 99, 235] as const;
const HEADING = { size: 12, colour: BLACK, bold: true, width: PARAGRAPH };

/** Returns functions that write text from top to bottom, and begin a new page when one is full. */
function writer(pdf: Pdf, start: number) {
  let y = start;
  const reserve = (height: number) => {
    if (y + height <= LAST_LINE) return;
    pdf.addPage();
    y = TOP;
  };
  return {
    /** `after`: space below the text, in mm. `beside`: a small text at the right edge of the first line. */
    write(words: string, look: Look, after = 0, beside?: { words: string; size: number }) {
      // A heading must not be the last line of a page.
      reserve(look.bold ? 10 : 0);
      if (beside)
        writeText(pdf, beside.words, y, { size: beside.size, colour: GREY, x: 190, align: 'right' });
      for (const line of linesOf(pdf, words, look)) {
        reserve(0);
        writeText(pdf, line, y, { ...look, width: undefined });
        y += Math.max(5, look.size * 0.41);
      }
      y += after;
    },
    skip(height: number) {
      y += height;
    },
  };
}

export function writeSheet(pdf: Pdf, sheet: AllergenSheet, parts: Part[]) {
  const {
    nome,
    categoria,
    ingredienti,
    allergeni_list: allergens = [],
    tracce,
    stati_lavorazione: states = [],
  } = sheet;
  const { write, skip } = writer(pdf, TOP + drawLogo(pdf));
  write(getPrintText('js_alg_titolo_doc'), { size: 18, colour: INK }, 2.6);
  write(
    `${nome.toUpperCase()}${categoria ? ` (${categoria})` : ''}`,
    { size: 22, colour: [249, 115, 22], width: PARAGRAPH },
    6,
  );

  write(getPrintText('js_alg_elenco_ingr'), HEADING, 1);
  const ingredientText = ingredienti || getPrintText('js_alg_no_ingr_dichiarato');
  write(ingredientText, { size: 11, colour: [60, 60, 60], width: PARAGRAPH }, 10);

  if (parts.length) {
    const isMenu = categoria === 'Menù Completo';
    write(
      isMenu ? 'Struttura e Piatti inclusi in questo Menu:' : 'Materie Prime utilizzate (Distinta Base):',
      HEADING,
      3,
    );
    for (const part of parts) writePart(part);
    skip(5);
  }

  const { known, unknown } = warningsOf(sheet, undefined, state.COMPANY_LEGAL_LANG);
  const more = [...known, ...unknown];
  const names =
    withoutSymbols(allergens.map((entry) => entryIn(state.COMPANY_LEGAL_LANG, entry)).join(' | ')) ||
    (more.length ? '' : getPrintText('js_nessun_allergene'));
  const red: Look = { ...HEADING, colour: [220, 38, 38] };
  write(`${getPrintText('js_allergeni_lbl_reg')} ${names}`, red, 5);
  for (const [words, names] of more) write(`${words} ${withoutSymbols(names.join(' | '))}`, red, 5);
  if (tracce)
    write(
      `${getPrintText('js_tracce_precauzionali')} ${tracesFor(state.COMPANY_LEGAL_LANG, tracce)}`,
      { size: 11, colour: [217, 119, 6], width: PARAGRAPH },
      5,
    );
  if (states.length) write(getPrintText('js_stati_lavorazioni'), { size: 10, colour: BLUE, bold: true });
  for (const sentence of states)
    write(`- ${withoutSymbols(sentence)}`, {
      size: 9,
      colour: isWarning(sentence) ? [185, 28, 28] : BLUE,
      width: PARAGRAPH,
    });
  writeFooters(pdf);

  function writePart({ nome, categoria, parts: inner }: Part) {
    const look: Look = { size: 11, colour: [30, 64, 175], bold: true, width: 130 };
    write(`- ${nome.toUpperCase()}`, look, 0, { words: `(${categoria})`, size: 9 });
    for (const { nome, categoria } of inner)
      write(`   L ${nome}`, { size: 10, colour: [75, 85, 99], width: 130 }, 0, {
        words: `(${categoria})`,
        size: 8,
      });
    skip(2);
  }
}

function writeFooters(pdf: Pdf) {
  const words = `${getPrintText('js_doc_uso_interno_data')} ${dateText(storeNow())} | Zelu Velto+`;
  for (let page = 1; page <= pdf.getNumberOfPages(); page++) {
    pdf.setPage(page);
    writeText(pdf, words, FOOTER, { size: 9, colour: GREY });
  }
}
