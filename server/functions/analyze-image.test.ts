import { expect, test } from 'vitest';
import type { Caller } from '../caller';
import { analyzeImage } from './analyze-image';

const caller = (uid: string): Caller => ({
  uid,
  email: `${uid}@example.com`,
  claims: {},
  hasRole: uid !== 'stranger',
});
const photo = (text: string) => ({ image: Buffer.from(text).toString('base64') });

test('only staff can let the server read the number on a photo', async () => {
  const call = analyzeImage(async (photo) => Buffer.from(photo).toString() || null);
  await expect(call(photo('3.5'), null)).rejects.toMatchObject({ kind: 'UNAUTHENTICATED' });
  await expect(call(photo('3.5'), caller('stranger'))).rejects.toMatchObject({ kind: 'PERMISSION_DENIED' });
  await expect(call({ image: 5 }, caller('anna'))).rejects.toMatchObject({ kind: 'INVALID_ARGUMENT' });
  expect(await call(photo('3.5'), caller('anna'))).toEqual({ success: true, rawText: '3.5' });
  expect(await call(photo(''), caller('anna'))).toEqual({ success: false });
});

test("the server reads an account's photos one at a time, and refuses a sixth pending photo", async () => {
  const started: string[] = [];
  const finish: (() => void)[] = [];
  const call = analyzeImage((photo) => {
    started.push(Buffer.from(photo).toString());
    return new Promise((done) => finish.push(() => done('1.5')));
  });
  const answers = ['a1', 'a2', 'a3', 'a4', 'a5'].map((name) => call(photo(name), caller('anna')));
  answers.push(call(photo('b1'), caller('ben')));
  await expect(call(photo('a6'), caller('anna'))).rejects.toMatchObject({ kind: 'RESOURCE_EXHAUSTED' });
  expect(started).toEqual(['a1', 'b1']);
  for (let next = 0; next < answers.length; next++) {
    await expect.poll(() => finish.length).toBeGreaterThan(next);
    finish[next]!();
  }
  await Promise.all(answers);
  expect(started).toEqual(['a1', 'b1', 'a2', 'a3', 'a4', 'a5']);
});
