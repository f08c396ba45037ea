const REST = 3000;
const TOUCHES = ['click', 'keydown', 'scroll'];

/**
 * For work that would keep a user waiting, done piece by piece: each begins when nobody has touched the page for some
 * seconds. Who sends a form wants to see what comes of it, and ends the rest.
 */
export function restfulTurns() {
  let isFree = false;
  let free = () => {};
  const rest = () => {
    isFree = true;
    free();
  };
  let waiting = setTimeout(rest, REST);
  const beginAnew = () => {
    clearTimeout(waiting);
    isFree = false;
    waiting = setTimeout(rest, REST);
  };
  const end = () => {
    clearTimeout(waiting);
    for (const touch of TOUCHES) removeEventListener(touch, beginAnew, true);
    removeEventListener('submit', end, true);
    rest();
  };
  for (const touch of TOUCHES) addEventListener(touch, beginAnew, true);
  addEventListener('submit', end, true);
  return {
    /** Settles when the next piece may begin. One waits at a time. */
    turn: () =>
      new Promise<void>((done) => {
        free = done;
        if (isFree) done();
      }),
    end,
  };
}
