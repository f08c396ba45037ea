import { expect, test } from 'vitest';
import { optionsFrom } from '../../ordering/service-options';
import { type EnteredOptions, optionsToStore, validationError } from './entered-options';

const ALL_ON: EnteredOptions = {
  metodo: 'manuale',
  timeout: '45',
  costo_coperto: '2',
  menu_digitale_attivo: true,
  self_order_attivo: true,
  richiedi_apertura_tavolo: true,
  pay_cassa: true,
  pay_stripe: false,
  stripe_pk: ' pk_1 ',
  torna_sito_attivo: true,
  torna_sito_url: ' osteria.it ',
};

test.each([
  ['', 45],
  ['0', 45],
  ['presto', 45],
  ['10', 30],
  ['-5', 30],
  ['45.9', 45],
  ['90', 90],
])('a flashing time typed as "%s" is stored as %d seconds', (timeout, stored) => {
  expect(optionsToStore({ ...ALL_ON, timeout }).timeout).toBe(stored);
});

test.each([
  ['1,50', 1.5],
  ['2.5', 2.5],
  ['-1', 0],
  ['niente', 0],
  ['', 0],
])('a cover charge typed as "%s" is stored as %d', (costo_coperto, stored) => {
  expect(optionsToStore({ ...ALL_ON, costo_coperto }).costo_coperto).toBe(stored);
});

test('an unknown way to clear the "ready" mark of a table is ignored, so the default applies', () => {
  expect(optionsFrom({ metodo: 'a voce', timeout: '60' })).toEqual({ timeout: 60 });
});

test('switching off the digital menu also switches off guest orders, but not the payment methods', () => {
  expect(optionsToStore(ALL_ON)).toEqual({
    ...ALL_ON,
    timeout: 45,
    costo_coperto: 2,
    stripe_pk: 'pk_1',
    torna_sito_url: 'https://osteria.it',
  });
  expect(optionsToStore({ ...ALL_ON, menu_digitale_attivo: false })).toMatchObject({
    self_order_attivo: false,
    richiedi_apertura_tavolo: false,
    torna_sito_attivo: false,
    torna_sito_url: 'osteria.it',
    pay_cassa: true,
  });
  expect(optionsToStore({ ...ALL_ON, self_order_attivo: false }).richiedi_apertura_tavolo).toBe(false);
});

test.each([
  [{}, undefined],
  [{ torna_sito_url: ' ' }, 'URL Mancante'],
  [{ torna_sito_url: 'JavaScript:alert(1)' }, 'Attenzione'],
  [{ torna_sito_url: 'javascript:alert(1)', menu_digitale_attivo: false }, undefined],
  [{ pay_cassa: false }, 'Attenzione'],
  [{ pay_cassa: false, pay_stripe: true, stripe_pk: '' }, undefined],
  [{ pay_cassa: false, self_order_attivo: false }, undefined],
])('validation of %o returns %s', (change, title) => {
  expect(validationError({ ...ALL_ON, ...change })?.[1]).toBe(title);
});
