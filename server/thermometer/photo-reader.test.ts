import { Worker } from 'node:worker_threads';
import { expect, test, vi } from 'vitest';
import { openPhotoReader } from './photo-reader';

const HANGS = 0;
const BREAKS = 1;

/** A fake worker. The photo is a single byte, which tells it to hang, to fail, or to return this byte. */
const program = `
  const { parentPort } = require('node:worker_threads');
  parentPort.on('message', ([byte]) => {
    if (byte === ${HANGS}) while (true);
    if (byte === ${BREAKS}) throw new Error('broken');
    parentPort.postMessage(String(byte));
  });`;

test('a photo that blocks or breaks the thread affects no other photo', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const startWorker = vi.fn(() => new Worker(program, { eval: true }));
  const read = openPhotoReader(startWorker, 2000, 50);
  const photos = [7, HANGS, 8, BREAKS, 9].map((byte) => read(Uint8Array.of(byte)));
  expect(await Promise.all(photos)).toEqual(['7', null, '8', null, '9']);
  expect(startWorker).toHaveBeenCalledTimes(3);

  const idle = startWorker.mock.results.at(-1)!.value as Worker;
  await new Promise((ended) => idle.once('exit', ended));
  expect(await read(Uint8Array.of(5))).toBe('5');
});
