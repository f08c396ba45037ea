import { expect, test, vi } from 'vitest';
import { state } from '../ground/state';
import { drawLogo, inFont, logoSize, newPdf, pdfName, withoutSymbols, writeText } from './pdf';

vi.mock('./save-file', () => ({ saveFile: async () => {} }));

test.each([
  [400, 100, 40, 10],
  [100, 100, 20, 20],
  [300, 150, 40, 20],
  [20, 10, 40, 20],
])('a logo of %i × %i pixels takes %i × %i mm', (width, height, printedWidth, printedHeight) => {
  expect(logoSize({ width, height })).toEqual({ width: printedWidth, height: printedHeight });
});

test('only emoji are removed from a printed text, and file names have no spaces', () => {
  expect(withoutSymbols('⚠️ Perché a –18 °C? 4 € 🌡️ 🇮🇹')).toBe('Perché a –18 °C? 4 €');
  expect(pdfName('PestControl', 'Bar del Porto')).toBe('PestControl_Bar_del_Porto.pdf');
});

test('letters that the font lacks are replaced, and an unreadable logo is left out', async () => {
  expect(inFont('Ionuț Łęcki, così: 4 € 🐀 Иван')).toBe('Ionut Lecki, così: 4 €  ????');
  expect(inFont('−9 °C invece di ≤ −18 °C, bio‑degradabile')).toBe(
    '-9 °C invece di <= -18 °C, bio-degradabile',
  );

  const pdf = await newPdf();
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  state.COMPANY_LOGO_BASE64 = 'data:image/png;base64,nothing';
  expect(drawLogo(pdf)).toBe(0);
  expect(warned).toHaveBeenCalled();
  expect(writeText(pdf, 'una frase molto lunga '.repeat(12), 20, { size: 11, width: 180 })).toBe(3);
  pdf.table({ startY: 50, head: [['Ionuț']], body: [['Ștefan ✅']] });
  const printed = pdf.output();
  expect(printed).toContain('(Ionut)');
  expect(printed).toContain('(Stefan )');
});

test('if a PDF has several pages, each shows its number and what the document is about', async () => {
  const written = async (rows: number) => {
    const pdf = await newPdf('landscape', 'Registro di Bar Roma');
    pdf.table({ body: Array.from({ length: rows }, (_, row) => [`riga ${row}`]) });
    await pdf.save(`${rows}.pdf`);
    return pdf.output().match(/Registro di Bar Roma.*\d \/ \d/g);
  };
  expect(await written(3)).toBeNull();
  expect(await written(40)).toEqual([expect.stringContaining('1 / 2'), expect.stringContaining('2 / 2')]);
});
