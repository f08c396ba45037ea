import { type Box, isOne, readDigit } from './digit';
import { markBrightPoints, type Plane } from './plane';
import { DIGIT_HEIGHT, MARGIN_ABOVE, MARGIN_BESIDE } from './straighten';

/** Characters for shapes that `readCharacters` cannot read as a digit, decimal point or minus sign. */
export const EDGE = '|'; // of the display, or of its frame
const SMALL = 'c'; // a unit or symbol
const STROKE = 'i'; // too faint or too short for a 1
const UNCLEAR = '?'; // may belong to the number, but is unreadable

const HEIGHT = DIGIT_HEIGHT + 2 * MARGIN_ABOVE;

/** Tolerance for the position of the first and last digit, in pixels. */
const TOLERANCE = 0.1 * DIGIT_HEIGHT;

// Kinds of pixel columns in a straightened row of digits, by the height at which they are lit.
const LOW = '.';
const MIDDLE = '-';
const ANY = '#';

/** Reads a straightened row of digits, character by character. `strictness` is how bright a lit pixel must be. */
export function readCharacters(strip: Plane, strictness: number): string {
  const { dark, bright } = levelsOf(strip);
  const lit = markBrightPoints(strip, 0.6 * DIGIT_HEIGHT, 0.08 * (bright - dark), strictness);
  const columns = Array.from({ length: strip.width }, (_, x) => columnOf(lit, strip.width, x)).join('');
  let characters = '';
  let end = 0;
  for (const { 0: run, index: left } of columns.matchAll(/\.+|[-#]+/g)) {
    // If there is such a wide gap after a stroke, the stroke is the display's frame and not a faint 1.
    if (left - end > 0.45 * DIGIT_HEIGHT && characters.endsWith(STROKE)) characters = characters.slice(0, -1);
    end = left + run.length;
    if (run.startsWith(LOW)) {
      characters += readPoint(run.length, columns[left - 1] === ANY, columns[end] === ANY, characters);
    } else if (run.length > 0.06 * DIGIT_HEIGHT) {
      characters += readCharacter(strip, lit, left, run.length, (dark + bright) / 2);
    }
  }
  return characters;
}

/** Returns the brightness of the display's background and of its digits. */
function levelsOf({ width, values }: Plane) {
  const inside = (_: number, point: number) =>
    point % width >= MARGIN_BESIDE && point % width < width - MARGIN_BESIDE;
  const sorted = values.filter(inside).sort();
  return {
    dark: sorted[Math.floor(0.3 * sorted.length)]!,
    bright: sorted[Math.floor(0.97 * sorted.length)]!,
  };
}

function columnOf(lit: Uint8Array, width: number, x: number): string {
  let first = -1;
  let last = -1;
  for (let y = 0; y < DIGIT_HEIGHT; y++) {
    if (!lit[(y + MARGIN_ABOVE) * width + x]) continue;
    if (first < 0) first = y;
    last = y;
  }
  if (first < 0) return ' ';
  if (first > 0.74 * DIGIT_HEIGHT) return LOW;
  return first > 0.3 * DIGIT_HEIGHT && last < 0.7 * DIGIT_HEIGHT ? MIDDLE : ANY;
}

function readPoint(width: number, touchesLeft: boolean, touchesRight: boolean, before: string): string {
  const joinsFigures = touchesLeft && touchesRight;
  // After a 1, only a narrow dot can be a decimal point: together with a wide one, the 1 may be a letter L.
  const longest = touchesLeft && !joinsFigures && before.endsWith('1') ? 0.14 : 0.22;
  if (width > longest * DIGIT_HEIGHT) return UNCLEAR;
  return joinsFigures || width > 0.03 * DIGIT_HEIGHT ? '.' : '';
}

function readCharacter(
  strip: Plane,
  lit: Uint8Array,
  left: number,
  width: number,
  brightness: number,
): string {
  const litInRow = Array.from({ length: HEIGHT }, (_, y) =>
    lit.subarray(y * strip.width + left, y * strip.width + left + width).reduce((sum, is) => sum + is, 0),
  );
  const isNarrow = width < 0.34 * DIGIT_HEIGHT;
  const isOutside =
    left + width < MARGIN_BESIDE + TOLERANCE || left > strip.width - MARGIN_BESIDE - TOLERANCE;
  if (litInRow.every((points) => points > 0)) {
    return isOutside && (isNarrow || hasFullColumn(lit, strip.width, left, width)) ? EDGE : UNCLEAR;
  }
  const isCutOff = left === 0 || left + width === strip.width;
  if (isCutOff) return UNCLEAR;

  const inside = litInRow.slice(MARGIN_ABOVE, MARGIN_ABOVE + DIGIT_HEIGHT).map((points) => points > 0);
  const first = inside.indexOf(true);
  const height = inside.lastIndexOf(true) + 1 - first;
  const isInMiddle = Math.abs(first + height / 2 - DIGIT_HEIGHT / 2) < 0.16 * DIGIT_HEIGHT;
  if (height < 0.45 * DIGIT_HEIGHT && width > height && isInMiddle) return '-';
  if (height < 0.6 * DIGIT_HEIGHT) return isOutside ? SMALL : UNCLEAR;
  const box: Box = { left, top: first + MARGIN_ABOVE, width, height };
  if (isNarrow) return height > 0.7 * DIGIT_HEIGHT && isOne(strip, box, brightness) ? '1' : STROKE;
  return (width < 0.85 * DIGIT_HEIGHT && readDigit(strip, box)) || UNCLEAR;
}

function hasFullColumn(lit: Uint8Array, across: number, left: number, width: number): boolean {
  for (let x = left; x < left + width; x++) {
    let y = 0;
    while (y < HEIGHT && lit[y * across + x]) y++;
    if (y === HEIGHT) return true;
  }
  return false;
}
