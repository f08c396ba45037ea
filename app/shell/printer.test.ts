/*
 * Checks the order, the pauses and the error handling of print jobs against a fake Android bridge.
 * The fake writes each step to `seen`, which the tests compare with the expected sequence. Time is
 * simulated, so timeouts of seconds or minutes pass at once and can be checked to the millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { asBase64, sendToPrinter } from './printer';

/** A fake printer that logs what happens to it. */
let seen: string[] = [];
const printer = {
  connect: vi.fn(async (address: string, port: number) => {
    seen.push(`open ${address}:${port}`);
    // The address serves as the connection, so that `close` entries tell which printer was
    // disconnected.
    return address;
  }),
  send: vi.fn(
    async (_: unknown, data: string, encoding: string) => void seen.push(`${encoding} ${atob(data)}`),
  ),
  disconnect: vi.fn(async (connection: unknown) => void seen.push(`close ${connection}`)),
};

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('androidShell', { sockets: printer });
  seen = [];
});
afterEach(async () => {
  // Runs the pauses and timeouts that are still pending. The queues outlast a test, and a pause
  // left on the simulated clock would never end once the real timers are back.
  await vi.runAllTimersAsync();
  vi.useRealTimers();
});

const ticket = (words: string) => asBase64(new TextEncoder().encode(words));

test('a printer gets its jobs one after the other, with a pause between them', async () => {
  // The spaces are trimmed, so both jobs join the same queue.
  const first = sendToPrinter(' 10.0.0.7 ', ticket('one'));
  const second = sendToPrinter('10.0.0.7', ticket('two'));
  await first;
  // The second job may start 300 ms after the first has ended: at 299 ms, nothing more has been
  // logged.
  await vi.advanceTimersByTimeAsync(299);
  expect(seen).toEqual(['open 10.0.0.7:9100', 'BASE64 one', 'close 10.0.0.7']);
  await vi.advanceTimersByTimeAsync(1);
  await second;
  expect(seen.slice(3)).toEqual(['open 10.0.0.7:9100', 'BASE64 two', 'close 10.0.0.7']);
});

test('a printer that is busy with labels does not delay tickets for the kitchen', async () => {
  // One minute is within the 180 s allowed for sending, so the label job still succeeds in the
  // end.
  printer.send.mockImplementationOnce(() => new Promise((taken) => setTimeout(taken, 60_000)));
  const labels = sendToPrinter('labels', ticket('150 labels'));
  await sendToPrinter('kitchen', ticket('a ticket'));
  expect(seen).toContain('close kitchen');
  expect(seen).not.toContain('close labels');
  await vi.advanceTimersByTimeAsync(60_000);
  await labels;
});

test('if a printer does not connect within 4 s, its job fails, and other printers still print', async () => {
  let answer = (_: string) => {};
  printer.connect.mockReturnValueOnce(new Promise<string>((given) => (answer = given)));
  // The expectation is attached before the clock moves. Otherwise the job would reject at 4000 ms
  // with nobody handling it.
  const lost = expect(sendToPrinter('silent', ticket('lost'))).rejects.toThrow('4 s');
  const next = sendToPrinter('ready', ticket('next'));
  await vi.advanceTimersByTimeAsync(4300);
  await lost;
  await next;
  // The connection opens after its job has failed, and must still be closed. This replaced
  // `connect` logs nothing, so `seen` has no `open silent`.
  answer('silent');
  await vi.runAllTimersAsync();
  expect(seen).toEqual(['open ready:9100', 'BASE64 next', 'close ready', 'close silent']);
});

test('the connection is closed if the printer refuses a job', async () => {
  printer.send.mockRejectedValueOnce(new Error('out of paper'));
  await expect(sendToPrinter('full', ticket('x'))).rejects.toThrow('out of paper');
  expect(seen).toEqual(['open full:9100', 'close full']);
});

test('a job has succeeded even if the printer closes the connection first', async () => {
  printer.disconnect.mockRejectedValueOnce(new Error('not connected'));
  await sendToPrinter('hasty', ticket('x'));
  expect(seen).toEqual(['open hasty:9100', 'BASE64 x']);
});
