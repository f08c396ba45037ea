import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { allIsAnswered, arrivedBefore, untilAnswered } from './arrival';
import { NoAnswer, pause } from './silence';

// What the server says when it is asked for the record of a refused commit, one answer after the other.
const { answers } = vi.hoisted(() => ({ answers: [] as unknown[] }));
vi.mock('firebase/firestore', () => ({
  async getDocFromServer() {
    const answer = answers.shift();
    if (answer instanceof Error) throw answer;
    return { data: () => answer };
  },
}));
vi.mock('./database', () => ({ db: {} }));

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('navigator', { onLine: true });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const refusal = Object.assign(new Error('refused'), { code: 'permission-denied' });
const offline = Object.assign(new Error('offline'), { code: 'unavailable' });
const record = {} as never;

test('a refused commit counts as failed only where the server does not have its record', async () => {
  answers.push({ esito: 'ok' }, undefined, new Error('may not read'));
  expect(await arrivedBefore(record, refusal)).toEqual({ esito: 'ok' });
  await expect(arrivedBefore(record, refusal)).rejects.toBe(refusal);
  await expect(arrivedBefore(record, refusal)).rejects.toBe(refusal);
});

test.each([
  ['has it', { esito: 'ok' }],
  ['does not have it', undefined],
])('while the server cannot be asked nobody knows, and it is told later that it %s', async (_, found) => {
  answers.push(offline, offline, found);
  const error = await arrivedBefore(record, refusal).catch((error) => error as NoAnswer);
  expect(error).toBeInstanceOf(NoAnswer);
  expect(error).toMatchObject({ outcome: 'unknown' });
  const later = (error as NoAnswer).later!.catch((error) => error);
  await vi.runAllTimersAsync();
  expect(await later).toEqual(found ?? refusal);
});

test('what got no answer and never arrived is told as failed in the end, and not asked about for ever', async () => {
  answers.push(undefined, offline, undefined);
  const error = (await arrivedBefore(record, new NoAnswer('unknown')).catch((error) => error)) as NoAnswer;
  expect(error.outcome).toBe('unknown');
  const later = error.later!.catch((error) => error);
  await vi.runAllTimersAsync();
  expect(await later).toMatchObject({ outcome: 'nothing changed' });
});

test('what a full device could not keep has failed, and no server is asked for it', async () => {
  const full = Object.assign(new Error('Failed to persist write: QuotaExceededError'), {
    code: 'unavailable',
  });
  answers.push(offline);
  await expect(arrivedBefore(record, full)).rejects.toBe(full);
  expect(answers.splice(0)).toEqual([offline]);
});

test('nothing is safe while what follows on an answer still asks', async () => {
  const asks = untilAnswered(pause(1000)).then(() => untilAnswered(pause(5000)));
  let isDone = false;
  allIsAnswered().then(() => {
    isDone = true;
  });
  await vi.advanceTimersByTimeAsync(5000);
  expect(isDone).toBe(false);
  await vi.advanceTimersByTimeAsync(2000);
  expect(isDone).toBe(true);
  await asks;
});
