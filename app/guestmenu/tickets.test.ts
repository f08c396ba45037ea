/*
 * Checks which tickets a guest's order produces, where they go and what they say. Each test passes
 * raw lines and a raw printer list through `print`, which builds the tickets and decodes them
 * again. The result is plain text plus a `to` string of the printer's position in the list, its
 * address and the kind of ticket.
 */
import { expect, test } from 'vitest';
import { menuFrom } from '../ordering/menu';
import { type OrderLine, orderFrom } from '../ordering/order';
import { CODES, printersFrom } from '../ordering/tickets';
import { ticketsOf } from './tickets';

const MENU = menuFrom([
  { nome: 'Pizze', partita: 'pizzeria', prodotti: [{ id_catalogo: 'pizza' }] },
  { nome: 'Primi', prodotti: [{ id_catalogo: 'pasta' }] },
  { nome: 'Vini', partita: 'nessuna', prodotti: [{ id_catalogo: 'vino' }] },
]);
const line = (id: string, more: Partial<OrderLine> = {}) => ({ id, nome: id, qty: 1, ...more });

function print(lines: object[], lista: unknown, tavolo = '5') {
  const { carrello } = orderFrom({ carrello: lines });
  // `added` and `all` are the same lines and `goesOn` is not set, so the customer's copy is due
  // whenever a till printer exists.
  const sent = { sala: 'Interna', tavolo, coperti: 2, added: carrello, all: carrello };
  const now = new Date('2026-03-04T20:05').getTime();
  const tickets = ticketsOf(
    { ...sent, payment: 'DA PAGARE ALLA CASSA', company: 'Da Gino', now },
    printersFrom({ lista }),
    MENU,
  );
  return tickets.map(({ place, ticket }) => {
    // `atob` yields one character per byte, so the bytes must be rebuilt before they can be
    // decoded as text.
    const bytes = Uint8Array.from(atob(ticket.payload_base64), (letter) => letter.charCodeAt(0));
    // Remove the printer codes, so that only the text remains.
    const text = Object.values(CODES).reduce(
      (left, code) => left.replaceAll(code, ''),
      new TextDecoder().decode(bytes),
    );
    return { to: `${place} ${ticket.printerIp} ${ticket.tipo_stampa}`, text };
  });
}

test('each station gets a ticket sorted by course, and the table gets a copy', () => {
  const [kitchen, copy] = print(
    [
      line('pasta', { uscita: 2, nome: '🍝 Spaghètti' }),
      line('pasta', {
        uscita: 1,
        qty: 2,
        note: 'Senza aglio | ben cotta \x1b@',
        extra_aggiunti: [{ id_catalogo: 'g', nome: 'Grana', prezzo: 1 }],
      }),
    ],
    [
      { ip: ' 10.0.0.1 ', partite: [' Cucina '] },
      { ip: '10.0.0.2', partite: ['cassa'] },
    ],
  );
  // Course 1 comes first although its line was passed second. The escape character in the note
  // becomes a space, hence the two spaces before `@`.
  expect(kitchen).toEqual({
    to: '0 10.0.0.1 comanda_qr',
    text: `TAVOLO 5
Sala: Interna (ORDINE QR)
--------------------------------

-- PORTATA 1 --
2x pasta
   --- SENZA AGLIO
   +++ GRANA
   *** BEN COTTA  @ ***

-- PORTATA 2 --
1x Spaghetti


Data: 4/3/2026 20:05
Op: Cliente QR (DA PAGARE ALLA CASSA)




`,
  });
  expect(copy!.to).toBe('1 10.0.0.2 comanda_cliente_qr');
  expect(copy!.text).toContain("DA GINO\n\nECCO COS'HAI ORDINATO\n");
  expect(copy!.text).toContain('2x pasta\n  - Senza aglio\n  + Grana\n  * ben cotta  @\n\n2x COPERTO\n');
});

test('tickets refer to the screen if a name or a note cannot be printed', () => {
  const [kitchen] = print([line('pasta', { note: 'no 🥜' })], [{ ip: '1', partite: ['cucina'] }], '王');
  // Nothing of this table name can be printed, so the space after TAVOLO is followed directly by
  // the hint.
  expect(kitchen!.text).toMatch(/^TAVOLO \n {3}NOTA: LEGGI SULLO SCHERMO\nSala: Interna/);
  expect(kitchen!.text).toContain('1x pasta\n   *** NO ***\n   NOTA: LEGGI SULLO SCHERMO\n');
});

test("a station's ticket may print at another station, but a guest's copy only at the till", () => {
  const dishes = [line('pizza'), line('vino')];
  // Pizza without a printer of its own goes to the kitchen, not the bar, or else to the till. A
  // pizzeria printer without an address still claims its dishes, so nothing prints. Wine belongs
  // to no station and never adds a ticket.
  const cases: [printers: unknown, expected: string[]][] = [
    [
      [
        { ip: '1', partite: ['bar'] },
        { ip: '2', partite: ['cucina'] },
      ],
      ['1 2 comanda_qr'],
    ],
    [[{ ip: '1', partite: ['cassa'] }], ['0 1 comanda_qr', '0 1 comanda_cliente_qr']],
    [[{ partite: ['pizzeria'] }, { ip: '2', partite: ['cucina'] }], []],
    [undefined, []],
  ];
  for (const [printers, expected] of cases)
    expect(
      print(dishes, printers).map(({ to }) => to),
      JSON.stringify(printers),
    ).toEqual(expected);
});
