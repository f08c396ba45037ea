import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { decode } from 'jpeg-js';
import { expect, test } from 'vitest';
import { readDisplay } from './display';

test.each([
  ['red-4.9', '4.9'],
  ['green-minus-15.3', '-15.3'],
  ['blue-minus-16.9', '-16.9'],
  ['dark-4.1', '4.1'],
  ['dark-minus-15.7', '-15.7'],
  ['dark-164', '164'],
  ['glare', null],
  ['defrosting', null],
  ['no-display', null],
])('the photo %s reads as %s', (name, number) => {
  const photo = readFileSync(join(import.meta.dirname, 'samples', `${name}.jpg`));
  expect(readDisplay(decode(photo, { useTArray: true }))).toBe(number);
});
