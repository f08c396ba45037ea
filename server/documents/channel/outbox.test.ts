import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HttpResponse } from '../../http';
import { Outbox, TICK } from './outbox';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A client's open answer; `takes` says whether the network still accepts anything. */
function reader(takes: boolean) {
  const written: string[] = [];
  const response = Object.assign(new EventEmitter(), {
    writeHead: () => {},
    write: (text: string) => written.push(text) > 0 && takes,
    end: () => {},
  });
  return { written, response: response as unknown as HttpResponse };
}

/** How many seconds the client is waited for. */
function patience(outbox: Outbox): number {
  for (let seconds = 0; seconds < 600; seconds += TICK / 1000) {
    if (!outbox.tick()) return seconds;
    vi.advanceTimersByTime(TICK);
  }
  return Number.POSITIVE_INFINITY;
}

test('a client that takes nothing is given up after a minute, a quiet one never', () => {
  expect(patience(new Outbox(() => {}))).toBe(60);

  const quiet = reader(true);
  const kept = new Outbox(() => {});
  kept.writeTo(quiet.response, false);
  expect(patience(kept)).toBe(Number.POSITIVE_INFINITY);
  // It gives up itself when it hears nothing for 22 seconds.
  expect(quiet.written.length).toBeGreaterThan(600 / 22);

  const stuck = new Outbox(() => {});
  stuck.writeTo(reader(false).response, false);
  expect(patience(stuck)).toBe(60);
});

test('a crowd that follows the same document keeps neither the staff nor anything else waiting', async () => {
  vi.useRealTimers();
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  const order: string[] = [];
  const client = (name: string) => {
    const outbox = new Outbox(() => {});
    const { response } = reader(true);
    outbox.writeTo(response, false);
    const write = () => {
      order.push(name);
      now += 2;
      return true;
    };
    Object.assign(response, { write });
    return outbox;
  };
  const crowd = Array.from({ length: 50 }, () => client('guest'));
  const waiter = client('waiter');
  waiter.isOfStaff = true;
  const somethingElse = () => new Promise((done) => setImmediate(done));
  await somethingElse();

  for (const outbox of [...crowd, waiter]) outbox.send('"news"');
  await somethingElse();
  expect(order).toEqual(['waiter', 'guest', 'guest']);
  for (let turn = 0; turn < 20; turn++) await somethingElse();
  expect(order).toHaveLength(51);
  vi.restoreAllMocks();
});

test('no more is prepared for a client than it takes', async () => {
  const outbox = new Outbox(() => {});
  outbox.send(`"${'x'.repeat(9_000_000)}"`);
  const room = vi.fn();
  void outbox.room().then(room);
  await vi.advanceTimersByTimeAsync(1000);
  expect(room).not.toHaveBeenCalled();
  outbox.confirm(1);
  await vi.advanceTimersByTimeAsync(0);
  expect(room).toHaveBeenCalled();
});
