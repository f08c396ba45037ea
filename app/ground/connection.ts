import { disableNetwork, enableNetwork } from 'firebase/firestore';
import { heedTheClock } from './clock';
import { db } from './database';
import { settings } from './project';
import { askForAnswer } from './server-answer';

const WELL = 3000;
const LOST = 500;

/** Whether the server has last been looked for in vain. */
export let isServerLost = false;

export const isServerThere = () => navigator.onLine && !isServerLost;

/** When it was found again after that, as this page counts its milliseconds. */
let foundAgain = Number.NEGATIVE_INFINITY;

/** After a power cut, a tablet takes so long to find its network again. */
const OTHERS_RETURN = 60_000;

/**
 * Whether others may only be sending now what they have recorded without the server. What it is known to lack `since` a
 * moment of this page waits for them once, not again after each drop of a weak network.
 */
export const areOthersSending = (since: number) =>
  isServerLost || performance.now() - Math.min(foundAgain, since) < OTHERS_RETURN;

/**
 * Watches the server, and tells the database when it goes and when it is back. Left alone, the package waits ten
 * seconds for a lost server before it answers from the device, and up to half a minute before it tries again.
 * `looked` hears after each look whether the server is lost. (Health check, reconnect)
 */
export function watchServer(looked: (isLost: boolean) => void) {
  lookAfterStandstill();
  let known: string | undefined;

  const look = async () => {
    const id = await answering().catch(() => undefined);
    // A server that was started again between two looks has forgotten the streams of this page.
    const broken = id === undefined || (known !== undefined && id !== known);
    if (broken && !isServerLost) await disableNetwork(db);
    if (id !== undefined && (broken || isServerLost)) {
      foundAgain = performance.now();
      await enableNetwork(db);
    }
    isServerLost = id === undefined;
    known = id ?? known;
    looked(isServerLost);
    setTimeout(look, isServerLost ? LOST : WELL);
    if (isServerLost) heedTheClock();
  };
  look();
}

/** A tab that does nothing for so long loses its place to another one. */
const LEASE = 5000;

/**
 * One tab hears the server for all tabs of a browser. While it stands still, as behind a print preview, another one takes its
 * place. With that one gone, the package takes the place back and never shows what the other has heard, unless it looks first
 * whose place it is, as it does when a page comes into view.
 */
function lookAfterStandstill() {
  let alive = performance.now();
  const look = () => {
    const stoodStill = performance.now() - alive > LEASE;
    alive = performance.now();
    if (stoodStill) document.dispatchEvent(new Event('visibilitychange'));
  };
  setInterval(look, 1000);
  // What the other tabs have stored is heard before any timer runs.
  addEventListener('storage', look, { capture: true });
}

/** What the server says of its present start. */
async function answering(): Promise<string | undefined> {
  const answer = await askForAnswer(settings.own);
  if (!settings.own) return 'an answer';
  return answer.ok ? answer.text() : undefined;
}

/** Asks the server for the hour, and says whether it has answered: who writes that others were late has to be sure. */
export const askTheHour = () =>
  answering().then(
    () => true,
    () => false,
  );
