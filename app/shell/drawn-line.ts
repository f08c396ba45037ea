import type { jsPDF } from 'jspdf';

/** So many dots for each point of type. */
const FINE = 4;

const fontOf = (pdf: jsPDF, size: number) =>
  `${pdf.getFont().fontStyle} ${size}px Helvetica, Arial, sans-serif`;

/**
 * How wide each letter of such a line is, for whoever wraps it: by the codes of the letters, in parts (`fof`) of the size of
 * the type. The document's own widths know nothing of them.
 */
export function widthsIn(pdf: jsPDF, line: string): Record<string, number> {
  const whole = 100;
  const brush = document.createElement('canvas').getContext('2d')!;
  brush.font = fontOf(pdf, whole);
  const widths: Record<string, number> = { fof: whole };
  for (const letter of line)
    for (let part = 0; part < letter.length; part++)
      // Without a width of its own, a mark above a letter would count as a wide letter.
      widths[letter.charCodeAt(part)] = brush.measureText(letter).width / letter.length || 0.01;
  return widths;
}

/** Draws a line for which the document's own typeface has no letters, with those of the device. */
export function drawLine(pdf: jsPDF, line: string, x: number, y: number, align = 'left') {
  const size = pdf.getFontSize() * FINE;
  const [baseline, height] = [1.1 * size, 1.5 * size];
  const font = fontOf(pdf, size);
  const canvas = document.createElement('canvas');
  const brush = canvas.getContext('2d')!;
  brush.font = font;
  canvas.width = Math.ceil(brush.measureText(line).width);
  canvas.height = Math.ceil(height);
  // A canvas that gets another size forgets its font.
  brush.font = font;
  brush.fillStyle = pdf.getTextColor();
  brush.fillText(line, 0, baseline);
  const dots = FINE * pdf.internal.scaleFactor;
  const width = canvas.width / dots;
  const left = x - { left: 0, center: width / 2, right: width }[align]!;
  pdf.addImage(canvas, 'PNG', left, y - baseline / dots, width, canvas.height / dots, undefined, 'FAST');
}
