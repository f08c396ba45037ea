import { expect, test, vi } from 'vitest';
import { locked, unlock } from './locked';

test('a form with two saves in progress stays locked until the second record is saved', async () => {
  vi.stubGlobal('document', { activeElement: null });
  const form = { inert: false, contains: () => false } as unknown as HTMLElement;
  const isSafe: (() => void)[] = [];
  const save = () => locked(form, () => new Promise<void>((done) => isSafe.push(done)));
  const first = save();
  unlock(form);
  const second = save();
  isSafe[0]!();
  await first;
  expect(form.inert).toBe(true);
  isSafe[1]!();
  await second;
  expect(form.inert).toBe(false);
});
