import type { Plane } from './plane';

// The position of each segment that `DIGITS` names:
//   a
// f   b
//   g
// e   c
//   d
const DIGITS: Readonly<Record<string, string>> = {
  abcdef: '0',
  abdeg: '2',
  abcdg: '3',
  bcfg: '4',
  acdfg: '5',
  acdefg: '6',
  abc: '7',
  abcf: '7',
  abcdefg: '8',
  abcdfg: '9',
  abcfg: '9',
};

/**
 * Centre of each segment of a digit, and its tolerance: sideways for vertical segments, up and down for horizontal
 * ones.
 */
const SEGMENTS = [
  { name: 'a', x: 0.5, y: 0.07, offX: 0, offY: 0.06 },
  { name: 'b', x: 0.88, y: 0.28, offX: 0.1, offY: 0 },
  { name: 'c', x: 0.88, y: 0.72, offX: 0.1, offY: 0 },
  { name: 'd', x: 0.5, y: 0.93, offX: 0, offY: 0.06 },
  { name: 'e', x: 0.12, y: 0.72, offX: 0.1, offY: 0 },
  { name: 'f', x: 0.12, y: 0.28, offX: 0.1, offY: 0 },
  { name: 'g', x: 0.5, y: 0.5, offX: 0, offY: 0.06 },
];

export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Reads one seven-segment digit. Returns undefined if it is unclear. */
export function readDigit(strip: Plane, box: Box): string | undefined {
  const holes = Math.max(lightAt(strip, box, 0.5, 0.28), lightAt(strip, box, 0.5, 0.72));
  const segments = SEGMENTS.map(({ name, x, y, offX, offY }) => ({
    name,
    light: Math.max(...[-1, 0, 1].map((off) => lightAt(strip, box, x + off * offX, y + off * offY))),
  }));
  const brightest = Math.max(...segments.map(({ light }) => light));
  if (brightest <= holes) return undefined;
  let lit = '';
  for (const { name, light } of segments) {
    const share = (light - holes) / (brightest - holes);
    if (share >= 0.5) lit += name;
    else if (share > 0.4) return undefined;
  }
  return DIGITS[lit];
}

/** A 1 is a single stroke that is bright in its upper and in its lower half. */
export const isOne = (strip: Plane, box: Box, brightness: number) =>
  [0.25, 0.3, 0.7, 0.75].every((down) => lightAt(strip, box, 0.5, down) > brightness);

/** Mean brightness around a point of the digit. */
function lightAt(strip: Plane, box: Box, across: number, down: number): number {
  const x = Math.round(box.left + across * (box.width - 1));
  const y = Math.round(box.top + down * (box.height - 1));
  let sum = 0;
  for (let row = y - 1; row <= y + 1; row++) {
    for (let column = x - 1; column <= x + 1; column++) sum += strip.values[row * strip.width + column]!;
  }
  return sum / 9;
}
