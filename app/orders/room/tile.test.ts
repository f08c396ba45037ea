import { expect, test } from 'vitest';
import { type Order, orderFrom } from '../../ordering/order';
import { minutesSince } from '../../shell/dates';
import { senderOf, stateOf } from './tile';

const NOW = Date.UTC(2026, 2, 7, 20);
const seconds = (count: number) => NOW - count * 1000;
const DISH = { id: 'd', nome: 'Margherita', qty: 1, prezzo: 8 };
const order = (fields: object): Order =>
  orderFrom({ carrello: [DISH], timestamp_modifica: seconds(46), ...fields });
const READY = { uscite_smarcate: { cucina: [1] } };

test.each([
  ['no order', undefined, 'manuale', 'libero'],
  ['an order without dishes', { carrello: [] }, 'manuale', 'aperto'],
  ['dishes', {}, 'manuale', 'occupato'],
  ['a finished course', READY, 'manuale', 'ritirare'],
  ['a ready dish', { carrello: [{ ...DISH, stato_kds: 'pronto' }] }, 'rapido', 'ritirare'],
  ['a course that was picked up', { ...READY, uscite_consegnate: { cucina: [1] } }, 'manuale', 'occupato'],
  [
    'a course picked up only at another station',
    { ...READY, uscite_consegnate: { bar: [1] } },
    'manuale',
    'ritirare',
  ],
  ['a course finished long ago', READY, 'automatico', 'occupato'],
  ['a course finished just now', { ...READY, timestamp_modifica: seconds(45) }, 'automatico', 'ritirare'],
  [
    'a new dish, long after a course was finished',
    { ...READY, timestamp_modifica: seconds(1), timestamp_pronto: seconds(46) },
    'automatico',
    'occupato',
  ],
  [
    'a request for the bill, and a finished course',
    { ...READY, richiesta_cliente: 'conto' },
    'manuale',
    'conto',
  ],
  ['a call for service', { richiesta_cliente: 'servizio' }, 'automatico', 'servizio'],
] as const)('a table with %s has the state $3', (_, fields, metodo, state) => {
  expect(stateOf(fields && order(fields), { metodo, timeout: 0 }, NOW)).toBe(state);
});

test.each([
  [{ operatore: 'giuseppe1' }, '👤 giuseppe1'],
  [{ operatore: 'giuseppina@osteria.it' }, '👤 giuseppi.'],
  [{}, '👤 Op.'],
  [{ operatore: '📱 Cliente QR' }, '📱 QR Code'],
  [{ operatore: 'mario', metodo_pagamento_qr: 'cassa' }, '📱 QR Code'],
])('the tile of an order with %o names its sender: "%s"', (fields, says) => {
  expect(senderOf(order(fields))).toBe(says);
});

test('the minutes since an order are rounded down, and never negative', () => {
  expect([seconds(179), seconds(-30), 0].map((moment) => minutesSince(moment, NOW))).toEqual([2, 0, 0]);
});
