import { disableNetwork, enableNetwork } from 'firebase/firestore';
import { hearTheHour, heedTheClock } from './clock';
import { db } from './database';
import { settings } from './project';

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

/**
 * Our own server tells its present start. Of a cloud project it is enough to know that the network leads there.
 *
 * A browser opens six connections to a plain http address, and a few guests' menus in other tabs hold them all: a question
 * that waits for one of them says nothing about the server. Those without credentials have connections of their own.
 */
async function answering(): Promise<string | undefined> {
  const request = {
    cache: 'no-store',
    credentials: 'omit',
    signal: AbortSignal.timeout(WELL),
  } as const;
  const asked = Date.now();
  const answer = await (settings.own
    ? fetch('/health', request)
    : fetch('/sw.js', { ...request, method: 'HEAD' }));
  hearTheHour(answer.headers, asked);
  if (!settings.own) return 'an answer';
  return answer.ok ? answer.text() : undefined;
}

/** Asks the server for the hour, and says whether it has answered: who writes that others were late has to be sure. */
export const askTheHour = () =>
  answering().then(
    () => true,
    () => false,
  );
