/*
 * Checks when an `Outbox` gives up on its client, how it shares time among many clients, and when
 * it makes a sender wait. The fake responses never emit `drain`, so a blocked one stays blocked.
 * Fake timers drive the first and last test, while the second needs real event loop turns and
 * moves the clock by hand.
 */
import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HttpResponse } from '../../http';
import { Outbox, TICK_INTERVAL } from './outbox';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A fake response to a client. If `takes` is false, the network accepts no more data. */
function reader(takes: boolean) {
  const written: string[] = [];
  const response = Object.assign(new EventEmitter(), {
    writeHead: () => {},
    write: (text: string) => written.push(text) > 0 && takes,
    end: () => {},
  });
  return { written, response: response as unknown as HttpResponse };
}

/** Time until the server drops the client, in s. */
function secondsUntilDropped(outbox: Outbox): number {
  for (let seconds = 0; seconds < 600; seconds += TICK_INTERVAL / 1000) {
    if (!outbox.tick()) return seconds;
    vi.advanceTimersByTime(TICK_INTERVAL);
  }
  return Number.POSITIVE_INFINITY;
}

test('a client that stops reading is dropped after a minute, but an idle client is kept', () => {
  expect(secondsUntilDropped(new Outbox(() => {}))).toBe(60);

  const quiet = reader(true);
  const kept = new Outbox(() => {});
  kept.writeTo(quiet.response, false);
  expect(secondsUntilDropped(kept)).toBe(Number.POSITIVE_INFINITY);
  // The client gives up after 22.5 seconds without a message.
  expect(quiet.written.length).toBeGreaterThan(600 / 22);

  // `tick` treats a blocked reader like a missing one: `#lastRead` stays at the time of creation,
  // so the check fails once 60,000 ms have passed.
  const stuck = new Outbox(() => {});
  stuck.writeTo(reader(false).response, false);
  expect(secondsUntilDropped(stuck)).toBe(60);
});

test('many guests who listen to one document delay neither staff nor other work', async () => {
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
  // `writeTo` has queued a first message for each outbox, the waiter's among the guests' because
  // `isOfStaff` was set later. This turn empties that queue.
  await somethingElse();

  for (const outbox of [...crowd, waiter]) outbox.send('"news"');
  await somethingElse();
  // The clock reads 0, 2 and 4 before the three writes, then 6, which exceeds the 5 ms of a turn.
  // The waiter comes first although its message was sent last.
  expect(order).toEqual(['waiter', 'guest', 'guest']);
  // The other 48 guests need 16 more turns, at three writes each.
  for (let turn = 0; turn < 20; turn++) await somethingElse();
  expect(order).toHaveLength(51);
  vi.restoreAllMocks();
});

test('with 9 MB unread, the server prepares no more messages until the client has read them', async () => {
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
