import { markBrightPoints, type Plane } from './plane';

/**
 * Bright points that are connected, and the box around them. Small gaps, as between the segments of a digit, do not
 * separate them.
 */
export interface Shape {
  left: number;
  right: number;
  top: number;
  bottom: number;
  points: [x: number, y: number][];
}

/** Height of the digits to look for, in pixels. Larger ones are found in reduced copies of the photo. */
const MIN_HEIGHT = 20;
const MAX_HEIGHT = 64;

/** Largest distance between connected points, in pixels: the segments of a digit do not touch. */
const MAX_GAP = 2;

/** Returns rows of shapes with similar heights, like the digits of a display. */
export function findRows(plane: Plane): Shape[][] {
  const rows: Shape[][] = [];
  const shapes = findShapes(plane).filter(couldBeDigits);
  for (const shape of shapes.sort((one, other) => one.left - other.left)) {
    const row = rows.find((digits) => continues(digits.at(-1)!, shape));
    if (row) row.push(shape);
    else rows.push([shape]);
  }
  return rows;
}

const heightOf = (shape: Shape) => shape.bottom - shape.top;

/** Whether a shape can be one digit or several that touch, for example at their decimal point. */
const couldBeDigits = (shape: Shape) =>
  heightOf(shape) >= MIN_HEIGHT &&
  heightOf(shape) <= MAX_HEIGHT &&
  shape.right - shape.left <= 4 * heightOf(shape);

function continues(last: Shape, next: Shape): boolean {
  const height = Math.max(heightOf(last), heightOf(next));
  return (
    Math.min(heightOf(last), heightOf(next)) > 0.7 * height &&
    Math.abs(last.top + last.bottom - next.top - next.bottom) < 0.6 * height &&
    next.left - last.right < 0.9 * height
  );
}

function findShapes(plane: Plane): Shape[] {
  const { width, height } = plane;
  const open = markBrightPoints(plane, 20, 10, 0.5);
  const shapes: Shape[] = [];
  for (let start = 0; start < open.length; start++) {
    if (!open[start]) continue;
    open[start] = 0;
    const shape: Shape = { left: width, right: 0, top: height, bottom: 0, points: [] };
    const waiting = [start];
    for (let point = waiting.pop(); point !== undefined; point = waiting.pop()) {
      const x = point % width;
      const y = (point - x) / width;
      shape.points.push([x, y]);
      shape.left = Math.min(shape.left, x);
      shape.right = Math.max(shape.right, x + 1);
      shape.top = Math.min(shape.top, y);
      shape.bottom = Math.max(shape.bottom, y + 1);
      for (let row = Math.max(0, y - MAX_GAP); row <= Math.min(height - 1, y + MAX_GAP); row++) {
        for (let column = Math.max(0, x - MAX_GAP); column <= Math.min(width - 1, x + MAX_GAP); column++) {
          const near = row * width + column;
          if (!open[near]) continue;
          open[near] = 0;
          waiting.push(near);
        }
      }
    }
    shapes.push(shape);
  }
  return shapes;
}
