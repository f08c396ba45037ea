import { once } from 'node:events';
import type { Worker } from 'node:worker_threads';

const LONGEST = 10_000;
const IDLE = 60_000;

/** Reads the number on the display that a photo shows; null when there is none, or none that is certain. */
export type ReadPhoto = (photo: Uint8Array) => Promise<string | null>;

/**
 * Reads photos one after the other in a thread of its own, so that the server goes on answering everybody else. The
 * thread is started when it is needed and ended when it is idle, takes too long or breaks.
 */
export function openPhotoReader(startWorker: () => Worker, longest = LONGEST, idle = IDLE): ReadPhoto {
  let worker: Worker | undefined;
  let resting: NodeJS.Timeout | undefined;
  let last: Promise<unknown> = Promise.resolve();

  const end = () => {
    void worker?.terminate();
    worker = undefined;
  };

  const read: ReadPhoto = async (photo) => {
    clearTimeout(resting);
    try {
      worker ??= startWorker();
      worker.postMessage(photo);
      const [number] = await once(worker, 'message', { signal: AbortSignal.timeout(longest) });
      resting = setTimeout(end, idle).unref();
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
