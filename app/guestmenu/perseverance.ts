import { pause } from '../ground/timeouts';

const NEXT_TRY = 3000;

/** Does again what the network has cut off: a guest in a cellar waits, and does not think of loading the page anew. */
export async function untilItWorks<T>(
  attempt: () => Promise<T>,
  failed: (error: Error) => void = console.warn,
) {
  for (;;) {
    try {
      return await attempt();
    } catch (error) {
      failed(error as Error);
      await pause(NEXT_TRY);
    }
  }
}
