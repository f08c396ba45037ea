import { isRoom, room } from './backlog';

/** Long work may take so many milliseconds at once; then everybody else has a turn. */
const LONGEST_TURN = 5;

let turnEnds = 0;
let waiting: Promise<void> = Promise.resolve();

/**
 * Long work asks for this between its steps. Of all that wait, one goes on at a time, and none while too much lies ready
 * that nobody takes.
 */
export async function nextTurn(): Promise<void> {
  if (performance.now() < turnEnds && isRoom()) return;
  waiting = waiting.then(() => new Promise<void>((begin) => setImmediate(begin))).then(room);
  await waiting;
  turnEnds = performance.now() + LONGEST_TURN;
}
