import type { jsPDF } from 'jspdf';

/** Canvas pixels per point. */
const PIXELS_PER_POINT = 4;

const fontOf = (pdf: jsPDF, size: number) =>
  `${pdf.getFont().fontStyle} ${size}px Helvetica, Arial, sans-serif`;

/**
 * Returns the width of each character, by its code, for line wrapping. `fof` is the font size in which they were
 * measured.
 */
export function characterWidths(pdf: jsPDF, line: string): Record<string, number> {
  const fontSize = 100;
  const context = document.createElement('canvas').getContext('2d')!;
  context.font = fontOf(pdf, fontSize);
  const widths: Record<string, number> = { fof: fontSize };
  for (const letter of line)
    for (let part = 0; part < letter.length; part++)
      // Never use 0, the width of a combining accent: the PDF package would replace it with the width of a wide letter.
      widths[letter.charCodeAt(part)] = context.measureText(letter).width / letter.length || 0.01;
  return widths;
}

/**
 * Prints a line of text as an image, since the PDF's font lacks some of its letters. The image uses a font of the
 * device.
 */
export function drawLineAsImage(pdf: jsPDF, line: string, x: number, y: number, align = 'left') {
  const size = pdf.getFontSize() * PIXELS_PER_POINT;
  const [baseline, height] = [1.1 * size, 1.5 * size];
  const font = fontOf(pdf, size);
  const canvas = document.createElement('canvas');
  const context = canvas.getContext('2d')!;
  context.font = font;
  canvas.width = Math.ceil(context.measureText(line).width);
  canvas.height = Math.ceil(height);
  // Resizing a canvas resets its font.
  context.font = font;
  context.fillStyle = pdf.getTextColor();
  context.fillText(line, 0, baseline);
  const dots = PIXELS_PER_POINT * pdf.internal.scaleFactor;
  const width = canvas.width / dots;
  const left = x - { left: 0, center: width / 2, right: width }[align]!;
  pdf.addImage(canvas, 'PNG', left, y - baseline / dots, width, canvas.height / dots, undefined, 'FAST');
}
