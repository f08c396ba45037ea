/*
 * Checks that cart changes split, merge or keep apart order lines as expected, and that ingredient
 * lists and notes are read into clean parts. Each cart result is passed on to the next step or
 * flattened to text for comparison.
 */
import { expect, test } from 'vitest';
import { movedTo, type Variation, varied, withPortion } from './cart';
import { ingredientsOf, partsOfNote } from './ingredients';
import type { OrderLine } from './order';

const pasta = (qty: number, more: Partial<OrderLine> = {}): OrderLine => ({
  id: 'pasta',
  nome: 'Pasta',
  prezzo: 8,
  prezzo_base: 8,
  qty,
  note: '',
  ...more,
});

const without: Variation = {
  note: 'Senza Aglio',
  noteLibere: '',
  variazioniMap: { Aglio: 'senza' },
  extra_aggiunti: [],
  prezzo: 8,
  prezzo_base: 8,
};
/**
 * Its empty map and lists must count as equal to the fields that `pasta` leaves out, or the
 * portion could not rejoin the plain line.
 */
const asBefore: Variation = { ...without, note: '', variazioniMap: {} };

/**
 * The `id` is not printed, so the wine shows up as the trailing `1 plain/1`.
 */
const written = (cart: OrderLine[]) =>
  cart.map(({ qty, note, uscita = 1 }) => `${qty} ${note || 'plain'}/${uscita}`).join(', ');

test('changing one portion splits it from its order line, or adds it to an equal line', () => {
  const three = [pasta(3), pasta(1, { id: 'wine' })];
  const once = varied(three, three[0]!, without);
  expect(written(once)).toBe('2 plain/1, 1 Senza Aglio/1, 1 plain/1');
  // One of the 2 plain portions joins the existing varied line: 2 - 1 = 1 and 1 + 1 = 2.
  expect(written(varied(once, once[0]!, without))).toBe('1 plain/1, 2 Senza Aglio/1, 1 plain/1');
  expect(written(varied(once, once[1]!, asBefore))).toBe('3 plain/1, 1 plain/1');

  const courses = [pasta(1), pasta(2, { uscita: 2 })];
  expect(written(movedTo(courses, courses[0]!, 2))).toBe('3 plain/2');
  // A ready line changes course but stays separate, whereas the unmarked one above merges to 1 + 2
  // = 3.
  const ready = [pasta(1, { stato_kds: 'pronto' }), pasta(2, { uscita: 2 })];
  expect(written(movedTo(ready, ready[0]!, 2))).toBe('1 plain/2, 2 plain/2');

  const drink = pasta(1, { is_ayce_drink_inclusa: true, note: 'Bevanda inclusa 1° giro' });
  expect(withPortion([drink], drink)).toHaveLength(2);
});

test("a dish's ingredients come from its components or, without any, from its typed list", () => {
  // The comma inside the parentheses must not split an entry; the lone `e` and the repeated
  // mozzarella are dropped.
  const ingredienti = 'pomodoro (pelati, sale), mozzarella, olio, e, mozzarella';
  expect(ingredientsOf({ ingredienti })).toEqual(['Pomodoro', 'Mozzarella', 'Olio']);
  expect(ingredientsOf({ ingredienti, componenti_ricetta: [{ nome: 'Base' }, {}] })).toEqual(['Base']);
  expect(partsOfNote('SENZA sale | ben cotta |  | Senza olio')).toEqual({
    removed: ['SENZA sale', 'Senza olio'],
    remarks: ['ben cotta'],
  });
});
