import { detectClockOffset } from './clock';

/** The server counts as lost if it does not answer within this time, in ms. */
const TIMEOUT = 3000;

/**
 * Checks whether the server answers, and updates the clock offset. Our own server returns an ID that changes when it
 * restarts.
 *
 * Other tabs may use all connections that the browser allows. Requests without credentials have connections of their
 * own, so this one still works.
 */
export async function pingServer(ownServer: boolean | undefined): Promise<Response> {
  const request = {
    cache: 'no-store',
    credentials: 'omit',
    signal: AbortSignal.timeout(TIMEOUT),
  } as const;
  const requestedAt = Date.now();
  const answer = await (ownServer
    ? fetch('/health', request)
    : fetch('/sw.js', { ...request, method: 'HEAD' }));
  detectClockOffset(answer.headers, requestedAt);
  return answer;
}
