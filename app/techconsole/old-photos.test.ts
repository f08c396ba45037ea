import { expect, test } from 'vitest';
import { filesNamedIn, isOldPhoto, photoCutOff } from './old-photos';

test.each([
  ['2026-06-15T08:00Z', '2025-05-15T08:00Z'],
  ['2026-03-31T00:00Z', '2025-03-03T00:00Z'],
  ['2025-03-31T00:00Z', '2024-03-02T00:00Z'],
])('on %s, photos since %s are not deleted', (now, cutOff) => {
  expect(photoCutOff(new Date(now))).toEqual(new Date(cutOff));
});

test.each([
  ['haccp_999_uid.jpg', true],
  ['haccp_1000_uid.jpg', false],
  ['haccp__uid.jpg', false],
  ['haccp_', false],
  ['mcs_999_uid.jpg', false],
])('photo %s is older than the limit: %s', (name, expected) => {
  expect(isOldPhoto(name, new Date(1000))).toBe(expected);
});

test("a photo's name is found in its URL, whichever server that is on", () => {
  const files = filesNamedIn([
    'https://files.example.com/v0/b/bucket/o/foto_rilevazioni%2Fhaccp_1_uid.jpg?alt=media&token=x',
    'http://localhost/foto_rilevazioni/haccp_2_uid.jpg',
    'in_attesa_di_rete',
  ]);
  expect(['haccp_1_uid.jpg', 'haccp_2_uid.jpg', 'haccp_1_'].map((name) => files.has(name))).toEqual([
    true,
    true,
    false,
  ]);
});
