import type { TemplateResult } from 'lit-html';
import { expect, test } from 'vitest';
import { fill, loadTable, richText, text, traduzioni } from './dictionary';

test('a text is looked up in the language of the interface, and its absence shows the given text', async () => {
  await loadTable('it');
  expect(text('js_errore')).toBe('Errore: ');
  expect(text('no_such_key', 'Annulla')).toBe('Annulla');
});

test.each([
  ['Revocare accesso a {0}?', ['anna@zelu.it'], 'Revocare accesso a anna@zelu.it?'],
  ['{qty} pz di {name}', { name: '{qty}', qty: 3 }, '3 pz di {qty}'],
  ['Lotto {lotto}', {}, 'Lotto {lotto}'],
])('fills %s', (pattern, values, filled) => {
  expect(fill(pattern, values)).toBe(filled);
});

test('markup and line breaks of a text count, while values stay values', () => {
  traduzioni.it = { greeting: 'Ciao <b>{name}</b>\n{0}' };
  const first = richText('greeting', { name: '<img>', 0: 1 }) as TemplateResult;
  expect([...first.strings]).toEqual(['Ciao <b>', '</b><br>', '']);
  expect(first.values).toEqual(['<img>', 1]);
  expect(richText('greeting', { name: 'x', 0: 2 }).strings).toBe(first.strings);
});
