import { expect, test } from 'vitest';
import type { Printer } from '../ordering/tickets';
import { withPrinter } from './printer-table';

const printer = (name: string, ip: string, ...partite: string[]): Printer => ({ name, ip, partite });
const TABLE = [
  printer('Cucina', '1', 'cucina', 'bar'),
  printer('Bar ', '2', 'dolci'),
  printer('Vecchia', '3'),
];

test('each station prints on one printer, and printers without a station are deleted', () => {
  const cases: [added: Printer, edited: Printer | undefined, table: string[]][] = [
    [
      printer('Cassa', '4', 'bar', 'cassa'),
      undefined,
      ['Cucina 1 cucina', 'Bar  2 dolci', 'Cassa 4 bar,cassa'],
    ],
    [printer('BAR', '5', 'bar', 'dolci'), undefined, ['Cucina 1 cucina', 'BAR 5 bar,dolci']],
    [printer('Pizze', '1', 'pizzeria'), TABLE[0], ['Pizze 1 pizzeria', 'Bar  2 dolci']],
    [printer('Tutto', '4', 'cucina', 'bar', 'dolci'), undefined, ['Tutto 4 cucina,bar,dolci']],
    // A colleague has removed the printer while it was edited: it is added again.
    [
      printer('Nuova', '9', 'griglia'),
      printer('Via', '9', 'griglia'),
      ['Cucina 1 cucina,bar', 'Bar  2 dolci', 'Nuova 9 griglia'],
    ],
  ];
  for (const [added, edited, table] of cases)
    expect(
      withPrinter(TABLE, added, edited).map(({ name, ip, partite }) => `${name} ${ip} ${partite}`),
    ).toEqual(table);
});
