/** Long readings may take so many milliseconds at once; then everybody else has a turn. */
const LONGEST_TURN = 10;

let turnEnds = 0;
let waiting: Promise<void> = Promise.resolve();

/** A long reading asks for this between its steps. Of all that wait, one goes on at a time. */
export async function nextTurn(): Promise<void> {
  if (performance.now() < turnEnds) return;
  waiting = waiting.then(() => new Promise((begin) => setImmediate(begin)));
  await waiting;
  turnEnds = performance.now() + LONGEST_TURN;
}
