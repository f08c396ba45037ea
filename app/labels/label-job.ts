/* A job for a label printer: text commands, and the label as a bitmap with one bit per dot. */

/** Converts a picture into bits, row by row, eight dots per byte. Black is 0. */
function rasterOf({ width, height, data }: Pick<ImageData, 'width' | 'height' | 'data'>): Uint8Array {
  const dots = new Uint8Array((width * height) / 8).fill(0xff);
  for (let dot = 0; dot < width * height; dot++) {
    const [red, green, blue, alpha] = data.subarray(dot * 4, dot * 4 + 4) as unknown as number[];
    const gray = 0.299 * red! + 0.587 * green! + 0.114 * blue!;
    if (gray < 128 && alpha! > 128) dots[dot >> 3]! &= ~(0x80 >> (dot & 7));
  }
  return dots;
}

/** Returns a job that prints a picture `quantity` times. The picture's width must be a multiple of 8. */
export function labelJob(picture: ImageData, quantity: number): Uint8Array {
  const before = [
    'SIZE 48 mm, 30 mm',
    'GAP 2 mm, 0',
    'DIRECTION 1',
    'CLS',
    `BITMAP 0,0,${picture.width / 8},${picture.height},0,`,
  ];
  const after = ['', `PRINT ${quantity},1`, ''];
  return joined([asBytes(before), rasterOf(picture), asBytes(after)]);
}

const asBytes = (lines: string[]) => new TextEncoder().encode(lines.join('\r\n'));

export function joined(parts: Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let end = 0;
  for (const part of parts) {
    whole.set(part, end);
    end += part.length;
  }
  return whole;
}
