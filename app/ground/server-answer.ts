import { hearTheHour } from './clock';

/** A server that says nothing for so long is not to be had. */
const LONGEST = 3000;

/**
 * Asks the page's own place for a sign of life, and takes the hour from it. Our own server tells its present start. Of a cloud
 * project it is enough to know that the network leads there.
 *
 * A browser opens six connections to a plain http address, and a few guests' menus in other tabs hold them all: a question
 * that waits for one of them says nothing about the server. Those without credentials have connections of their own.
 */
export async function askForAnswer(ownServer: boolean | undefined): Promise<Response> {
  const request = {
    cache: 'no-store',
    credentials: 'omit',
    signal: AbortSignal.timeout(LONGEST),
  } as const;
  const asked = Date.now();
  const answer = await (ownServer
    ? fetch('/health', request)
    : fetch('/sw.js', { ...request, method: 'HEAD' }));
  hearTheHour(answer.headers, asked);
  return answer;
}
