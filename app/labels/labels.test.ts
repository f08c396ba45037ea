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
])('a label dates %s in the legal language, whatever the screen speaks', (moment, italian, english) => {
  setLanguage('en');
  expect(formatLabelDate(new Date(moment))).toBe(italian);
  setLanguage('it');
  state.COMPANY_LEGAL_LANG = 'en';
  expect(formatLabelDate(new Date(moment))).toBe(english);
});

test('a label says when something is ready wherever that takes time, whatever is done with it', () => {
  const [now, option] = [new Date('2026-01-05T09:30'), { icon: '', label: '', hours: 24 }];
  const ready = (id: 'thaw' | 'open', hours?: number) =>
    jobAt(now, '1', 'Torta', { ...option, id, key: 'js_lbl_apertura', ready: hours }).readyStr;
  expect([ready('thaw', 4), ready('open', 4)]).toEqual(Array(2).fill('Lun 05 Gen - 13:30'));
  expect([ready('thaw', 0), ready('open')]).toEqual(['', '']);
});

test('batch codes and short dates have two digits for everything', () => {
  const date = new Date('2026-01-05T09:30');
  // A device may stand in another zone: what it labels is eaten here.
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

/** As a store has written them: "un giorno". */
const UNREAD = settle<Hours>({ ore_apertura: 'un giorno' }, AS_HOURS);

test.each([
  ['of the group where the store has none', { ore_apertura: 72 }, {}, ['open']],
  ['of the store, also where it says 0', { ore_apertura: 72, ore_linea: 4 }, { ore_apertura: 0 }, ['line']],
  ['of a phase that the group has given up', { ore_linea: 0 }, { ore_linea: 3 }, ['line']],
  ['for which a time to get ready alone is no phase', { ore_scongelamento_pronto: 4 }, {}, []],
  ['below 0 count for none', { ore_cottura: -2 }, {}, []],
  ['that nobody can read, which may be fewer than the group has', { ore_apertura: 72 }, UNREAD, ['open']],
])('hours %s', (_, ofGroup, ofStore, phases) => {
  expect(phasesOf(effectiveHours(ofGroup, ofStore)).map(({ id }) => id)).toEqual(phases);
});

test('hours that nobody can read are never those of the group, and stay until others are typed', () => {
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
])('hours typed as %j', (typed, hours) => expect(typedHours(typed)).toBe(hours));

test('a drawn code is one that no product has', () => {
  expect(newCode('Pane Hamburger', new Set(), () => 0)).toBe('PANE-100');
  expect(newCode('Pane Hamburger', new Set(['PANE-100']), () => 0)).toBe('PANE-101');
  expect(newCode('È un’Oca', new Set(), () => 0.9999)).toBe('UNOC-999');
  expect(newCode('冷', new Set(), () => 0)).toBe('-100');
});

test('a job has the dots of the picture, eight to a byte and black as 0, between its commands', () => {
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
