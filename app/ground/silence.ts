/** How long the server may keep a screen waiting that this device could open by itself. */
const PATIENCE = 1000;

const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];

/**
 * Set while the server has last been waited for in vain: nobody waits as long a second time. The page itself may
 * already have waited, before the service worker took it from this device.
 */
let silent = visit !== undefined && visit.responseStart > PATIENCE;

/**
 * Takes the server's answer, or after a moment of silence the one that is kept on this device. A network that
 * drops packets still counts as online, and the client package would wait ten seconds and more for it. (Timeout, stale)
 */
export async function soon<T>(fromServer: Promise<T>, keptHere: () => Promise<T>): Promise<T> {
  let answered = false;
  const answer = fromServer.finally(() => {
    answered = true;
    silent = false;
  });
  const isHopeless = silent || !navigator.onLine;
  await Promise.race([answer, pause(isHopeless ? PATIENCE / 20 : PATIENCE)]);
  if (answered) return answer;
  silent = true;
  return Promise.race([answer, keptHere().catch(() => answer)]);
}

/** Shows what `soon` finds, and the server's answer as well when it comes later than that. */
export async function showSoon<T>(
  fromServer: Promise<T>,
  keptHere: () => Promise<T>,
  show: (found: T) => void,
) {
  const soonest = await soon(fromServer, keptHere);
  show(soonest);
  const answer = await fromServer.catch(() => soonest);
  if (answer !== soonest) show(answer);
}

export const pause = (milliseconds: number) => new Promise<void>((done) => setTimeout(done, milliseconds));

const A_LOOK = 50;

/** Waits for what comes in a moment, and says whether it is there. */
export async function isThereSoon(isThere: () => boolean, longest: number): Promise<boolean> {
  for (let waited = 0; !isThere() && waited < longest; waited += A_LOOK) await pause(A_LOOK);
  return isThere();
}

/** Why something has failed that needs the server's word: nothing has changed, or nobody can say yet. */
export class NoAnswer extends Error {
  constructor(
    readonly outcome: 'nothing changed' | 'unknown',
    /** Ends when it is known after all, and fails where nothing was saved. */
    readonly later?: Promise<unknown>,
  ) {
    super(`The server does not answer: ${outcome}.`);
  }
}

/** This device could not keep a write, as a rule because it is full: so it was never sent. */
export const isNotKept = ({ name, message }: Error) =>
  name === 'QuotaExceededError' || /^Failed to persist write|QuotaExceeded/.test(message);

/** The package gives the device some seconds to store who is signed in, which it may have slept through. */
export const isTooLate = ({ message }: Error) => message.includes('DB_TIMEOUT');

/** How long a question may take to which only the server has the answer, and a change that was sent to it. */
const LONGEST = { 'nothing changed': 6000, unknown: 12_000 };

/** Takes the server's answer, or fails when there is none within some seconds. */
export const inTime = <T>(
  answer: Promise<T>,
  outcome: NoAnswer['outcome'] = 'nothing changed',
  longest = LONGEST[outcome],
): Promise<T> =>
  Promise.race([
    answer,
    pause(navigator.onLine ? longest : 0).then(() => {
      throw new NoAnswer(outcome);
    }),
  ]);

/**
 * At its start the sign-in service asks the server about the remembered user, and would wait half a minute for a
 * silent one. Given a network error in time, it goes on with what it remembers.
 */
export async function hurry(start: () => Promise<void>) {
  const unhurried = globalThis.fetch;
  globalThis.fetch = (address, request) => {
    const answer = unhurried(address, request);
    const aboutUser = /accounts:lookup|securetoken/.test(String(address));
    return aboutUser ? soon(answer, async () => Response.error()) : answer;
  };
  await start();
  globalThis.fetch = unhurried;
}
