import { expect, test } from 'vitest';
import { fileAddress, pathIn } from './files';

const TODAY = 'https://haccp.example';
const FILE = '/v0/b/zelu.appspot.com/o/utenti_docs%2Fa%2F1_x.pdf?alt=media&token=t';

test.each([
  ['our own file gets the current server name', `http://192.168.1.5:8080${FILE}`, TODAY, `${TODAY}${FILE}`],
  [
    'a cloud file keeps its address',
    `https://storage.example${FILE}`,
    null,
    `https://storage.example${FILE}`,
  ],
  ['another page keeps its address', 'https://example.com/sheet.pdf', TODAY, 'https://example.com/sheet.pdf'],
  ['a script is rejected', 'javascript:alert(1)', TODAY, undefined],
  ['a text that is no address is rejected', 'in_attesa_di_rete', TODAY, undefined],
  ['a missing address stays missing', undefined, TODAY, undefined],
])('%s', (_, stored, ownServer, expected) => {
  expect(fileAddress(stored, ownServer)).toBe(expected);
});

test('pathIn returns the storage path from the address of a file', () => {
  expect(pathIn(`${TODAY}${FILE}`)).toBe('utenti_docs/a/1_x.pdf');
});
