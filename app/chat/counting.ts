import { type ChatMessage, TO_ALL } from './message-record';

/**
 * How many messages of one place are unread, by channel; those of a private room are all of one. Channels without any
 * are not named.
 */
export function countUnread(
  messages: ChatMessage[],
  reader: string,
  readUntil: (channel: string) => number,
  room?: string,
): Record<string, number> {
  const counts: Record<string, number> = {};
  for (const message of messages) {
    const channel = room ?? message.channel;
    if (concerns(message, reader) && message.timestamp > readUntil(channel))
      counts[channel] = (counts[channel] ?? 0) + 1;
  }
  return counts;
}

/** Nobody has to read their own messages, nor what is meant for one colleague. */
const concerns = ({ senderEmail, taggedUser }: ChatMessage, reader: string) =>
  senderEmail !== reader && (!taggedUser || taggedUser === TO_ALL || taggedUser === reader);
