import { expect, test } from 'vitest';
import { fileAddress, pathIn } from './files';

const TODAY = 'https://haccp.example';
const FILE = '/v0/b/zelu.appspot.com/o/utenti_docs%2Fa%2F1_x.pdf?alt=media&token=t';

test.each([
  ['our own file under an old name', `http://192.168.1.5:8080${FILE}`, TODAY, `${TODAY}${FILE}`],
  ['a file of a cloud project', `https://storage.example${FILE}`, null, `https://storage.example${FILE}`],
  ['a page elsewhere', 'https://example.com/sheet.pdf', TODAY, 'https://example.com/sheet.pdf'],
  ['what would run here', 'javascript:alert(1)', TODAY, undefined],
  ['what is no address', 'in_attesa_di_rete', TODAY, undefined],
  ['nothing', undefined, TODAY, undefined],
])('%s', (_, stored, ownServer, expected) => {
  expect(fileAddress(stored, ownServer)).toBe(expected);
});

test('an address tells where its file lies', () => {
  expect(pathIn(`${TODAY}${FILE}`)).toBe('utenti_docs/a/1_x.pdf');
});
