/** The user counts as idle after this time without a click, a key or scrolling, in ms. */
const IDLE_TIME = 6000;
/** Maximum time to wait for a pause of the user, in ms. After that, the work starts anyway. */
const MAX_WAIT = 60_000;
const USER_EVENTS = ['click', 'keydown', 'scroll'];

const idleWaits = new Set<() => void>();

/**
 * For work that makes the page slow: resolves once the user has paused for some seconds, or after a minute at the
 * latest.
 */
export const whenIdle = () =>
  new Promise<void>((done) => {
    const end = () => {
      clearTimeout(idleTimer);
      clearTimeout(maxTimer);
      for (const touch of USER_EVENTS) removeEventListener(touch, restartTimer, true);
      idleWaits.delete(end);
      done();
    };
    const maxTimer = setTimeout(end, MAX_WAIT);
    let idleTimer = setTimeout(end, IDLE_TIME);
    const restartTimer = () => {
      clearTimeout(idleTimer);
      idleTimer = setTimeout(end, IDLE_TIME);
    };
    for (const touch of USER_EVENTS) addEventListener(touch, restartTimer, true);
    idleWaits.add(end);
  });

/** Ends all waits of `whenIdle`, so that their work starts immediately. */
export function endIdleWait() {
  for (const end of idleWaits) end();
}
