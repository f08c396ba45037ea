import { expect, test } from 'vitest';
import { type OpenOrder, orderFrom } from '../ordering/order';
import { soundOf } from './feed-sounds';

const order = (fields: object = {}): OpenOrder => ({
  ...orderFrom({ operatore: 'mario', ultima_chiamata: 'uscita_1', ...fields }),
  id: 'a',
});
const line = (id: string, more = {}) => ({ id, nome: id, qty: 1, ...more });
const pizza = line('pizza');
const soup = line('soup');

test.each([
  ['a new order of a colleague', order(), undefined, undefined],
  ['a new order of a guest', order({ operatore: '📱 Cliente QR' }), undefined, 'sala'],
  ['more dishes of a guest', order({ operatore: '📱 Cliente QR', carrello: [soup] }), order(), undefined],
  ['a finished course', order({ uscite_smarcate: { cucina: [1] } }), order(), 'sala'],
  [
    'a course put back',
    order({ uscite_smarcate: { cucina: [] } }),
    order({ uscite_smarcate: { cucina: [1] } }),
    'sala',
  ],
  [
    'a ready dish',
    order({ carrello: [line('soup', { stato_kds: 'pronto' })] }),
    order({ carrello: [soup] }),
    'sala',
  ],
  ['a call', order({ richiesta_cliente: 'servizio' }), order(), 'sala'],
  [
    'the bill after a call',
    order({ richiesta_cliente: 'conto' }),
    order({ richiesta_cliente: 'servizio' }),
    'sala',
  ],
  ['an answered call', order({ richiesta_cliente: null }), order({ richiesta_cliente: 'conto' }), undefined],
])('sound on the tables screen for %s: $3', (_, now, before, sound) => {
  expect(soundOf(now, before, { tab: 'sala', isOwn: () => true })).toBe(sound);
});

test.each([
  ['a new order without dishes for the station', order({ carrello: [soup] }), undefined, undefined],
  ['a new order', order({ carrello: [soup, pizza] }), undefined, 'kds_nuovo'],
  [
    'more portions of a dish',
    order({ carrello: [{ ...pizza, qty: 3 }] }),
    order({ carrello: [pizza] }),
    undefined,
  ],
  [
    'the same dish with a note',
    order({ carrello: [pizza, { ...pizza, note: 'Senza sale' }] }),
    order({ carrello: [pizza] }),
    'kds_nuovo',
  ],
  [
    'an allergy noted later',
    order({ carrello: [{ ...pizza, note: 'Senza noci' }] }),
    order({ carrello: [pizza] }),
    'kds_nuovo',
  ],
  [
    'a dish that is ready',
    order({ carrello: [{ ...pizza, stato_kds: 'pronto' }] }),
    order({ carrello: [pizza] }),
    undefined,
  ],
  [
    'the call of a course with its dishes',
    order({ ultima_chiamata: 'uscita_2', carrello: [{ ...pizza, uscita: 2 }] }),
    order(),
    'kds_chiama',
  ],
  [
    'the call of a course without its dishes',
    order({ ultima_chiamata: 'uscita_2', carrello: [pizza] }),
    order(),
    undefined,
  ],
  ['a finished course', order({ uscite_smarcate: { pizzeria: [1] } }), order(), undefined],
])('sound at the pizza station for %s: $3', (_, now, before, sound) => {
  expect(soundOf(now, before, { tab: 'kds', isOwn: ({ id }) => id === 'pizza' })).toBe(sound);
});

test('a new order plays no sound on the takeaway tab, or on a kitchen display without a station', () => {
  const guests = order({ operatore: '📱 Cliente QR', carrello: [pizza] });
  expect(soundOf(guests, undefined, { tab: 'kds' })).toBeUndefined();
  expect(soundOf(guests, undefined, { tab: 'asporto', isOwn: () => true })).toBeUndefined();
});
