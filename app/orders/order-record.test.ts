import { expect, test } from 'vitest';
import { state } from '../ground/state';
import { type OpenOrder, orderFrom } from '../ordering/order';
import { COMANDE_ATTIVE_MAP, OrderIsClosed, showAtOnce, showWhenStored } from './order-record';

test('if saving fails for two changes to an order, neither of them stays on the screen', () => {
  const marked = (totale: number): OpenOrder => ({ ...orderFrom({ totale }), id: 'one' });
  const shown = () => Object.values(COMANDE_ATTIVE_MAP.value).map(({ totale }) => totale);
  const takeBackFirst = showAtOnce('one', marked(1));
  const takeBackSecond = showAtOnce('one', marked(2));
  takeBackFirst();
  expect(shown()).toEqual([2]);
  takeBackSecond();
  expect(shown()).toEqual([]);
});

test('an outdated answer from the server does not replace a newer order on the screen', async () => {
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

test('if saving fails because the order is already closed, it disappears from the screen', async () => {
  state.CURRENT_LOCALE = 'Bar';
  const order = { ...orderFrom({ timestamp_modifica: 5 }), id: 'gone' };
  await showWhenStored('Bar', Promise.resolve({ id: 'gone', order }));
  const refused = showWhenStored('Bar', Promise.reject(new OrderIsClosed('gone')));
  await expect(refused).rejects.toThrow(OrderIsClosed);
  expect(Object.values(COMANDE_ATTIVE_MAP.value).map(({ id }) => id)).not.toContain('gone');
});
