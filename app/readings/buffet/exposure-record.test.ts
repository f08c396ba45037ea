import { expect, test, vi } from 'vitest';
import { type BuffetAction, type Exposure, recordOf, timeOnBuffet } from './exposure-record';

const start = new Date(2026, 2, 24, 23, 30).getTime();
const exposure: Exposure = {
  locale: 'Hotel Mare',
  operatore_apertura: 'anna',
  prodotto: "Affettati dell'oste",
  temp_uscita: 0,
  timestamp_inizio: start,
  stato: 'IN_CORSO',
};

const MINUTE = 60_000;

test.each([
  [118, '2.0 ore', false],
  [120, '2.0 ore', true],
  [25 * 60, '25.0 ore', true],
])('after %i minutes on the buffet: "%s", too long: %s', (minutes, words, isTooLong) => {
  expect(timeOnBuffet(exposure, start + minutes * MINUTE)).toEqual({ words, isTooLong });
});

test.each<[BuffetAction, 0 | 1]>([
  ['SMALTITO (Food Waste)', 0],
  ['ABBATTUTO E CONSERVATO', 1],
  ['RESO IN FRIGO (Entro limiti)', 1],
])('in the register, a product that was %s has the outcome %i', (action, outcome) => {
  const record = recordOf(exposure, {
    timestamp_fine: start + 60 * MINUTE,
    operatore_chiusura: 'luca',
    azione_reso: action,
    note_chiusura: '',
  });
  expect(record).toMatchObject({
    locale: 'Hotel Mare',
    operatore: 'luca',
    esito: action,
    data_str: '2026-03-25',
    dettagli: 'Temp. Uscita: 0°C',
    note: '-',
  });
  expect(record.dati.map((row) => row.esito)).toEqual([1, 1, 1, 1, outcome]);
  expect(record.dati[1]).toEqual({ task: 'Temperatura di Uscita', valore: '0°C', tipo: 'check', esito: 1 });
});

test('a temperature or time missing in an old record stays unknown in the register', () => {
  const record = recordOf(
    { ...exposure, temp_uscita: null, timestamp_inizio: 0 },
    {
      timestamp_fine: start,
      operatore_chiusura: 'luca',
      azione_reso: 'SMALTITO (Food Waste)',
      note_chiusura: '',
    },
  );
  expect(record.dati.map(({ valore }) => valore).slice(1, 3)).toEqual(['--°C', '--']);
});

test('a tablet set to another time zone records the company time', () => {
  const withdrawal = {
    timestamp_fine: start + 20 * MINUTE,
    operatore_chiusura: 'luca',
    azione_reso: 'SMALTITO (Food Waste)',
    note_chiusura: '',
  } as const;
  const times = ['Europe/Rome', 'Asia/Bangkok'].map((zone) => {
    vi.stubEnv('TZ', zone);
    const { dati } = recordOf(exposure, withdrawal);
    return [dati[2]!.valore, dati[3]!.valore];
  });
  vi.unstubAllEnvs();
  // If the product is withdrawn on a later day, the record also shows the date when it was put on the buffet.
  const late = recordOf(exposure, { ...withdrawal, timestamp_fine: start + (24 * 60 + 20) * MINUTE });
  expect(late.dati[2]!.valore).toMatch(/^24\/3\/2026, .*:30:00/);
  expect(times[0]).toEqual([expect.stringContaining(':30:00'), expect.stringContaining(':50:00')]);
  expect(times[1]).toEqual(times[0]);
});
