import { expect, it } from 'vitest';
import { without } from './list-changes';

const check = (text: string) => ({ text, type: 'standard' });
const list = ['Luci', 'Porta', 'Luci'].map(check);

it.each([
  ['at its place', check('Luci'), 2, ['Luci', 'Porta']],
  ['where it has moved to', check('Porta'), 0, ['Luci', 'Luci']],
  ['whatever the order of its fields', { type: 'standard', text: 'Porta' }, 1, ['Luci', 'Luci']],
  ['nowhere, when somebody else was first', check('Gas'), 1, ['Luci', 'Porta', 'Luci']],
])('an entry is deleted %s', (_, gone, position, left) => {
  expect(without(list, gone, position).map(({ text }) => text)).toEqual(left);
});
