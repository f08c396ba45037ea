import { type CompanyData, companyData } from '../company/company-record';
import { readSoon } from '../ground/reading';
import { legalDateText } from '../shell/dates';
import { showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { drawLogo, LEFT, newPdf, PARAGRAPH, type Pdf, RIGHT, writeText } from '../shell/pdf';
import { reportId } from '../shell/print';
import type { GoodsReceipt, ReceiptLine } from './receipt-record';

/** A delivery that was not in order, from the form or from the group register. */
export type Contested = Pick<
  GoodsReceipt,
  'fornitore' | 'locale' | 'data_stringa' | 'ddt' | 'prodotti' | 'gestione_reso'
>;

const BLACK = [0, 0, 0] as const;
const RED = [185, 28, 28] as const;

/** The letter to the supplier, which stays Italian whatever the screen speaks. */
export async function generateNonConformancePDF(receipt: Contested) {
  try {
    const [pdf, company] = await Promise.all([newPdf(), knownCompany()]);
    writeLetter(pdf, receipt, company);
    pdf.save(letterName(receipt));
  } catch (error) {
    console.warn(error);
    await showFailure(text('js_err_gen_pdf'), error);
  }
}

/** Without a network a letter without a letterhead is better than none. */
const knownCompany = (): Promise<CompanyData | undefined> =>
  readSoon(companyData()).then(
    (company) => company.data(),
    (error) => void console.warn('The letter goes without the company:', error),
  );

export const letterName = ({ fornitore, ddt }: Contested) =>
  `Lettera_Contestazione_${fornitore.replaceAll(' ', '_')}_DDT_${ddt || 'ND'}.pdf`;

export function writeLetter(pdf: Pdf, receipt: Contested, company: CompanyData | undefined) {
  const write = (words: string, y: number, look: Partial<Parameters<typeof writeText>[3]> = {}) =>
    writeText(pdf, words, y, { size: 11, colour: BLACK, ...look });
  const { azione = '', motivazione = '' } = receipt.gestione_reso ?? {};

  const logo = drawLogo(pdf);
  if (company?.ragione_sociale) {
    const atRight = { size: 10, x: RIGHT, align: 'right' } as const;
    write(company.ragione_sociale.toUpperCase(), 14, { ...atRight, bold: true });
    write(`P.IVA/C.F.: ${company.piva || '---'}`, 19, atRight);
    write(`Sede Legale: ${company.sede_legale || '---'}`, 24, atRight);
  }

  let y = Math.max(27 + logo, company?.ragione_sociale ? 36 : 0);
  write('LETTERA UFFICIALE DI CONTESTAZIONE MERCE E RESO', y, { size: 15, bold: true });
  y += 6;
  write('Riferimento Normativo: Regolamento (CE) n. 178/2002 sulla Rintracciabilità alimentare', y, {
    size: 10,
  });

  y += 12;
  const facts = [
    ['Spett.le Fornitore:', receipt.fornitore.toUpperCase(), 50],
    ['Unità Store Ricevente:', receipt.locale.toUpperCase(), 57],
    ['Data Arrivo Merce:', `${receipt.data_stringa}  |  N. DDT: ${receipt.ddt || 'N/D'}`, 50],
  ] as const;
  facts.forEach(([label, value, x], line) => {
    write(label, y + 6 * line, { bold: true });
    write(value, y + 6 * line, { x });
  });

  y += 24;
  pdf.setFillColor(245, 245, 245).setDrawColor(...RED);
  pdf.rect(LEFT, y, 182, 14, 'FD');
  const decided = 'GESTIONE MERCE DISPOSTA: ';
  write(decided, y + 9, { x: 18, bold: true, colour: RED });
  write(azione, y + 9, { x: 18 + pdf.getTextWidth(decided), bold: true });

  y += 22;
  write('Motivazione tecnica dello scarto / rilievo di non conformità:', y, { bold: true });
  y += 6;
  y += 5 * write(motivazione, y, { width: PARAGRAPH }) + 12;

  write('Report Analisi Prodotti della Bolla:', y, { bold: true });
  y = pdf.table({
    startY: y + 6,
    margin: { left: LEFT, right: LEFT },
    theme: 'grid',
    head: [['Tipologia Prodotto', 'Parametro Termico', 'Lotto / Match', 'Stato Qualità']],
    body: receipt.prodotti.map(cellsOf),
    headStyles: { fillColor: [...BLACK], textColor: 255, fontStyle: 'bold' },
    styles: { fontSize: 10, textColor: 0 },
  });

  const bottom = pdf.internal.pageSize.getHeight() - 10;
  if (y + 15 + 22 > bottom - 8) {
    pdf.addPage();
    y = 5;
  }
  y += 15;
  write(
    "Si richiede l'immediato riscontro alla presente e l'emissione della relativa nota di credito o sostituzione merce.",
    y,
    { size: 10 },
  );
  y += 22;
  write("Firma dell'Operatore / Responsabile di Store:", y, { size: 10 });
  pdf.setDrawColor(...BLACK).line(85, y, 140, y);
  write(
    `Generato digitalmente il: ${legalDateText(Date.now())} | Registro Controllo Fornitori Zelu Velto+ | ID Lettera: ${reportId('SA-')}`,
    bottom,
    { size: 8 },
  );
}

const cellsOf = ({ typeName, temp, isNoTemp, lotto, limitRef, compliant }: ReceiptLine) => [
  typeName,
  isNoTemp ? 'No Temp' : `${temp ?? '--'}°C (Limite: ${limitRef}°C)`,
  lotto || 'N/D',
  compliant ? 'Idoneo / Conforme' : 'NON CONFORME',
];
