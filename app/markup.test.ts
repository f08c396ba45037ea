import { expect, test } from 'vitest';
import italian from './translation/it.json';

// The browser is silent about a name that leads nowhere. So the sources are read here as one text.

const files = import.meta.glob<string>(['./**/*.ts', './index.html', '!./**/*.test.ts'], {
  query: '?raw',
  import: 'default',
  eager: true,
});
const source = Object.values(files).join('\n');

const all = (pattern: RegExp, text = source) => [...text.matchAll(pattern)].map((found) => found[1]!);

test('every marker names a text of the dictionary', () => {
  const keys = all(/data-i18n(?:-placeholder)?="([\w]+)"/g);
  expect(keys.length).toBeGreaterThan(100);
  expect(keys.filter((key) => !(key in italian))).toEqual([]);
});

test('every screen that the code opens is there', () => {
  const screens = all(/\bmode: '(\w+)'/g);
  expect(all(/\bsetMode\('(\w+)'\)/g).filter((mode) => !screens.includes(mode))).toEqual([]);
});

test('no two elements have the same identifier', () => {
  const identifiers = all(/\sid="([\w-]+)"/g);
  expect(identifiers.filter((id, place) => identifiers.indexOf(id) !== place)).toEqual([]);
});

/** What others already show, fill or wait for, although the folder that draws it is still to come. */
const STILL_TO_COME = [
  'dash-clock',
  'lbl-master-switch',
  'loc-check-phase',
  'print-sa-locale',
  'prod-cfg-phase',
  'time-blocks-container',
];

test('every element that the code looks for is drawn somewhere', () => {
  const lookups =
    /\b(?:(?:element|field)(?:<\w+>)?|show|hide|write|isDisplayed|refill)\(((?:'[\w-]+'(?:, )?)+)/g;
  const wanted = new Set(all(lookups).flatMap((names) => all(/'([\w-]+)'/g, names)));
  const rest = source.replace(lookups, '');
  const families = all(/\sid="?([\w-]+-)\$\{/g, rest);
  const missing = [...wanted].filter(
    (id) => !new RegExp(`['"]${id}['"]`).test(rest) && !families.some((family) => id.startsWith(family)),
  );
  expect(missing.sort()).toEqual(STILL_TO_COME);
});
