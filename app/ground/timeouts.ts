/** Maximum time that a screen waits for the server before it uses the cache, in ms. */
const SERVER_TIMEOUT = 1000;

const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];

/**
 * Whether the last request timed out: then the next one waits only briefly. The request for the page itself counts as
 * the first.
 */
let isServerSilent = visit !== undefined && visit.responseStart > SERVER_TIMEOUT;

/**
 * Returns the server's answer. If that takes too long, returns the cached one, which may be outdated. If nothing is
 * cached, keeps waiting for the server. A network that drops packets still counts as online, and the package alone
 * would wait ten seconds or more.
 */
export async function withLocalFallback<T>(fromServer: Promise<T>, fromCache: () => Promise<T>): Promise<T> {
  let answered = false;
  const answer = fromServer.finally(() => {
    answered = true;
    isServerSilent = false;
  });
  const isHopeless = isServerSilent || !navigator.onLine;
  await Promise.race([answer, pause(isHopeless ? SERVER_TIMEOUT / 20 : SERVER_TIMEOUT)]);
  if (answered) return answer;
  isServerSilent = true;
  return Promise.race([answer, fromCache().catch(() => answer)]);
}

/** Shows the result of `withLocalFallback`, and the server's answer if that arrives later. */
export async function showSoon<T>(
  fromServer: Promise<T>,
  fromCache: () => Promise<T>,
  show: (found: T) => void,
) {
  const soonest = await withLocalFallback(fromServer, fromCache);
  show(soonest);
  const answer = await fromServer.catch(() => soonest);
  if (answer !== soonest) show(answer);
}

export const pause = (milliseconds: number) => new Promise<void>((done) => setTimeout(done, milliseconds));

const POLL_INTERVAL = 50;

/** Polls a condition. Returns `false` if it has not become true after `longest` ms. */
export async function isTrueWithin(isThere: () => boolean, longest: number): Promise<boolean> {
  for (let waited = 0; !isThere() && waited < longest; waited += POLL_INTERVAL) await pause(POLL_INTERVAL);
  return isThere();
}

/**
 * Thrown if the server does not answer. If the outcome is `unknown`, the server may have saved the change nevertheless.
 */
export class NoAnswer extends Error {
  constructor(
    readonly outcome: 'nothing changed' | 'unknown',
    /** Resolves if the change turns out to be saved, and rejects if not. */
    readonly later?: Promise<unknown>,
  ) {
    super(`The server does not answer: ${outcome}.`);
  }
}

/** This device could not store a write, usually because it is full. So the write was never sent. */
export const isLocalWriteError = ({ name, message }: Error) =>
  name === 'QuotaExceededError' || /^Failed to persist write|QuotaExceeded/.test(message);

/** Whether storing the sign-in took too long, as when an iPad sleeps for some seconds. A retry usually succeeds. */
export const isStorageTimeout = ({ message }: Error) => message.includes('DB_TIMEOUT');

/**
 * Timeouts in ms: the first for reads, which change nothing, and the second for changes. If a change gets no answer,
 * its outcome is unknown.
 */
const TIMEOUTS = { 'nothing changed': 6000, unknown: 12_000 };

/** Returns the server's answer, or throws `NoAnswer` after a timeout. Without a network it does not wait. */
export const inTime = <T>(
  answer: Promise<T>,
  outcome: NoAnswer['outcome'] = 'nothing changed',
  longest = TIMEOUTS[outcome],
): Promise<T> =>
  Promise.race([
    answer,
    pause(navigator.onLine ? longest : 0).then(() => {
      throw new NoAnswer(outcome);
    }),
  ]);

/**
 * At its start the sign-in service asks the server about the stored user, and would wait half a minute for a silent
 * server. So its requests fail after at most a second, and it continues with what it has stored.
 */
export async function limitSignInDelay(start: () => Promise<void>) {
  const originalFetch = globalThis.fetch;
  globalThis.fetch = (address, request) => {
    const answer = originalFetch(address, request);
    const aboutUser = /accounts:lookup|securetoken/.test(String(address));
    return aboutUser ? withLocalFallback(answer, async () => Response.error()) : answer;
  };
  await start();
  globalThis.fetch = originalFetch;
}
