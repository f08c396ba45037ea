import type { Caller, Identify } from '../caller';
import type { Service } from '../http';
import { Refusal } from '../refusal';
import { channels } from './channel/channel';
import type { Channel, Stream } from './channel/session';
import type { Documents, Guard } from './model';
import { openListenStream } from './streams/listen-stream';
import { LiveTargets } from './streams/targets';
import { openWriteStream } from './streams/write-stream';

/** How often the server looks again whether the account behind a stream may still use it. */
const IDENTITY_CHECK = 30_000;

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
    return caller ? whileUnchanged(caller, stream, channel, () => identify(token)) : stream;
  });
}

/**
 * Ends the stream when its token does, when the role that the account itself carries has changed, or when the account
 * has got its role record or lost it. Whatever the reason, the client hears that the service is unavailable: it returns
 * at once with a fresh token, and learns then if there is none to be had. Any other error could be taken for the answer
 * to a write.
 */
function whileUnchanged(
  caller: Caller,
  stream: Stream,
  channel: Channel,
  identifyAgain: () => Promise<Caller | null>,
): Stream {
  const { hasRole } = caller;
  const isAsBefore = (now: Caller | null) =>
    now?.claims.role === caller.claims.role && now?.hasRole === hasRole;
  const end = () => channel.end(new Refusal('UNAVAILABLE', 'Sign in again.'));
  const timer = setInterval(() => {
    identifyAgain().then((now) => isAsBefore(now) || end(), end);
  }, IDENTITY_CHECK).unref();

  return {
    receive: (message) => stream.receive(message),
    close() {
      clearInterval(timer);
      stream.close();
    },
  };
}
