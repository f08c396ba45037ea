import { type Box, isOne, readFigure } from './figure';
import { type Plane, standingOut } from './plane';
import { ABOVE, BESIDE, FIGURE } from './straighten';

/** What a strip may hold beside figures, decimal points and minus signs. */
export const EDGE = '|'; // of the display, or of its frame
const SMALL = 'c'; // a unit, a symbol
const STROKE = 'i'; // too faint or too short for a one
const UNCLEAR = '?'; // as high as a figure, and none that can be told

const HEIGHT = FIGURE + 2 * ABOVE;

/** How far the first and last figure may lie from where the row was found to begin and end. */
const SLACK = 0.1 * FIGURE;

// What a column of the strip shows, going by where it is lit.
const LOW = '.';
const MIDDLE = '-';
const ANY = '#';

/** Reads a straightened row sign by sign. The stricter, the brighter a point has to be to count as lit. */
export function readSigns(strip: Plane, strictness: number): string {
  const { dark, bright } = levelsOf(strip);
  const lit = standingOut(strip, 0.6 * FIGURE, 0.08 * (bright - dark), strictness);
  const columns = Array.from({ length: strip.width }, (_, x) => columnOf(lit, strip.width, x)).join('');
  let signs = '';
  let end = 0;
  for (const { 0: run, index: left } of columns.matchAll(/\.+|[-#]+/g)) {
    // A stroke this far from the figures is the frame and no faint one.
    if (left - end > 0.45 * FIGURE && signs.endsWith(STROKE)) signs = signs.slice(0, -1);
    end = left + run.length;
    if (run.startsWith(LOW)) {
      signs += readPoint(run.length, columns[left - 1] === ANY, columns[end] === ANY, signs);
    } else if (run.length > 0.06 * FIGURE) {
      signs += readSign(strip, lit, left, run.length, (dark + bright) / 2);
    }
  }
  return signs;
}

/** How bright ground and figures are. */
function levelsOf({ width, values }: Plane) {
  const inside = (_: number, point: number) => point % width >= BESIDE && point % width < width - BESIDE;
  const sorted = values.filter(inside).sort();
  return {
    dark: sorted[Math.floor(0.3 * sorted.length)]!,
    bright: sorted[Math.floor(0.97 * sorted.length)]!,
  };
}

function columnOf(lit: Uint8Array, width: number, x: number): string {
  let first = -1;
  let last = -1;
  for (let y = 0; y < FIGURE; y++) {
    if (!lit[(y + ABOVE) * width + x]) continue;
    if (first < 0) first = y;
    last = y;
  }
  if (first < 0) return ' ';
  if (first > 0.74 * FIGURE) return LOW;
  return first > 0.3 * FIGURE && last < 0.7 * FIGURE ? MIDDLE : ANY;
}

function readPoint(width: number, touchesLeft: boolean, touchesRight: boolean, before: string): string {
  const joinsFigures = touchesLeft && touchesRight;
  // The foot of an L looks like a one with a point that is too long.
  const longest = touchesLeft && !joinsFigures && before.endsWith('1') ? 0.14 : 0.22;
  if (width > longest * FIGURE) return UNCLEAR;
  return joinsFigures || width > 0.03 * FIGURE ? '.' : '';
}

function readSign(strip: Plane, lit: Uint8Array, left: number, width: number, brightness: number): string {
  const litInRow = Array.from({ length: HEIGHT }, (_, y) =>
    lit.subarray(y * strip.width + left, y * strip.width + left + width).reduce((sum, is) => sum + is, 0),
  );
  const isNarrow = width < 0.34 * FIGURE;
  const isOutside = left + width < BESIDE + SLACK || left > strip.width - BESIDE - SLACK;
  if (litInRow.every((points) => points > 0)) {
    return isOutside && (isNarrow || hasFullColumn(lit, strip.width, left, width)) ? EDGE : UNCLEAR;
  }
  const isCutOff = left === 0 || left + width === strip.width;
  if (isCutOff) return UNCLEAR;

  const inside = litInRow.slice(ABOVE, ABOVE + FIGURE).map((points) => points > 0);
  const first = inside.indexOf(true);
  const height = inside.lastIndexOf(true) + 1 - first;
  const isInMiddle = Math.abs(first + height / 2 - FIGURE / 2) < 0.16 * FIGURE;
  if (height < 0.45 * FIGURE && width > height && isInMiddle) return '-';
  if (height < 0.6 * FIGURE) return isOutside ? SMALL : UNCLEAR;
  const box: Box = { left, top: first + ABOVE, width, height };
  if (isNarrow) return height > 0.7 * FIGURE && isOne(strip, box, brightness) ? '1' : STROKE;
  return (width < 0.85 * FIGURE && readFigure(strip, box)) || UNCLEAR;
}

function hasFullColumn(lit: Uint8Array, across: number, left: number, width: number): boolean {
  for (let x = left; x < left + width; x++) {
    let y = 0;
    while (y < HEIGHT && lit[y * across + x]) y++;
    if (y === HEIGHT) return true;
  }
  return false;
}
