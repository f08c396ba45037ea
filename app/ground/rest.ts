const REST = 6000;
/** Whoever never rests hears of what others change nevertheless. */
const LONGEST = 60_000;
const TOUCHES = ['click', 'keydown', 'scroll'];

const resting = new Set<() => void>();

/** Settles when nobody has touched the page for some seconds: the moment for work that would keep its user waiting. */
export const whenAtRest = () =>
  new Promise<void>((done) => {
    const end = () => {
      clearTimeout(waiting);
      clearTimeout(longest);
      for (const touch of TOUCHES) removeEventListener(touch, beginAnew, true);
      resting.delete(end);
      done();
    };
    const longest = setTimeout(end, LONGEST);
    let waiting = setTimeout(end, REST);
    const beginAnew = () => {
      clearTimeout(waiting);
      waiting = setTimeout(end, REST);
    };
    for (const touch of TOUCHES) addEventListener(touch, beginAnew, true);
    resting.add(end);
  });

/** Does at once what has waited for a rest. */
export function endRest() {
  for (const end of resting) end();
}
