import { pause } from '../ground/timeouts';

const RETRY_DELAY = 3000;

/** Repeats an attempt until it succeeds: without a network, guests only wait, and do not reload the page. */
export async function retryUntilSuccess<T>(
  attempt: () => Promise<T>,
  failed: (error: Error) => void = console.warn,
) {
  for (;;) {
    try {
      return await attempt();
    } catch (error) {
      failed(error as Error);
      await pause(RETRY_DELAY);
    }
  }
}
