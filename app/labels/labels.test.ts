import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { state } from '../ground/state';
import { settle } from '../ground/stored';
import { loadAllTables, setLanguage } from '../shell/dictionary';
import { jobAt } from './expiry-label';
import { batchCode, formatLabelDate, shortDate, shortDateAndTime } from './label-date';
import { labelJob } from './label-job';
import { AS_HOURS } from './label-record';
import { newCode } from './new-code';
import { effectiveHours, type Hours, hoursIn, phasesOf, typedHours } from './phases';

beforeAll(loadAllTables);
beforeEach(() => {
  state.COMPANY_LEGAL_LANG = 'it';
  setLanguage('it');
});

test.each([
  ['2026-01-05T09:30', 'Lun 05 Gen - 09:30', 'Mon 05 Jan - 09:30'],
  ['2026-12-31T00:05', 'Gio 31 Dic - 00:05', 'Thu 31 Dec - 00:05'],
])('a label shows the date %s in the legal language', (moment, italian, english) => {
  setLanguage('en');
  expect(formatLabelDate(new Date(moment))).toBe(italian);
  setLanguage('it');
  state.COMPANY_LEGAL_LANG = 'en';
  expect(formatLabelDate(new Date(moment))).toBe(english);
});

test('if a product needs hours to be ready, its label shows the day and time', () => {
  const [now, option] = [new Date('2026-01-05T09:30'), { icon: '', label: '', hours: 24 }];
  const ready = (id: 'thaw' | 'open', hours?: number) =>
    jobAt(now, '1', 'Torta', { ...option, id, key: 'js_lbl_apertura', ready: hours }).readyStr;
  expect([ready('thaw', 4), ready('open', 4)]).toEqual(Array(2).fill('Lun 05 Gen - 13:30'));
  expect([ready('thaw', 0), ready('open')]).toEqual(['', '']);
});

test("batch codes and short dates use two digits, in the company's time zone", () => {
  const date = new Date('2026-01-05T09:30');
  // The results must not depend on the device's time zone.
  for (const zone of ['Europe/Rome', 'Asia/Bangkok']) {
    vi.stubEnv('TZ', zone);
    expect([batchCode(date), shortDate(date), shortDateAndTime(date), formatLabelDate(date)]).toEqual([
      'L.050126-0930',
      '05/01/26',
      '05/01 - 09:30',
      'Lun 05 Gen - 09:30',
    ]);
  }
  vi.unstubAllEnvs();
});

/** Unreadable hours, such as "un giorno". */
const UNREAD = settle<Hours>({ ore_apertura: 'un giorno' }, AS_HOURS);

test.each([
  ['come from the group if the store has none', { ore_apertura: 72 }, {}, ['open']],
  [
    'come from the store, even if they are 0',
    { ore_apertura: 72, ore_linea: 4 },
    { ore_apertura: 0 },
    ['line'],
  ],
  ['of the store apply even if the group has 0', { ore_linea: 0 }, { ore_linea: 3 }, ['line']],
  ['until the product is ready are no shelf life', { ore_scongelamento_pronto: 4 }, {}, []],
  ['below 0 do not apply', { ore_cottura: -2 }, {}, []],
  ["that cannot be read do not become the group's", { ore_apertura: 72 }, UNREAD, ['open']],
])("a label's hours %s", (_, ofGroup, ofStore, phases) => {
  expect(phasesOf(effectiveHours(ofGroup, ofStore)).map(({ id }) => id)).toEqual(phases);
});

test("an unreadable shelf life is replaced by what a user types, not by the group's value", () => {
  expect(effectiveHours({ ore_apertura: 72 }, UNREAD).ore_apertura).toBeNaN();
  const typed = (ore_apertura: string) => hoursIn({ ore_apertura, ore_linea: '' }, UNREAD);
  expect([typed(''), typed('24')]).toEqual([{ ore_linea: 0 }, { ore_apertura: 24, ore_linea: 0 }]);
});

test.each([
  ['4.5', 4],
  ['', 0],
  [null, 0],
  ['-3', -3],
  ['due', 0],
])('hours typed as %j become %i', (typed, hours) => expect(typedHours(typed)).toBe(hours));

test("a new label's code starts like its name and differs from all existing ones", () => {
  expect(newCode('Pane Hamburger', new Set(), () => 0)).toBe('PANE-100');
  expect(newCode('Pane Hamburger', new Set(['PANE-100']), () => 0)).toBe('PANE-101');
  expect(newCode('È un’Oca', new Set(), () => 0.9999)).toBe('UNOC-999');
  expect(newCode('冷', new Set(), () => 0)).toBe('-100');
});

test('a print job contains the picture as bits between its commands, with black as 0', () => {
  const [black, white, clear] = [
    [0, 0, 0, 255],
    [255, 255, 255, 255],
    [0, 0, 0, 0],
  ];
  const row = [black, white, white, white, white, white, clear, black].flat() as number[];
  const picture = { width: 8, height: 2, data: new Uint8ClampedArray([...row, ...row.toReversed()]) };
  const job = labelJob(picture as ImageData, 12);
  const start = 'SIZE 48 mm, 30 mm\r\nGAP 2 mm, 0\r\nDIRECTION 1\r\nCLS\r\nBITMAP 0,0,1,2,0,';
  expect(new TextDecoder().decode(job.slice(0, start.length))).toBe(start);
  expect([...job.slice(start.length, start.length + 2)]).toEqual([0b01111110, 0b11111111]);
  expect(new TextDecoder().decode(job.slice(start.length + 2))).toBe('\r\nPRINT 12,1\r\n');
});
