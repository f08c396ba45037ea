import { existsSync, mkdirSync, rmSync, statSync, utimesSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';

// Two commands that install or build at once would delete each other's packages. A folder, the sign, tells that one of
// them is at work.

/** What Ctrl+C, `kill` and a closed terminal send. */
const STOPS = ['SIGINT', 'SIGTERM', 'SIGHUP'];

/** How long a sign stays that nobody renews, in ms. A power cut leaves such a sign. */
const LEFT_BEHIND = 10_000;

/** Waits until no other command is at work, and returns a function that lets the next one begin. */
export async function takeTurn(/** @type {string} */ sign) {
  for (let [seen, since] = [-1, 0]; !hangUp(sign); await sleep(500)) {
    if (seen < 0) console.log('Another command is installing or building here. Waiting for it...');
    // Do not compare the sign's time with the clock, which may be set meanwhile.
    const renewed = statSync(sign, { throwIfNoEntry: false })?.mtimeMs ?? 0;
    if (renewed !== seen) [seen, since] = [renewed, performance.now()];
    else if (performance.now() - since > LEFT_BEHIND) takeDown(sign);
  }
  const renewal = setInterval(() => existsSync(sign) && utimesSync(sign, new Date(), new Date()), 1000);
  const leave = () => takeDown(sign);
  const quit = () => process.exit(1);
  process.on('exit', leave);
  for (const stop of STOPS) process.on(stop, quit);
  return () => {
    clearInterval(renewal);
    leave();
    process.off('exit', leave);
    for (const stop of STOPS) process.off(stop, quit);
  };
}

/** Returns whether this command may begin: only one of all that try can make the folder. */
function hangUp(/** @type {string} */ sign) {
  try {
    mkdirSync(sign);
    return true;
  } catch (error) {
    const { code, message } = /** @type {NodeJS.ErrnoException} */ (error);
    if (code === 'EEXIST') return false;
    console.error(`\nThis user may not install or build here: ${message}`);
    process.exit(1);
  }
}

const takeDown = (/** @type {string} */ sign) => rmSync(sign, { recursive: true, force: true });
