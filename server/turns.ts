import { isRoom, room } from './backlog';

/** Long work may take so many milliseconds at once; then everybody else has a turn. */
const LONGEST_TURN = 5;

let turnEnds = 0;
let isGivingTurns = false;
const staff: (() => void)[] = [];
const strangers: (() => void)[] = [];

/**
 * Long work asks for this between its steps. Of all that wait, one goes on at a time, the staff's first, and none while
 * too much lies ready that nobody takes. (So the event loop is never blocked.)
 */
export async function nextTurn(isStranger: boolean): Promise<void> {
  if (performance.now() < turnEnds && isRoom()) return;
  await new Promise<void>((begin) => {
    (isStranger ? strangers : staff).push(begin);
    if (!isGivingTurns) void giveTurns();
  });
}

async function giveTurns() {
  isGivingTurns = true;
  while (staff.length + strangers.length > 0) {
    await new Promise((begin) => setImmediate(begin));
    await room();
    turnEnds = performance.now() + LONGEST_TURN;
    (staff.shift() ?? strangers.shift())!();
  }
  isGivingTurns = false;
}
