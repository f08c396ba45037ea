import { halved, type Plane, planeOf } from './plane';
import { findRows } from './rows';
import { EDGE, readSigns } from './signs';
import { straighten } from './straighten';

/** A decoded picture: red, green, blue and opacity of each point. */
export interface Picture {
  width: number;
  height: number;
  data: Uint8Array;
}

/** Something on the photo that reads as a number, and how high its figures are. */
interface Reading {
  /** Null when one of its figures is not clear. */
  number: string | null;
  /** Something that could be a minus sign or another figure stands before it. */
  isDoubtful: boolean;
  height: number;
}

/**
 * A number, after which only a unit may stand. What stands before it may belong to it, unless it begins with a minus
 * sign. The signs are those of `readSigns`.
 */
const NUMBER =
  /^(?:.*(?=-)|(?<before>[.ic?]*))(?<number>-?(?:0|[1-9]\d{0,2})(?:\.\d|(?![.\d])))(?:[ic.]*|c[ic.?]*)$/;

/** What would be one if all its figures were clear. */
const UNCLEAR_NUMBER = /^[.c]*-?[\d?.]{1,5}[ic.]*$/;

/** Each row is read with all of these, and the readings have to agree. */
const STRICTNESS = [0.1, 0.3, 0.5, 0.7, 0.9];

/**
 * Reads the number on a display of seven-segment figures, lit or dark. A wrong value is worse than none: the answer
 * is null unless the display was read in several ways with the same result.
 */
export function readDisplay(picture: Picture): string | null {
  const readings = [litFigures(picture), darkFigures(picture)].flatMap((plane) =>
    readSizes(halved(plane), 2),
  );
  const sure = readings.filter(({ number, isDoubtful }) => number !== null && !isDoubtful);
  const alike = sure.map(({ number }) => sure.filter((reading) => reading.number === number));
  const [most] = alike.sort((one, other) => other.length - one.length);
  return most && isCertain(most, readings) ? most[0]!.number : null;
}

/** Light figures of any colour on a dark ground. */
const litFigures = ({ width, height, data }: Picture) =>
  planeOf(width, height, (point) => Math.max(data[4 * point]!, data[4 * point + 1]!, data[4 * point + 2]!));

const darkFigures = ({ width, height, data }: Picture) =>
  planeOf(
    width,
    height,
    (point) => 255 - (data[4 * point]! + 2 * data[4 * point + 1]! + data[4 * point + 2]!) / 4,
  );

/** Looks for figures of all sizes: the larger ones are found in the smaller picture. */
function readSizes(plane: Plane, scale: number): Reading[] {
  if (Math.min(plane.width, plane.height) < 60) return [];
  const readings = findRows(plane).flatMap((row) => {
    const strip = straighten(plane, row);
    const height = scale * Math.max(...row.map((shape) => shape.bottom - shape.top));
    return STRICTNESS.flatMap((strictness) => numberIn(readSigns(strip, strictness), height));
  });
  return [...readings, ...readSizes(halved(plane), 2 * scale)];
}

function numberIn(signs: string, height: number): Reading[] {
  const displays = signs.split(EDGE).filter((part) => /[2-9]|\d.*\d/.test(part));
  if (displays.length !== 1) return [];
  const { number = '', before = '' } = NUMBER.exec(displays[0]!)?.groups ?? {};
  const isOnlyStrokes = /^[-1.]*$/.test(number); // Any strokes look like ones.
  if (!isOnlyStrokes) return [{ number, isDoubtful: /[ic?]/.test(before), height }];
  return UNCLEAR_NUMBER.test(displays[0]!) ? [{ number: null, isDoubtful: true, height }] : [];
}

function isCertain(same: Reading[], all: Reading[]): boolean {
  const number = same[0]!.number!;
  const height = Math.max(...same.map((reading) => reading.height));
  const others = all.filter((reading) => reading.number !== null && contradicts(reading, number));
  const unclearAndLarger = all.filter((reading) => reading.number === null && reading.height > 1.3 * height);
  return (
    same.length >= 3 && others.length < 0.4 * same.length && unclearAndLarger.length <= 0.5 * same.length
  );
}

/** A doubtful reading may be the end of a longer number, and of no other. */
const contradicts = ({ number, isDoubtful }: Reading, other: string) =>
  isDoubtful ? number === other || !other.endsWith(number!) : number !== other;
