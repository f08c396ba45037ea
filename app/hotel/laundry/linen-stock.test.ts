import { expect, it } from 'vitest';
import type { LinenRecord } from './linen-record';
import { dirtyAtHub, linenStock, movementOf, placesOf } from './linen-stock';

const today = new Date(2026, 2, 24);

const record = (
  esito: string,
  mittente: string,
  destinatario: string,
  valore: number,
  more: Partial<LinenRecord> = {},
): LinenRecord => ({
  type: 'lavanderia',
  locale: 'Hotel',
  operatore: 'anna',
  timestamp: today.getTime(),
  esito,
  mittente,
  destinatario,
  valore,
  dettaglio_capi: [{ nome: 'Telo', quantita: valore }],
  ...more,
});

const sent = (from: string, to: string, pieces: number) => record('SPORCO INVIATO', from, to, pieces);
const received = (from: string, to: string, pieces: number, more = {}) =>
  record('PULITO RICEVUTO', from, to, pieces, more);
const discarded = (from: string, pieces: number, origine_scarto?: 'PULITO' | 'SPORCO') =>
  record('SCARTO/DANNI', from, 'Hub', pieces, { origine_scarto });

/** Stock per place: clean, dirty, discarded, returned today. */
const stockAfter = (records: LinenRecord[]) =>
  Object.fromEntries(
    [
      ...linenStock(records.map(movementOf), placesOf('Hub', ['Hub', 'Hotel']), {
        today,
        unknown: 'Sconosciuto',
      }),
    ].map(([place, { pulito, sporco, scarti, entratoEsterno }]) => [
      place,
      [pulito, sporco, scarti, entratoEsterno].join(' '),
    ]),
  );

it.each<[string, LinenRecord[], Record<string, string>]>([
  [
    'a store sends more than it had received',
    [received('Hub', 'Hotel', 4), sent('Hotel', 'Hub', 10)],
    { Hotel: '0 0 0 0', Hub: '0 10 0 0' },
  ],
  [
    'the hub sends its dirty linen on, and gets it back clean',
    [sent('Hotel', ' HUB ', 20), sent('hub', 'Sole', 30), received('Sole', 'Hub', 25)],
    { Hotel: '0 0 0 0', HUB: '0 20 0 0', hub: '0 0 0 0', Sole: '0 5 0 25', Hub: '25 0 0 0' },
  ],
  [
    "the washing of the hub's own linen does not change its stock",
    [
      received('Sole', 'Hub', 40),
      sent('Hotel', 'Hub', 10),
      ...[sent('Hub', 'Sole', 50), received('Sole', 'Hub', 50)],
      ...[sent('Hub', 'Sole', 30), received('Sole', 'Hub', 30)],
    ],
    { Hotel: '0 0 0 0', Hub: '50 0 0 0', Sole: '0 0 0 120' },
  ],
  [
    "yesterday's linen is in stock, but not in today's count",
    [received('Sole', 'Hub', 5, { timestamp: today.getTime() - 1 }), received('Hub', 'Hotel', 2)],
    { Sole: '0 0 0 0', Hub: '3 0 0 0', Hotel: '2 0 0 0' },
  ],
  [
    'discarded linen reduces the clean or the dirty stock, but not below zero',
    [received('Hub', 'Hotel', 9), discarded('Hotel', 2), discarded('Hotel', 3, 'SPORCO')],
    { Hub: '0 0 0 0', Hotel: '7 0 5 0' },
  ],
  [
    'old records name both places in one text, or only the receiver',
    [
      record('SPORCO INVIATO', '', '', 6, { macchinario: 'Da: Hotel ➡️ A: Hub' }),
      record('SPORCO INVIATO', '', 'Hub', 1, { macchinario: 'Lavatrice' }),
      record('sporco inviato', 'Hotel', 'Hub', 100),
    ],
    { Hotel: '0 0 0 0', Hub: '0 7 0 0', Sconosciuto: '0 0 0 0' },
  ],
])('linen stock: %s', (_, records, expected) => {
  expect(stockAfter(records)).toEqual(expected);
});

it('no place counts as the hub if the company has no laundry of its own', () => {
  const { isHub } = placesOf('', ['Hotel']);
  expect(['', ' ', 'Hotel'].some(isHub)).toBe(false);
});

it('linen is counted by item, and never below zero', () => {
  const items = (...quantities: number[]) => ({
    dettaglio_capi: quantities.map((quantita, place) => ({ nome: ['Telo', 'Federa'][place]!, quantita })),
  });
  const records = [
    record('PULITO RICEVUTO', 'Hub', 'Hotel', 5, items(5)),
    record('SPORCO INVIATO', 'Hotel', 'Hub', 4, items(1, 3)),
  ];
  const { dettaglioPulito } = linenStock(records.map(movementOf), placesOf('Hub', ['Hotel']), {
    today,
    unknown: '?',
  }).get('Hotel')!;
  expect([...dettaglioPulito]).toEqual([
    ['Telo', 4],
    ['Federa', 0],
  ]);
});

it("the hub's dirty linen is what it has received minus what it has sent", () => {
  const records = [
    sent('Hotel', 'HUB', 7),
    sent('Hub', 'Sole', 10),
    received('Hub', 'Hotel', 50),
    sent('Hotel', 'hub ', 5),
  ];
  expect(dirtyAtHub(records.map(movementOf), 'Hub').get('Telo')).toBe(2);
});
