import { expect, test } from 'vitest';
import { type Choice, composedFrom } from '../../ordering/composed';
import type { OrderLine } from '../../ordering/order';
import { choicesOf, composed, withFormerChoices } from './composition';

const componibile = composedFrom({ attivo: true, max_inclusi: 2, prezzo_extra_oltre: 1.5, gruppi: [] })!;
const bowl = {
  id: 'bowl',
  nome: 'Bowl',
  prezzo_base: 9,
  uscita: 1,
  is_ayce_item: false,
  is_ayce_drink_inclusa: false,
  ayce_partita: null,
  ayce_formula: null,
  componibile,
};
const choice = (nome: string, supplemento = 0): Choice => ({
  id_catalogo: nome,
  nome,
  supplemento,
  gruppo: 'Salse',
});
const said = ({ extra_aggiunti = [], prezzo }: Partial<OrderLine>) =>
  `${extra_aggiunti.map((extra) => `${extra.nome} ${extra.prezzo}`).join(', ')} = ${prezzo}`;

test('in a composed dish, choices beyond the included number cost extra', () => {
  const choices = [choice('Riso'), choice('Tonno'), choice('Avocado', 1)];
  const line = { ...bowl, qty: 2, ...composed(bowl, choices, 'ben condito') };
  expect(said(line)).toBe('Riso 0, Tonno 0, Avocado (Extra) 2.5 = 11.5');
  expect(choicesOf(line)).toEqual(choices);
  expect(composed(bowl, choicesOf(line), line.note, line)).toEqual(composed(bowl, choices, 'ben condito'));

  const guests = {
    ...line,
    prezzo: 12.5,
    extra_aggiunti: [{ id_catalogo: 'pane', nome: 'Pane', prezzo: 1 }, ...line.extra_aggiunti!],
  };
  expect(said(composed(bowl, choicesOf(guests).slice(1), '', guests))).toBe(
    'Tonno 0, Avocado 1, Pane 1 = 11',
  );
});

test('a composed dish keeps its price until its choices change, even if the menu has changed', () => {
  const choices = [choice('Riso'), choice('Tonno'), choice('Avocado')];
  const line = { ...bowl, qty: 1, ...composed(bowl, choices, '') };
  const dearer = { ...bowl, componibile: { ...componibile, prezzo_extra_oltre: 4 } };
  expect(composed(dearer, choicesOf(line), 'senza sale', line)).toMatchObject({
    note: 'senza sale',
    prezzo: 10.5,
    extra_aggiunti: line.extra_aggiunti,
  });
  expect(composed(dearer, [...choices.slice(0, 2), choice('Mais')], '', line).prezzo).toBe(13);
});

test('a choice that the menu no longer offers can still be removed', () => {
  const [rice, tuna] = [choice('Riso'), choice('Tonno')];
  const offered = { ...componibile, gruppi: [{ nome: 'Salse', max_scelte: 1, opzioni: [rice] }] };
  expect(withFormerChoices(offered, [rice]).gruppi).toEqual(offered.gruppi);
  expect(withFormerChoices(offered, [rice, tuna]).gruppi.map(({ opzioni }) => opzioni)).toEqual([
    [rice],
    [tuna],
  ]);
});
