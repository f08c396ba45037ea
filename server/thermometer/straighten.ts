import { type Plane, planeOf, valueAt } from './plane';
import type { Shape } from './rows';

/** Digit height in a straightened row, in pixels. */
export const DIGIT_HEIGHT = 40;
export const MARGIN_ABOVE = 6;
/** Width in pixels of the margins before the first digit, where a minus sign may stand, and after the last one. */
export const MARGIN_BESIDE = 64;

/** Cuts a row of digits out of the photo and corrects a slight tilt and slant. */
export function straighten(plane: Plane, row: Shape[]): Plane {
  const points = row.flatMap((shape) => shape.points);
  const tilt = sharpest(steps(-0.24, 0.24, 0.02), (slope) => points.map(([x, y]) => y - slope * x));
  const [top, bottom] = extent(points.map(([x, y]) => y - tilt * x));
  const middle = (top + bottom) / 2;
  const down = ([x, y]: [number, number]) => y - tilt * x - middle;
  const lean = sharpest(steps(-0.35, 0.45, 0.04), (slope) =>
    points.map((point) => point[0] + slope * down(point)),
  );
  const [left, right] = extent(points.map((point) => point[0] + lean * down(point)));

  const scale = (bottom - top) / DIGIT_HEIGHT;
  const width = Math.round((right - left) / scale) + 2 * MARGIN_BESIDE;
  return planeOf(width, DIGIT_HEIGHT + 2 * MARGIN_ABOVE, (point) => {
    const y = (Math.floor(point / width) - MARGIN_ABOVE - DIGIT_HEIGHT / 2 + 0.5) * scale;
    const x = left + ((point % width) - MARGIN_BESIDE + 0.5) * scale - lean * y;
    return valueAt(plane, x - 0.5, middle + y + tilt * x - 0.5);
  });
}

const steps = (from: number, to: number, step: number) =>
  Array.from({ length: Math.round((to - from) / step) + 1 }, (_, index) => from + index * step);

/** Returns the slope at which most points line up: the tilt of the row, or the slant of its digits. */
function sharpest(slopes: number[], project: (slope: number) => number[]): number {
  const sharpness = slopes.map((slope) => {
    const lines = new Map<number, number>();
    for (const place of project(slope)) lines.set(Math.round(place), (lines.get(Math.round(place)) ?? 0) + 1);
    return [...lines.values()].reduce((sum, line) => sum + line * line, 0);
  });
  return slopes[sharpness.indexOf(Math.max(...sharpness))]!;
}

/** Returns the range of these positions. Ignores the outermost 0.5 % on each side, which may be outliers. */
function extent(positions: number[]): [number, number] {
  const sorted = positions.sort((one, other) => one - other);
  return [sorted[Math.floor(0.005 * sorted.length)]!, sorted[Math.floor(0.995 * sorted.length)]! + 1];
}
