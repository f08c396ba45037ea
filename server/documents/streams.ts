import type { Caller, Identify } from '../caller';
import type { Service } from '../http';
import { Refusal } from '../refusal';
import { channels } from './channel/channel';
import type { Channel, Stream } from './channel/session';
import type { Documents, Guard } from './model';
import { openListenStream } from './streams/listen-stream';
import { LiveTargets } from './streams/targets';
import { openWriteStream } from './streams/write-stream';

/** How often the server checks that the account may still use its stream, in ms. */
const IDENTITY_CHECK_INTERVAL = 30_000;

/** Serves `/google.firestore.v1.Firestore/Listen/channel` and `/google.firestore.v1.Firestore/Write/channel`. */
export function documentStreams({
  documents,
  guard,
  identify,
}: {
  documents: Documents;
  guard: Guard;
  identify: Identify;
}): Service {
  const live = new LiveTargets(documents);

  return channels(async (channel, url, token) => {
    const caller = await identify(token);
    if (caller?.hasRole) channel.trust();
    const stream = url.pathname.includes('/Write/')
      ? openWriteStream(channel, caller, documents)
      : openListenStream(channel, caller, { documents, guard, live });
    return caller ? endWhenIdentityChanges(caller, stream, channel, () => identify(token)) : stream;
  });
}

/**
 * Ends the stream when its token expires or the role in the account changes. The error is UNAVAILABLE, so that the
 * client reconnects. It could take another error for the answer to a write.
 */
function endWhenIdentityChanges(
  caller: Caller,
  stream: Stream,
  channel: Channel,
  identifyAgain: () => Promise<Caller | null>,
): Stream {
  const { hasRole } = caller;
  const isUnchanged = (now: Caller | null) =>
    now?.claims.role === caller.claims.role && now?.hasRole === hasRole;
  const end = () => channel.end(new Refusal('UNAVAILABLE', 'Sign in again.'));
  const timer = setInterval(() => {
    identifyAgain().then((now) => isUnchanged(now) || end(), end);
  }, IDENTITY_CHECK_INTERVAL).unref();

  return {
    receive: (message) => stream.receive(message),
    close() {
      clearInterval(timer);
      stream.close();
    },
  };
}
