import { expect, test } from 'vitest';
import { holds } from './search';

test.each<[boolean, string, string]>([
  [true, "Tagliatelle all'uovo", 'ALL’UOVO'],
  [true, 'Bucatini all’Amatriciana', "l'ama"],
  [true, "Tagliatelle all'uovo", 'all`uovo'],
  [false, "Tagliatelle all'uovo", 'alluovo'],
])('%s: "%s" contains "%s"', (found, text, sought) => expect(holds(text, sought)).toBe(found));
