import { expect, test } from 'vitest';
import { menuFrom } from '../ordering/menu';
import { orderFrom } from '../ordering/order';
import { stateOf } from './bill';

test('guests see whether a dish is being prepared, ready or served', () => {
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
