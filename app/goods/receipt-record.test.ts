import { expect, test } from 'vitest';
import { receiptFrom } from './receipt-record';

test('a delivery with unreadable fields or in the older format can still be read', () => {
  const note = 'Tre casse senza ghiaccio. '.repeat(40);
  const odd = {
    fornitore: 5,
    info_mezzo: { controllato: true, temp_gelo: { a: 1 }, temp_fresco: '3,5' },
    prodotti: [null, 3, { type: 'FRESCHI', temp: 'x', limitRef: {}, lotto: note }],
  };
  expect(receiptFrom({ ...odd, gestione_reso: { azione: null, motivazione: 12 } })).toMatchObject({
    fornitore: '5',
    ddt: '',
    info_mezzo: { controllato: true, temp_gelo: null, temp_fresco: 3.5 },
    prodotti: [{ typeName: 'FRESCHI', temp: null, limitRef: null, lotto: note }],
    gestione_reso: { azione: '', motivazione: '12' },
  });
  const before = receiptFrom({ vehicle_temps: { frozen: 0 }, gestione_reso: null });
  expect(before.info_mezzo).toEqual({ controllato: true, temp_gelo: 0, temp_fresco: null });
  expect(before.prodotti).toEqual([]);
});
