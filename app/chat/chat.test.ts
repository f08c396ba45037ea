import { expect, it } from 'vitest';
import type { ChatMessage } from './message-record';
import { getPrivateRoomId } from './room-record';
import { countUnread } from './unread-counts';

const message = (channel: string, timestamp: number, more: Partial<ChatMessage> = {}) =>
  ({ channel, timestamp, senderEmail: 'luca@example.com', taggedUser: 'ALL', ...more }) as ChatMessage;

it("the unread count leaves out the user's own messages and those for another colleague", () => {
  const messages = [
    message('sala', 100),
    message('sala', 101),
    message('sala', 102, { senderEmail: 'anna@example.com' }),
    message('sala', 103, { taggedUser: 'luca@example.com' }),
    message('sala', 104, { taggedUser: 'anna@example.com' }),
    message('cucina', 105),
    message('generale', 99),
  ];
  const readUntil = (channel: string) => (channel === 'cucina' ? 0 : 100);
  expect(countUnread(messages, 'anna@example.com', readUntil)).toEqual({ sala: 2, cucina: 1 });
  expect(countUnread(messages.slice(0, 2), 'anna@example.com', () => 0, 'room')).toEqual({ room: 2 });
});

it('two colleagues share one private chat, whichever of them opens it', () => {
  expect(getPrivateRoomId('Luca@example.com', 'anna@example.com')).toBe('anna@example.com_luca@example.com');
  expect(getPrivateRoomId('anna@example.com', 'luca@Example.com')).toBe('anna@example.com_luca@example.com');
});
