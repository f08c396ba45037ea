import { disableNetwork, enableNetwork } from 'firebase/firestore';
import { heedTheClock } from './clock';
import { db } from './database';
import { settings } from './project';
import { askForAnswer } from './server-answer';

const WELL = 3000;
const LOST = 500;

/** Whether the server has last been looked for in vain. */
export let isServerLost = false;

/**
 * Watches the server, and tells the database when it goes and when it is back. Left alone, the package waits ten
 * seconds for a lost server before it answers from the device, and up to half a minute before it tries again.
 * `looked` hears after each look whether the server is lost. (Health check, reconnect)
 */
export function watchServer(looked: (isLost: boolean) => void) {
  let known: string | undefined;

  const look = async () => {
    const id = await answering().catch(() => undefined);
    // A server that was started again between two looks has forgotten the streams of this page.
    const broken = id === undefined || (known !== undefined && id !== known);
    if (broken && !isServerLost) await disableNetwork(db);
    if (id !== undefined && (broken || isServerLost)) await enableNetwork(db);
    isServerLost = id === undefined;
    known = id ?? known;
    looked(isServerLost);
    setTimeout(look, isServerLost ? LOST : WELL);
    if (isServerLost) heedTheClock();
  };
  look();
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
