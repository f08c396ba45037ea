import { expect, test } from 'vitest';
import { menuFrom } from '../ordering/menu';
import { orderFrom } from '../ordering/order';
import { billOf, stateOf } from './bill';

test('What was paid online is not due again, nor are the covers that were paid with it', () => {
  const lines = [
    { id: 'a', prezzo: 10, pagato_online: true },
    { id: 'b', prezzo: 4, qty: 2 },
  ];
  const cases: [order: object, total: number, paid: number, due: number][] = [
    [{ carrello: lines }, 24, 16, 8],
    [{ carrello: [lines[1]] }, 14, 0, 14],
    [
      { carrello: [], formula_ayce: { Sushi: { posti: 2, prezzo_unitario: 25, pagato_online: true } } },
      56,
      50,
      6,
    ],
    [
      {
        carrello: [{ id: 'n', ayce_formula: 'Sushi', pagato_online: true }],
        formula_ayce: { Sushi: { posti: 2, prezzo_unitario: 25 }, Carne: { posti: 0, prezzo_unitario: 30 } },
      },
      56,
      56,
      0,
    ],
    // One has paid online, another pays at the till for the seat that came with the second line.
    [
      {
        carrello: [
          { id: 'n', ayce_formula: 'Sushi', posti_formula: 1, pagato_online: true },
          { id: 'n', ayce_formula: 'Sushi', posti_formula: 1 },
          { id: 'n', ayce_formula: 'Sushi' },
        ],
        formula_ayce: { Sushi: { posti: 2, prezzo_unitario: 25, pagato_online: true } },
      },
      56,
      31,
      25,
    ],
  ];
  for (const [order, ...expected] of cases) {
    const { total, paid, due } = billOf(orderFrom({ coperti: 3, ...order }), { costo_coperto: 2 });
    expect([total, paid, due], JSON.stringify(order)).toEqual(expected);
  }
});

test('A dish is on its way until it is served', () => {
  const menu = menuFrom([
    { nome: 'Primi', partita: 'cucina', prodotti: [{ id_catalogo: 'pasta' }] },
    { nome: 'Vini', partita: 'nessuna', prodotti: [{ id_catalogo: 'vino' }] },
  ]);
  const now = 1_000_000;
  const ready = { uscite_smarcate: { cucina: [1] } };
  const changed = (seconds: number) => ({ ...ready, timestamp_modifica: now - seconds * 1000 });
  const cases: [line: object, order: object, metodo: 'manuale' | 'automatico', state: string][] = [
    [{ id: 'pasta' }, {}, 'manuale', '⏳'],
    [{ id: 'vino' }, {}, 'manuale', '✔️'],
    [{ id: 'pasta', stato_kds: 'pronto' }, {}, 'manuale', '🔔'],
    [{ id: 'pasta', uscita: 2 }, ready, 'manuale', '⏳'],
    [{ id: 'pasta' }, changed(50), 'manuale', '🔔'],
    [{ id: 'pasta' }, changed(30), 'automatico', '🔔'],
    [{ id: 'pasta' }, changed(50), 'automatico', '✔️'],
    [{ id: 'pasta' }, { uscite_consegnate: { cucina: [1] } }, 'manuale', '✔️'],
  ];
  for (const [line, stored, metodo, state] of cases) {
    const order = orderFrom({ ...stored, carrello: [line] });
    expect(
      stateOf(order.carrello[0]!, order, { metodo }, menu, now).split(' ')[0],
      JSON.stringify([line, stored, metodo]),
    ).toBe(state);
  }
});
