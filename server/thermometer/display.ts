import { EDGE, readCharacters } from './characters';
import { halved, type Plane, planeOf } from './plane';
import { findRows } from './rows';
import { straighten } from './straighten';

/** A decoded photo: red, green, blue and opacity of each pixel. */
export interface Picture {
  width: number;
  height: number;
  data: Uint8Array;
}

/** A possible number on the photo, and the height of its digits. */
interface Reading {
  /** The number that was read, as text; `null` if it is unclear. */
  number: string | null;
  /** The characters before the number may be a minus sign or another digit. */
  isDoubtful: boolean;
  height: number;
}

/**
 * Finds the number among the characters of `readCharacters`. `before` contains the characters in front of the
 * number, which may belong to it.
 */
const NUMBER =
  /^(?:.*(?=-)|(?<before>[.ic?]*))(?<number>-?(?:0|[1-9]\d{0,2})(?:\.\d|(?![.\d])))(?:[ic.]*|c[ic.?]*)$/;

/** Matches characters that may be a number, although some of them are unclear. */
const UNCLEAR_NUMBER = /^[.c]*-?[\d?.]{1,5}[ic.]*$/;

/** Brightness thresholds. Each row of digits is read with all of them, and most results must agree. */
const STRICTNESS = [0.1, 0.3, 0.5, 0.7, 0.9];

/**
 * Reads the number on a seven-segment display, with light or dark digits. A wrong value is worse than none, so it
 * returns null unless several readings agree.
 */
export function readDisplay(picture: Picture): string | null {
  const readings = [lightDigits(picture), darkDigits(picture)].flatMap((plane) =>
    readSizes(halved(plane), 2),
  );
  const sure = readings.filter(({ number, isDoubtful }) => number !== null && !isDoubtful);
  const alike = sure.map(({ number }) => sure.filter((reading) => reading.number === number));
  const [most] = alike.sort((one, other) => other.length - one.length);
  return most && isCertain(most, readings) ? most[0]!.number : null;
}

/**
 * Returns the brightness of each pixel, by its strongest colour: light digits of any colour stand out from a dark
 * display.
 */
const lightDigits = ({ width, height, data }: Picture) =>
  planeOf(width, height, (point) => Math.max(data[4 * point]!, data[4 * point + 1]!, data[4 * point + 2]!));

const darkDigits = ({ width, height, data }: Picture) =>
  planeOf(
    width,
    height,
    (point) => 255 - (data[4 * point]! + 2 * data[4 * point + 1]! + data[4 * point + 2]!) / 4,
  );

/** Looks for digits of all sizes: large ones are found in reduced copies of the picture. */
function readSizes(plane: Plane, scale: number): Reading[] {
  if (Math.min(plane.width, plane.height) < 60) return [];
  const readings = findRows(plane).flatMap((row) => {
    const strip = straighten(plane, row);
    const height = scale * Math.max(...row.map((shape) => shape.bottom - shape.top));
    return STRICTNESS.flatMap((strictness) => numberIn(readCharacters(strip, strictness), height));
  });
  return [...readings, ...readSizes(halved(plane), 2 * scale)];
}

function numberIn(characters: string, height: number): Reading[] {
  const displays = characters.split(EDGE).filter((part) => /[2-9]|\d.*\d/.test(part));
  if (displays.length !== 1) return [];
  const { number = '', before = '' } = NUMBER.exec(displays[0]!)?.groups ?? {};
  // A number without any digit but 1 is not trusted: any stroke looks like a 1.
  const isOnlyStrokes = /^[-1.]*$/.test(number);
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

/** A doubtful reading may lack its first characters. So "4.5" agrees only with longer numbers, such as "14.5". */
const contradicts = ({ number, isDoubtful }: Reading, other: string) =>
  isDoubtful ? number === other || !other.endsWith(number!) : number !== other;
