import { type CompanyData, companyData } from '../company/company-record';
import { storeNow } from '../ground/clock';
import { readSoon } from '../ground/reading';
import { legalDateText, recordedAt } from '../shell/dates';
import { showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { drawLogo, LEFT, newPdf, PARAGRAPH, type Pdf, RIGHT, writeText } from '../shell/pdf';
import { reportId } from '../shell/print';
import { type Delivery, type GoodsReceipt, type ReceiptLine, receiptFrom } from './receipt-record';

const BLACK = [0, 0, 0] as const;
const RED = [185, 28, 28] as const;

/** Creates a letter of complaint to the supplier, about a new delivery or one from the group register. */
export async function generateNonConformancePDF(contested: Delivery) {
  try {
    const receipt = receiptFrom(contested);
    const [pdf, company] = await Promise.all([newPdf(), knownCompany()]);
    writeLetter(pdf, receipt, company);
    await pdf.save(letterName(receipt));
  } catch (error) {
    console.warn(error);
    await showFailure(text('js_err_gen_pdf'), error);
  }
}

/** Reads the company's data. If that fails, the letter goes without the company's name and address. */
const knownCompany = (): Promise<CompanyData | undefined> =>
  readSoon(companyData()).then(
    (company) => company.data(),
    (error) => void console.warn('The letter goes without the company:', error),
  );

const letterName = ({ fornitore, ddt }: Delivery) =>
  `Lettera_Contestazione_${fornitore.replaceAll(' ', '_')}_DDT_${ddt || 'ND'}.pdf`;

/** Writes the complaint letter to the supplier, always in Italian. Each part begins where the one before it ended. */
function writeLetter(pdf: Pdf, receipt: GoodsReceipt, company: CompanyData | undefined) {
  const start = writeLetterhead(pdf, company);
  const decision = writeSubject(pdf, receipt, start);
  const products = writeDecision(pdf, receipt, decision);
  writeEnd(pdf, writeProducts(pdf, receipt, products));
}

const write = (pdf: Pdf, words: string, y: number, look: Partial<Parameters<typeof writeText>[3]> = {}) =>
  writeText(pdf, words, y, { size: 11, colour: BLACK, ...look });

/** Returns the position for a block of this height. Starts a new page if it does not fit on this one. */
function onPage(pdf: Pdf, y: number, height = 0) {
  if (y + height < pdf.internal.pageSize.getHeight() - 18) return y;
  pdf.addPage();
  return 20;
}

function writeLetterhead(pdf: Pdf, company: CompanyData | undefined) {
  const logo = drawLogo(pdf);
  if (!company?.ragione_sociale) return 27 + logo;
  const atRight = { size: 10, x: RIGHT, align: 'right', width: logo ? 136 : 182 } as const;
  let y = 14;
  y += 5 * write(pdf, company.ragione_sociale.toUpperCase(), y, { ...atRight, bold: true });
  y += 5 * write(pdf, `P.IVA/C.F.: ${company.piva || '---'}`, y, atRight);
  y += 5 * write(pdf, `Sede Legale: ${company.sede_legale || '---'}`, y, atRight);
  return Math.max(27 + logo, y + 7);
}

function writeSubject(
  pdf: Pdf,
  { fornitore, locale, timestamp, data_stringa, ddt }: GoodsReceipt,
  start: number,
) {
  const law = 'Riferimento Normativo: Regolamento (CE) n. 178/2002 sulla Rintracciabilità alimentare';
  write(pdf, 'LETTERA UFFICIALE DI CONTESTAZIONE MERCE E RESO', start, { size: 15, bold: true });
  write(pdf, law, start + 6, { size: 10 });
  const facts = [
    ['Spett.le Fornitore:', fornitore.toUpperCase(), 50],
    ['Unità Store Ricevente:', locale.toUpperCase(), 57],
    ['Data Arrivo Merce:', `${recordedAt(timestamp, data_stringa)}  |  N. DDT: ${ddt || 'N/D'}`, 50],
  ] as const;
  let y = start + 18;
  for (const [label, value, x] of facts) {
    write(pdf, label, y, { bold: true });
    y += 1 + 5 * write(pdf, value, y, { x, width: RIGHT - x });
  }
  return y + 6;
}

function writeDecision(pdf: Pdf, { gestione_reso }: Delivery, y: number) {
  const decided = 'GESTIONE MERCE DISPOSTA: ';
  pdf.setFillColor(245, 245, 245).setDrawColor(...RED);
  pdf.rect(LEFT, y, 182, 14, 'FD');
  write(pdf, decided, y + 9, { x: 18, bold: true, colour: RED });
  write(pdf, gestione_reso?.azione ?? '', y + 9, { x: 18 + pdf.getTextWidth(decided), bold: true });

  write(pdf, 'Motivazione tecnica dello scarto / rilievo di non conformità:', y + 22, { bold: true });
  pdf.setFont('helvetica', 'normal');
  let height = y + 28;
  for (const line of pdf.splitTextToSize(gestione_reso?.motivazione ?? '', PARAGRAPH)) {
    height = onPage(pdf, height);
    write(pdf, line, height);
    height += 5;
  }
  return height + 12;
}

function writeProducts(pdf: Pdf, { prodotti }: Delivery, start: number) {
  const y = onPage(pdf, start, 24);
  write(pdf, 'Report Analisi Prodotti della Bolla:', y, { bold: true });
  return pdf.table({
    startY: y + 6,
    margin: { left: LEFT, right: LEFT },
    theme: 'grid',
    head: [['Tipologia Prodotto', 'Parametro Termico', 'Lotto / Match', 'Stato Qualità']],
    body: prodotti.map(cellsOf),
    headStyles: { fillColor: [...BLACK], textColor: 255, fontStyle: 'bold' },
    styles: { fontSize: 10, textColor: 0 },
  });
}

/**
 * Writes the end of the letter, on a new page if it does not fit: the demand for credit or new goods, the line for the
 * signature, and the footer.
 */
function writeEnd(pdf: Pdf, table: number) {
  const y = onPage(pdf, table + 15, 22);
  const demand =
    "Si richiede l'immediato riscontro alla presente e l'emissione della relativa nota di credito o sostituzione merce.";
  write(pdf, demand, y, { size: 10 });
  write(pdf, "Firma dell'Operatore / Responsabile di Store:", y + 22, { size: 10 });
  pdf.setDrawColor(...BLACK).line(85, y + 22, 140, y + 22);
  const origin = `Generato digitalmente il: ${legalDateText(+storeNow())} | Registro Controllo Fornitori Zelu Velto+`;
  write(pdf, `${origin} | ID Lettera: ${reportId('SA-')}`, pdf.internal.pageSize.getHeight() - 10, {
    size: 8,
  });
}

const cellsOf = ({ typeName, temp, isNoTemp, lotto, limitRef, compliant }: ReceiptLine) => [
  typeName,
  isNoTemp ? 'No Temp' : `${temp ?? '--'}°C (Limite: ${limitRef ?? '--'}°C)`,
  lotto || 'N/D',
  compliant ? 'Idoneo / Conforme' : 'NON CONFORME',
];
