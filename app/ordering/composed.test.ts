import { expect, test } from 'vitest';
import {
  type Choice,
  calcolaPrezzoComponibile,
  composedFrom,
  extrasOfChoices,
  limitReached,
  withOption,
} from './composed';

const BOWL = composedFrom({
  attivo: true,
  max_inclusi: 3,
  prezzo_extra_oltre: '1,5',
  gruppi: [{ nome: 'Proteine', max_scelte: 1, opzioni: [{ id_catalogo: 'pollo', nome: 'Pollo' }] }, null],
})!;
const choices = (...supplements: number[]): Choice[] =>
  supplements.map((supplemento, place) => ({
    id_catalogo: `${place}`,
    nome: `${place}`,
    supplemento,
    gruppo: 'Salse',
  }));

test('if a composed dish has more choices than its price includes, the last ones cost extra', () => {
  const four = choices(0, 0.5, 0, 1);
  expect(calcolaPrezzoComponibile(9, BOWL, four)).toEqual({
    totale: 12,
    extraOltreCount: 1,
    extraOltreEuro: 1.5,
    supplementiEuro: 1.5,
  });
  const extras = extrasOfChoices(BOWL, four);
  expect(extras.map(({ nome, prezzo }) => [nome, prezzo])).toEqual([
    ['0', 0],
    ['1', 0.5],
    ['2', 0],
    ['3 (Extra)', 2.5],
  ]);
  expect(calcolaPrezzoComponibile(Number.NaN, BOWL, choices(-3)).totale).toBe(0);
  expect(calcolaPrezzoComponibile(9, { ...BOWL, attivo: false }, four).totale).toBe(9);
});

test("a dish's choices are limited per group, and also in total if it sells no extra choices", () => {
  const [group] = BOWL.gruppi;
  const chosen = withOption([], group!, group!.opzioni[0]!);
  expect(limitReached(BOWL, chosen, group!)).toBe('group');
  expect(withOption(chosen, group!, group!.opzioni[0]!)).toEqual([]);
  const strict = { ...BOWL, prezzo_extra_oltre: 0 };
  expect(limitReached(strict, choices(0, 0), group!)).toBeUndefined();
  expect(limitReached(strict, choices(0, 0, 0), group!)).toBe('dish');
});
