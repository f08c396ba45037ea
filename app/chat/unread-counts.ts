import { type ChatMessage, TO_ALL } from './message-record';

/**
 * Counts unread messages by channel, and leaves out channels without any. A private chat, whose ID is given as `room`,
 * counts as one channel.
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

/**
 * Whether a message can count as unread for the user `reader`: not if they wrote it, or if it is for another colleague.
 */
const concerns = ({ senderEmail, taggedUser }: ChatMessage, reader: string) =>
  senderEmail !== reader && (!taggedUser || taggedUser === TO_ALL || taggedUser === reader);
