import { expect, test } from 'vitest';
import { CONFIG_MENU } from '../../menu/menu-record';
import { movedTo, varied } from '../../ordering/cart';
import { menuFrom } from '../../ordering/menu';
import { type OrderLine, orderFrom } from '../../ordering/order';
import { COMANDE_ATTIVE_MAP } from '../order-record';
import { aggiungiAlCarrello, modificaQtaCarrello } from './adding';
import { beginEntry, compareWith, entry } from './entry';

const TABLE = { sala: 'Sala', tavolo: 'Uno' };

const pasta = (qty: number, uscita: number, more: Partial<OrderLine> = {}): OrderLine => ({
  ...{ id: 'pasta', nome: 'Pasta', prezzo: 10, prezzo_base: 10, note: '' },
  ...{ qty, uscita },
  ...more,
});

/** Opens a table whose first course has already been served. `prezzo` is the price of the pasta on the menu. */
function openTable(carrello: OrderLine[], prezzo = 10) {
  const prodotti = [{ id_catalogo: 'pasta', nome: 'Pasta', prezzo }];
  CONFIG_MENU.value = menuFrom([{ nome: 'Primi', partita: 'cucina', prodotti }]);
  const served = { uscite_smarcate: { cucina: [1] }, uscite_consegnate: { cucina: [1] } };
  const order = { ...orderFrom({ ...TABLE, carrello, ...served }), id: 'order' };
  COMANDE_ATTIVE_MAP.value = { 'Sala|Uno': order };
  beginEntry(TABLE, 2, order);
}

/**
 * Presses a button of a line: "+0" is "+" of line 0, "note 1" adds a note to line 1, and "course 3 1" moves line 1 to
 * course 3. "tap" adds the dish from the menu.
 */
function press(button: string) {
  const position = Number(button.at(-1));
  const line = entry.CARRELLO_COMANDA[position]!;
  const variation = { noteLibere: '', variazioniMap: {}, extra_aggiunti: [], prezzo: 10, prezzo_base: 10 };
  if (button === 'tap') aggiungiAlCarrello('pasta', 'Pasta', 10);
  else if (button.startsWith('note'))
    entry.CARRELLO_COMANDA = varied(entry.CARRELLO_COMANDA, line, { ...variation, note: '!' });
  else if (button.startsWith('course'))
    entry.CARRELLO_COMANDA = movedTo(entry.CARRELLO_COMANDA, line, Number(button.split(' ')[1]));
  else modificaQtaCarrello(position, button.startsWith('+') ? 1 : -1);
}

/** The order lines as text: "2!/1" means 2 portions with a note, in course 1. */
const cartText = () =>
  entry.CARRELLO_COMANDA.map(({ qty, note, uscita }) => `${qty}${note}/${uscita}`).join(' ');

test('on a served dish, "-" first removes the portions that its "+" button has added', () => {
  const served = [pasta(2, 1)];
  const andWaiting = [pasta(2, 1), pasta(2, 2)];
  const twoServed = [pasta(1, 1), pasta(1, 1, { note: '?' })];
  const paid = [pasta(2, 2, { pagato_online: true })];
  const cases: [lines: OrderLine[], pressed: string, left: string][] = [
    [served, '+0, +0, -0, -0, -0', '1/1'],
    [served, '-0, +0, +0, -0, -0', '1/1'],
    [paid, '+0, +0, -0, -0', '2/2'],
    // A tap on the dish in the menu also adds a portion. "-" on the served line does not remove that one: it takes back
    // its own "+", and then removes a served portion.
    [served, 'tap, +0, -0, -0', '1/1 1/2'],
    [served, '+0, tap, -0, -0', '1/1 1/2'],
    // The waiter presses "+", then other buttons, and then "-".
    [served, '+0, course 3 1, -0', '2/1'],
    [served, '+0, note 1, -0', '2/1'],
    [served, '+0, +1, -1, -0', '2/1'],
    [served, '+0, note 0, -0', '1/1 1!/1'],
    [served, '+0, course 3 0, course 1 0, -0', '2/1'],
    [twoServed, '+0, +1, -0, -1', '1/1 1?/1'],
    [twoServed, '+0, -1, -0', '1/1'],
    [served, '+0, note 1, tap, -0', '2/1 1/2'],
    [andWaiting, '+1, note 1, -1', '2/1 1/2 1!/2'],
    [served, '+0, note 1, +0, -0', '2/1 1!/2'],
    [served, '+0, +0, note 1, +0, -0', '2/1 1/2 1!/2'],
    [served, '+0, +0, note 1, -0, -0', '2/1'],
    [served, 'tap, course 3 1, +0, course 3 2, -0, -0', '1/1 1/3'],
    // The "-" of another line has already removed the portion that "+0" added. So the last "-0" removes a served
    // portion.
    [served, 'tap, +0, -1, -0', '1/1 1/2'],
    [served, 'tap, note 1, +0, -2, -0', '1/1 1!/2'],
    [served, '+0, -1, -0', '1/1'],
    [served, '+0, -1, tap, -0', '1/1 1/2'],
    // The "+" of order line 0 adds the portion to line 1, which the kitchen has not finished yet.
    [andWaiting, '+0, -0, -0', '1/1 2/2'],
    [andWaiting, '+0, -1, -0', '1/1 2/2'],
    [andWaiting, '-1, +0, -0', '2/1 1/2'],
    [andWaiting, '+0, note 1, -0', '2/1 2/2'],
  ];
  for (const [lines, pressed, left] of cases) {
    openTable(lines);
    for (const button of pressed.split(', ')) press(button);
    expect(cartText(), pressed).toBe(left);
  }

  openTable([pasta(2, 2)], 12);
  for (const button of ['+0', '-0']) press(button);
  expect(entry.CARRELLO_COMANDA).toMatchObject([{ qty: 2, prezzo: 10 }]);
});

test('after the order is sent or reopened, "-" no longer takes back an earlier "+"', () => {
  openTable([pasta(2, 1)]);
  press('+0');
  compareWith({ carrello: entry.CARRELLO_COMANDA, coperti: 2 });
  press('-0');
  expect(cartText()).toBe('1/1 1/2');

  const order = COMANDE_ATTIVE_MAP.value['Sala|Uno'];
  beginEntry(TABLE, 2, order);
  press('+0');
  beginEntry(TABLE, 2, order);
  for (const button of ['tap', '-0']) press(button);
  expect(cartText()).toBe('1/1 1/2');
});
