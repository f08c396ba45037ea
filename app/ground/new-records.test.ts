import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readIfArrived, trackAnswer, waitForAnswers } from './new-records';
import { NoAnswer, pause } from './timeouts';

// What the server answers, call by call, when it is asked for the record of a failed commit.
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

test('a refused write counts as successful only if the server already has its record', async () => {
  answers.push({ esito: 'ok' }, undefined, new Error('may not read'));
  expect(await readIfArrived(record, refusal)).toEqual({ esito: 'ok' });
  await expect(readIfArrived(record, refusal)).rejects.toBe(refusal);
  await expect(readIfArrived(record, refusal)).rejects.toBe(refusal);
});

test.each([
  ['reports the record', { esito: 'ok' }],
  ['reports that there is none', undefined],
])('a refused commit has an unknown outcome until the server %s', async (_, found) => {
  answers.push(offline, offline, found);
  const error = await readIfArrived(record, refusal).catch((error) => error as NoAnswer);
  expect(error).toBeInstanceOf(NoAnswer);
  expect(error).toMatchObject({ outcome: 'unknown' });
  const later = (error as NoAnswer).later!.catch((error) => error);
  await vi.runAllTimersAsync();
  expect(await later).toEqual(found ?? refusal);
});

test('an unanswered write is reported as failed once a second check finds no record of it', async () => {
  answers.push(undefined, offline, undefined);
  const error = (await readIfArrived(record, new NoAnswer('unknown')).catch((error) => error)) as NoAnswer;
  expect(error.outcome).toBe('unknown');
  const later = error.later!.catch((error) => error);
  await vi.runAllTimersAsync();
  expect(await later).toMatchObject({ outcome: 'nothing changed' });
});

test('if a write fails because the device is full, the server is not asked for its record', async () => {
  const full = Object.assign(new Error('Failed to persist write: QuotaExceededError'), {
    code: 'unavailable',
  });
  answers.push(offline);
  await expect(readIfArrived(record, full)).rejects.toBe(full);
  expect(answers.splice(0)).toEqual([offline]);
});

test('waitForAnswers also waits for requests that start while an answer is handled', async () => {
  const asks = trackAnswer(pause(1000)).then(() => trackAnswer(pause(5000)));
  let isDone = false;
  waitForAnswers().then(() => {
    isDone = true;
  });
  await vi.advanceTimersByTimeAsync(5000);
  expect(isDone).toBe(false);
  await vi.advanceTimersByTimeAsync(2000);
  expect(isDone).toBe(true);
  await asks;
});
