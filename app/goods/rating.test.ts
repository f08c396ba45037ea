import { Timestamp } from 'firebase/firestore';
import { describe, expect, test } from 'vitest';
import { rateSuppliers } from './rating';

const deliveries = (count: number, esito_globale: string, fornitore = 'MARR') =>
  Array.from({ length: count }, (_, day) => ({
    fornitore,
    esito_globale,
    timestamp: Timestamp.fromDate(new Date(2026, 0, 1 + day)),
  }));

describe('a supplier gets grade A from 95 points on, B from 85 points on, and C below', () => {
  test.each([
    [19, 20, 95, 'A'],
    [189, 200, 95, 'A'],
    [17, 18, 94, 'B'],
    [169, 200, 85, 'B'],
    [168, 200, 84, 'C'],
    [0, 1, 0, 'C'],
  ])('%i compliant deliveries of %i: %i points, grade %s', (inOrder, total, score, grade) => {
    const returned = deliveries(total - inOrder, 'NON CONFORME - MERCE ACCETTATA CON RISERVE');
    const [rating] = rateSuppliers([...deliveries(inOrder, 'CONFORME'), ...returned], '?');
    expect(rating).toMatchObject({ total, score, grade });
    expect(rating?.returns).toHaveLength(total - inOrder);
  });
});

test('"Metro" and "metro" are one supplier, and a delivery without an outcome lowers the rating', () => {
  const receipts = [
    ...deliveries(1, 'CONFORME', 'Żabka'),
    ...deliveries(1, 'CONFORME', 'Metro '),
    ...deliveries(2, '', 'metro'),
    ...deliveries(1, 'CONFORME', ' '),
  ];
  expect(rateSuppliers(receipts, 'Sconosciuto').map(({ name, score }) => [name, score])).toEqual([
    ['METRO', 33],
    ['SCONOSCIUTO', 100],
    ['ŻABKA', 100],
  ]);
});
