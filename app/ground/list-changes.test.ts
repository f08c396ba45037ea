import { expect, it } from 'vitest';
import { without } from './list-changes';

const check = (text: string) => ({ text, type: 'standard' });
const list = ['Luci', 'Porta', 'Luci'].map(check);

it.each([
  ['at its position', check('Luci'), 2, ['Luci', 'Porta']],
  ['at its new position', check('Porta'), 0, ['Luci', 'Luci']],
  ['whatever the order of its fields', { type: 'standard', text: 'Porta' }, 1, ['Luci', 'Luci']],
  ['nowhere, if a colleague has already deleted it', check('Gas'), 1, ['Luci', 'Porta', 'Luci']],
])('an entry is deleted %s', (_, gone, position, left) => {
  expect(without(list, gone, position).map(({ text }) => text)).toEqual(left);
});
