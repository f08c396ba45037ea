import { hasRoom, waitForRoom } from './backlog';

/** How long a task may go on before others get a turn, in ms. */
const MAX_TURN_TIME = 5;

let turnEnds = 0;
let isGivingTurns = false;
const staff: (() => void)[] = [];
const strangers: (() => void)[] = [];

/**
 * Long work awaits this between its steps, so that it does not block the event loop for long. One waiting task
 * continues at a time, staff's tasks first. All tasks wait while too much data is buffered for clients.
 */
export async function nextTurn(isStranger: boolean): Promise<void> {
  if (performance.now() < turnEnds && hasRoom()) return;
  await new Promise<void>((resume) => {
    (isStranger ? strangers : staff).push(resume);
    if (!isGivingTurns) void giveTurns();
  });
}

async function giveTurns() {
  isGivingTurns = true;
  while (staff.length + strangers.length > 0) {
    await new Promise((resume) => setImmediate(resume));
    await waitForRoom();
    turnEnds = performance.now() + MAX_TURN_TIME;
    (staff.shift() ?? strangers.shift())!();
  }
  isGivingTurns = false;
}
