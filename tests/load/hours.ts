import type { Page } from '@playwright/test';

/** Lets a test skip time in a page. Each tracked task that becomes due runs only once. */
interface Hours {
  pass(time: number): void;
}

/**
 * Runs in the page before the page's own code. Tracks the page's `setInterval` tasks of a second or more, so that a
 * test can run them early. Requests to the server still take their real time.
 */
export function trackRepeatedTasks() {
  const repeated = new Map<number, { run: () => void; every: number; left: number }>();
  const begin = globalThis.setInterval;
  const end = globalThis.clearInterval;
  Object.assign(globalThis, {
    setInterval(run: () => void, every: number) {
      const id = begin(run, every) as unknown as number;
      if (every >= 1000) repeated.set(id, { run, every, left: every });
      return id;
    },
    clearInterval(id: number) {
      repeated.delete(id);
      end(id);
    },
    hours: {
      pass(time) {
        for (const task of repeated.values()) {
          task.left -= time;
          if (task.left > 0) continue;
          task.left = task.every;
          task.run();
        }
      },
    } satisfies Hours,
  });
}

/** Runs a page's repeated tasks that become due within `time` (ms), and sets the page's clock to `moment`. */
export async function passTime(page: Page, time: number, moment: number) {
  await page.clock.setFixedTime(moment);
  await page.evaluate((time) => (globalThis as unknown as { hours: Hours }).hours.pass(time), time);
}
