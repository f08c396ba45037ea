import { type Plane, standingOut } from './plane';

/** Points that touch, or nearly so as the segments of one figure do, and the box around them. */
export interface Shape {
  left: number;
  right: number;
  top: number;
  bottom: number;
  points: [x: number, y: number][];
}

/** Smaller figures are read from the larger picture, larger ones from the smaller. */
const LOWEST = 20;
const HIGHEST = 64;

/** How far segments of one figure may lie apart. */
const REACH = 2;

/** Shapes of one height that stand side by side, as the figures of a display do. */
export function findRows(plane: Plane): Shape[][] {
  const rows: Shape[][] = [];
  const shapes = findShapes(plane).filter(couldBeFigures);
  for (const shape of shapes.sort((one, other) => one.left - other.left)) {
    const row = rows.find((figures) => continues(figures.at(-1)!, shape));
    if (row) row.push(shape);
    else rows.push([shape]);
  }
  return rows;
}

const heightOf = (shape: Shape) => shape.bottom - shape.top;

/** Figures that touch, by their decimal point for example, are one shape. */
const couldBeFigures = (shape: Shape) =>
  heightOf(shape) >= LOWEST && heightOf(shape) <= HIGHEST && shape.right - shape.left <= 4 * heightOf(shape);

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
  const open = standingOut(plane, 20, 10, 0.5);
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
      for (let row = Math.max(0, y - REACH); row <= Math.min(height - 1, y + REACH); row++) {
        for (let column = Math.max(0, x - REACH); column <= Math.min(width - 1, x + REACH); column++) {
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
