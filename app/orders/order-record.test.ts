import { expect, test } from 'vitest';
import { state } from '../ground/state';
import { type OpenOrder, orderFrom } from '../ordering/order';
import { COMANDE_ATTIVE_MAP, OrderIsClosed, showAtOnce, showWhenStored } from './order-record';

test('two changes in a row that could not be stored both disappear from the screen', () => {
  const marked = (totale: number): OpenOrder => ({ ...orderFrom({ totale }), id: 'one' });
  const shown = () => Object.values(COMANDE_ATTIVE_MAP.value).map(({ totale }) => totale);
  const takeBackFirst = showAtOnce('one', marked(1));
  const takeBackSecond = showAtOnce('one', marked(2));
  takeBackFirst();
  expect(shown()).toEqual([2]);
  takeBackSecond();
  expect(shown()).toEqual([]);
});

test('a late answer with an older order does not replace the newer one on the screen', async () => {
  state.CURRENT_LOCALE = 'Bar';
  const changedAt = (timestamp_modifica: number) => ({ ...orderFrom({ timestamp_modifica }), id: 'one' });
  const shownAfter = async (moment: number) => {
    await showWhenStored('Bar', Promise.resolve({ id: 'one', order: changedAt(moment) }));
    return Object.values(COMANDE_ATTIVE_MAP.value).map(({ timestamp_modifica }) => timestamp_modifica);
  };
  showAtOnce('one', changedAt(5));
  expect(await shownAfter(4)).toEqual([5]);
  expect(await shownAfter(6)).toEqual([6]);
});

test('an order closed by a colleague disappears, even if a late answer has shown it again', async () => {
  state.CURRENT_LOCALE = 'Bar';
  const order = { ...orderFrom({ timestamp_modifica: 5 }), id: 'gone' };
  await showWhenStored('Bar', Promise.resolve({ id: 'gone', order }));
  const refused = showWhenStored('Bar', Promise.reject(new OrderIsClosed('gone')));
  await expect(refused).rejects.toThrow(OrderIsClosed);
  expect(Object.values(COMANDE_ATTIVE_MAP.value).map(({ id }) => id)).not.toContain('gone');
});
