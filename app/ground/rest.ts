const REST = 6000;
const TOUCHES = ['click', 'keydown', 'scroll'];

/**
 * Settles when nobody has touched the page for some seconds: the moment for work that would keep its user waiting. Who
 * sends a form wants to see what comes of it, and ends the rest.
 */
export const whenAtRest = () =>
  new Promise<void>((done) => {
    const end = () => {
      clearTimeout(waiting);
      for (const touch of TOUCHES) removeEventListener(touch, beginAnew, true);
      removeEventListener('submit', end, true);
      done();
    };
    let waiting = setTimeout(end, REST);
    const beginAnew = () => {
      clearTimeout(waiting);
      waiting = setTimeout(end, REST);
    };
    for (const touch of TOUCHES) addEventListener(touch, beginAnew, true);
    addEventListener('submit', end, true);
  });
