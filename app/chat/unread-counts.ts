import { type ChatMessage, TO_ALL } from './message-record';

/**
 * Counts unread messages by channel. A private `room` counts as one channel. Channels without unread messages are left
 * out.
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

/** Whether a message is meant for this reader: not their own, and not for another colleague. */
const concerns = ({ senderEmail, taggedUser }: ChatMessage, reader: string) =>
  senderEmail !== reader && (!taggedUser || taggedUser === TO_ALL || taggedUser === reader);
