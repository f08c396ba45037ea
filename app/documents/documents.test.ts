import { expect, test } from 'vitest';
import type { ModuleMap, StoreType } from '../ground/state';
import { expiryOn } from './expiry';
import { type HubTab, tabsOf } from './hub-tabs';
import { placeInRows } from './pictogram-rows';

test.each<[string, string, ReturnType<typeof expiryOn>]>([
  ['2026-03-10', '2026-03-09', 'over'],
  ['2026-03-10', '2026-03-10', 'soon'],
  ['2026-03-10', '2026-04-09', 'soon'],
  ['2026-03-10', '2026-04-10', null],
  // These periods of 30 days include the end of the year, or 29 February.
  ['2026-12-31', '2027-01-30', 'soon'],
  ['2028-02-01', '2028-03-02', 'soon'],
  ['2028-02-01', '2028-03-03', null],
  // Summer time ends between these dates.
  ['2026-10-01', '2026-10-31', 'soon'],
  ['2026-10-01', '2026-11-01', null],
])('on %s, a document that expires on %s is marked: %s', (today, expiry, standing) => {
  expect(expiryOn(today, expiry)).toBe(standing);
});

test.each<[StoreType | undefined, ModuleMap | undefined, HubTab[]]>([
  ['fisso', undefined, ['sds', 'pest']],
  ['rooms', { sicurezza: true }, ['sds', 'pest', 'sicurezza']],
  ['fisso', { sds: false, sicurezza: true }, ['pest', 'sicurezza']],
  ['fisso', { sds: false, pest_control: false }, []],
  ['mobile', { sds: true, sicurezza: true }, ['mezzo']],
])('store type %s with modules %j has the tabs %j', (type, modules, tabs) => {
  expect(tabsOf(type, modules)).toEqual(tabs);
});

test('pictograms that do not fit into a row continue in the next one', () => {
  expect(placeInRows([7, 7, 7, 7, 40, 7], 31)).toEqual([
    { x: 0, y: 0 },
    { x: 9, y: 0 },
    { x: 18, y: 0 },
    { x: 0, y: 8 },
    { x: 0, y: 16 },
    { x: 0, y: 24 },
  ]);
});
