import type { TemplateResult } from 'lit-html';
import { expect, test } from 'vitest';
import { fill, loadTable, richText, setLanguage, spoken, text, traduzioni } from './dictionary';

test('texts are returned in Italian, and in English after the language is switched', async () => {
  await loadTable('it');
  await loadTable('en');
  expect(text('js_errore')).toBe('Errore: ');
  setLanguage('en');
  expect(text('js_errore')).toBe('Error: ');
  expect(spoken('Riprova', 'Try again')).toBe('Try again');
  setLanguage('it');
});

test.each([
  ['Revocare accesso a {0}?', ['anna@zelu.it'], 'Revocare accesso a anna@zelu.it?'],
  ['{qty} pz di {name}', { name: '{qty}', qty: 3 }, '3 pz di {qty}'],
  ['Lotto {lotto}', {}, 'Lotto {lotto}'],
])('fills the placeholders of "%s" that have a value', (pattern, values, filled) => {
  expect(fill(pattern, values)).toBe(filled);
});

test('a text may contain markup and line breaks, but its values are never read as markup', () => {
  traduzioni.it = { sa_benvenuto: 'Ciao <b>{name}</b>\n{0}' };
  const first = richText('sa_benvenuto', { name: '<img>', 0: 1 }) as TemplateResult;
  expect([...first.strings]).toEqual(['Ciao <b>', '</b><br>', '']);
  expect(first.values).toEqual(['<img>', 1]);
  expect(richText('sa_benvenuto', { name: 'x', 0: 2 }).strings).toBe(first.strings);
});
