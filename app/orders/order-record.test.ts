import { expect, test } from 'vitest';
import { type OpenOrder, orderFrom } from '../ordering/order';
import { COMANDE_ATTIVE_MAP, showAtOnce } from './order-record';

test('of two marks in a row that could not be stored, neither stays on the screen', () => {
  const marked = (totale: number): OpenOrder => ({ ...orderFrom({ totale }), id: 'one' });
  const shown = () => Object.values(COMANDE_ATTIVE_MAP.value).map(({ totale }) => totale);
  const takeBackFirst = showAtOnce('one', marked(1));
  const takeBackSecond = showAtOnce('one', marked(2));
  takeBackFirst();
  expect(shown()).toEqual([2]);
  takeBackSecond();
  expect(shown()).toEqual([]);
});
