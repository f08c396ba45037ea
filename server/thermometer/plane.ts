/** Greyscale pixels, from 0 (background) to 255 (digit). */
export interface Plane {
  width: number;
  height: number;
  values: Uint8Array;
}

export function planeOf(width: number, height: number, valueAt: (point: number) => number): Plane {
  const values = new Uint8Array(width * height);
  for (let point = 0; point < values.length; point++) values[point] = valueAt(point);
  return { width, height, values };
}

export function halved({ width, height, values }: Plane): Plane {
  const narrow = width >> 1;
  return planeOf(narrow, height >> 1, (point) => {
    const corner = Math.floor(point / narrow) * 2 * width + (point % narrow) * 2;
    return (
      (values[corner]! + values[corner + 1]! + values[corner + width]! + values[corner + width + 1]!) / 4
    );
  });
}

/**
 * Marks pixels that are brighter than the mean of the square around them, by more than `share` times its standard
 * deviation. If that deviation is not above `minDeviation`, the pixel is background.
 */
export function markBrightPoints(
  { width, height, values }: Plane,
  radius: number,
  minDeviation: number,
  share: number,
): Uint8Array {
  const across = width + 1;
  // Integral images: the sum of any square then takes four look-ups.
  const sums = new Float64Array(across * (height + 1));
  const squares = new Float64Array(across * (height + 1));
  for (let y = 0; y < height; y++) {
    let sum = 0;
    let square = 0;
    for (let x = 0; x < width; x++) {
      const value = values[y * width + x]!;
      sum += value;
      square += value * value;
      const corner = (y + 1) * across + x + 1;
      sums[corner] = sums[corner - across]! + sum;
      squares[corner] = squares[corner - across]! + square;
    }
  }
  return values.map((value, point) => {
    const x = point % width;
    const y = (point - x) / width;
    const left = Math.max(0, x - radius);
    const right = Math.min(width, x + radius + 1);
    const top = Math.max(0, y - radius);
    const bottom = Math.min(height, y + radius + 1);
    const mean = (table: Float64Array) =>
      (table[bottom * across + right]! -
        table[bottom * across + left]! -
        table[top * across + right]! +
        table[top * across + left]!) /
      ((bottom - top) * (right - left));
    const middle = mean(sums);
    const deviation = Math.sqrt(Math.max(0, mean(squares) - middle * middle));
    return deviation > minDeviation && value > middle + share * deviation ? 1 : 0;
  });
}

/**
 * Brightness at a point between pixels, interpolated from the four around it. Outside the picture, the nearest pixels
 * count.
 */
export function valueAt({ width, height, values }: Plane, x: number, y: number): number {
  const column = Math.min(Math.max(x, 0), width - 1.001);
  const row = Math.min(Math.max(y, 0), height - 1.001);
  const corner = Math.floor(row) * width + Math.floor(column);
  const right = column % 1;
  const down = row % 1;
  return (
    (values[corner]! * (1 - right) + values[corner + 1]! * right) * (1 - down) +
    (values[corner + width]! * (1 - right) + values[corner + width + 1]! * right) * down
  );
}
