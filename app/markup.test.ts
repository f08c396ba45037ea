import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import italian from './translation/it.json';

// Browsers show no error if a CSS class, an ID or a dictionary key does not exist. So these tests search all sources as
// one text.

const files = readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' });
const read = (file: string) => readFileSync(`${import.meta.dirname}/${file}`, 'utf8');
const source = files
  .filter((file) => /^\w+\.html$/.test(file) || /(?<!\.test)\.ts$/.test(file))
  .map(read)
  .join('\n');
const sheets = files.filter((file) => file.endsWith('.css'));

const all = (pattern: RegExp, text = source) => [...text.matchAll(pattern)].map((found) => found[1]!);

test('every data-i18n key is in the dictionary', () => {
  const keys = all(/data-i18n(?:-placeholder|-label)?="([\w]+)"/g);
  expect(keys.length).toBeGreaterThan(100);
  expect(keys.filter((key) => !(key in italian))).toEqual([]);
});

test('every screen that the code opens exists', () => {
  const screens = all(/\bmode: '(\w+)'/g);
  expect(all(/\bsetMode\('(\w+)'\)/g).filter((mode) => !screens.includes(mode))).toEqual([]);
});

test('every CSS class in the page has a style or is used by the code', () => {
  const known = new Set(all(/\.([a-z][\w-]*)/g, source + sheets.map(read).join('\n')));
  const used = all(/\bclass="([\w -]+)["$]/g).flatMap((names) => names.trim().split(/ +/));
  expect(used.filter((name) => !known.has(name))).toEqual([]);
});

test('styles outside the folder "styles" are in a layer, or they would override all others', () => {
  const inLayer = /^(\/\*.*?\*\/\s*)*@(layer \w+ \{|import .* layer\()/s;
  expect(sheets.filter((file) => !/^styles\b/.test(file) && !inLayer.test(read(file)))).toEqual([]);
});

test('selectors such as body:has(…) start with a direct child (">"), to keep the page fast', () => {
  const anywhere = /^.*(?:body|:root|#app)(?::not\()?:has\((?!>).*$/gm;
  expect(sheets.flatMap((file) => read(file).match(anywhere) ?? [])).toEqual([]);
});

test('no two elements have the same identifier', () => {
  const identifiers = all(/\sid="([\w-]+)"/g);
  expect(identifiers.filter((id, place) => identifiers.indexOf(id) !== place)).toEqual([]);
});

test('every element that the code looks for exists', () => {
  const lookups =
    /\b(?:(?:element|field)(?:<\w+>)?|show|hide|write|isDisplayed|refill|whileButtonWorks|keepFresh)\(((?:'[\w-]+'(?:, )?)+)/g;
  const wanted = new Set(all(lookups).flatMap((names) => all(/'([\w-]+)'/g, names)));
  const rest = source.replace(lookups, '');
  const families = all(/\sid="?([\w-]+-)\$\{/g, rest);
  const missing = [...wanted].filter(
    (id) => !new RegExp(`['"]${id}['"]`).test(rest) && !families.some((family) => id.startsWith(family)),
  );
  expect(missing).toEqual([]);
});
