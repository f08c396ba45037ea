import type { Caller } from '../../caller';
import { Refusal } from '../../refusal';
import type { Channel, Stream } from '../channel/session';
import type { Documents } from '../model';
import { asObject } from '../values/parse-value';
import { timeText } from '../values/times';

/** The client expects a token with each answer and returns it with its next writes. Any text would do. */
const STREAM_TOKEN = Buffer.from('writes').toString('base64');

/**
 * Handles the writes of one page, batch by batch. A refused batch ends the stream, and the page sends the later ones
 * again.
 */
export function openWriteStream(channel: Channel, caller: Caller | null, documents: Documents): Stream {
  let greeted = false;

  return {
    async receive(message) {
      const { writes = [] } = asObject(message);
      if (!Array.isArray(writes)) throw new Refusal('INVALID_ARGUMENT', 'The writes are not a list.');
      if (!greeted) {
        greeted = true;
        channel.send(JSON.stringify({ streamId: 'writes', streamToken: STREAM_TOKEN }));
        return;
      }
      const { time, writeResults } = writes.length
        ? await documents.commit(caller, writes)
        : { time: documents.timeOfAnswer(), writeResults: [] };
      channel.send(JSON.stringify({ streamToken: STREAM_TOKEN, writeResults, commitTime: timeText(time) }));
    },
    close() {},
  };
}
