import { once } from 'node:events';
import type { Worker } from 'node:worker_threads';

const READ_TIMEOUT = 10_000;
const IDLE_TIMEOUT = 60_000;

/** Reads the number on a display in a photo. Null if there is none, if it is uncertain, or if reading fails. */
export type ReadPhoto = (photo: Uint8Array) => Promise<string | null>;

/**
 * Reads photos one after the other in another thread, so that the server goes on answering. The thread starts when
 * needed, and ends when it is idle, too slow or broken.
 */
export function openPhotoReader(
  startWorker: () => Worker,
  timeout = READ_TIMEOUT,
  idleTimeout = IDLE_TIMEOUT,
): ReadPhoto {
  let worker: Worker | undefined;
  let idleTimer: NodeJS.Timeout | undefined;
  let last: Promise<unknown> = Promise.resolve();

  const end = () => {
    void worker?.terminate();
    worker = undefined;
  };

  const read: ReadPhoto = async (photo) => {
    clearTimeout(idleTimer);
    try {
      worker ??= startWorker();
      worker.postMessage(photo);
      const [number] = await once(worker, 'message', { signal: AbortSignal.timeout(timeout) });
      idleTimer = setTimeout(end, idleTimeout).unref();
      return number;
    } catch (error) {
      console.error('A photo could not be read:', error);
      end();
      return null;
    }
  };

  return (photo) => {
    const answer = last.then(() => read(photo));
    last = answer;
    return answer;
  };
}
