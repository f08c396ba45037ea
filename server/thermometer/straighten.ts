import { type Plane, planeOf, valueAt } from './plane';
import type { Shape } from './rows';

/** In a straightened row, figures are this high. */
export const FIGURE = 40;
export const ABOVE = 6;
/** Columns before the first figure, where a minus sign may stand, and after the last. */
export const BESIDE = 64;

/** Cuts a row of figures out of the picture and sets it upright, whatever the angle of the photo. */
export function straighten(plane: Plane, row: Shape[]): Plane {
  const points = row.flatMap((shape) => shape.points);
  const tilt = sharpest(steps(-0.24, 0.24, 0.02), (slope) => points.map(([x, y]) => y - slope * x));
  const [top, bottom] = ends(points.map(([x, y]) => y - tilt * x));
  const middle = (top + bottom) / 2;
  const down = ([x, y]: [number, number]) => y - tilt * x - middle;
  const lean = sharpest(steps(-0.35, 0.45, 0.04), (slope) =>
    points.map((point) => point[0] + slope * down(point)),
  );
  const [left, right] = ends(points.map((point) => point[0] + lean * down(point)));

  const scale = (bottom - top) / FIGURE;
  const width = Math.round((right - left) / scale) + 2 * BESIDE;
  return planeOf(width, FIGURE + 2 * ABOVE, (point) => {
    const y = (Math.floor(point / width) - ABOVE - FIGURE / 2 + 0.5) * scale;
    const x = left + ((point % width) - BESIDE + 0.5) * scale - lean * y;
    return valueAt(plane, x - 0.5, middle + y + tilt * x - 0.5);
  });
}

const steps = (from: number, to: number, step: number) =>
  Array.from({ length: Math.round((to - from) / step) + 1 }, (_, index) => from + index * step);

/** The slope along which the points fall into the fewest lines: that of the strokes. */
function sharpest(slopes: number[], project: (slope: number) => number[]): number {
  const sharpness = slopes.map((slope) => {
    const lines = new Map<number, number>();
    for (const place of project(slope)) lines.set(Math.round(place), (lines.get(Math.round(place)) ?? 0) + 1);
    return [...lines.values()].reduce((sum, line) => sum + line * line, 0);
  });
  return slopes[sharpness.indexOf(Math.max(...sharpness))]!;
}

/** Where the points begin and end, but for a few that stick out. */
function ends(places: number[]): [number, number] {
  const sorted = places.sort((one, other) => one - other);
  return [sorted[Math.floor(0.005 * sorted.length)]!, sorted[Math.floor(0.995 * sorted.length)]! + 1];
}
