import { pause } from '../ground/timeouts';

const RETRY_DELAY = 3000;

/**
 * Calls `attempt` until it succeeds, with a pause after each failure. So a guest without a network only has to wait,
 * and need not reload the page.
 */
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
