import { expect, test } from 'vitest';
import { afterKey as afterKeyboardKey } from './keyboard';
import { afterKey as afterKeypadKey } from './keypad';

test.each([
  ['a minus sign can only come first', ['-', '1', '2', '.', '5', '.', '-'], '-12.5'],
  ['deleting in an empty field does nothing', ['DEL', '4', 'DEL', 'DEL', '7'], '7'],
  ['letters are ignored', ['3', 'e', ' '], '3'],
])('keypad: %s', (_, keys, value) => {
  expect(keys.reduce((typed, key) => afterKeypadKey(typed, key) ?? typed, '')).toBe(value);
});

test.each([
  ['shift capitalises letters, accented ones too', true, ['q', 'è', '1', '@'], 'QÈ1@'],
  ['without shift, letters are lower case', false, ['Q', 'SPACE', 'SPACE', 'x'], 'q  x'],
  ['a whole character is deleted', false, ['a', '🍋', 'DEL'], 'a'],
])('keyboard: %s', (_, shifted, keys, value) => {
  expect(keys.reduce((typed, key) => afterKeyboardKey(typed, key, shifted), '')).toBe(value);
});
