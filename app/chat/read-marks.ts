import { isInFuture, storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { isDisplayed } from '../ground/page';
import { chat, chatChanged } from './conversation-state';
import type { Place } from './message-record';

/** Until when the user has read each channel. Every device has marks of its own: what is read there is read there alone. */

const keyOf = (place: Place, channel: string) => {
  const user = auth.currentUser?.uid;
  return place === 'PRIVATE' ? `zelu_read_priv_${user}_${channel}` : `zelu_read_${user}_${place}_${channel}`;
};

/**
 * Epoch milliseconds; 0 where nothing has been read yet. A mark of a time to come was made while a clock was wrong: all that
 * is written until then would pass for read.
 */
export function readUntil(place: Place, channel: string) {
  const mark = Number.parseInt(localStorage.getItem(keyOf(place, channel)) ?? '', 10) || 0;
  return isInFuture(mark) ? 0 : mark;
}

export const markAsRead = (place: Place, channel: string) =>
  localStorage.setItem(keyOf(place, channel), String(+storeNow()));

/** Whether somebody has the open conversation before their eyes: on a phone the list of channels may stand in its place. */
export const isInSight = () => isDisplayed('chat-messages');

/** Notes that the open conversation has been read to its end. */
export function readOpenConversation() {
  const { currentChatLocale: place, currentChatChannel: channel } = chat;
  if (!place || !channel) return;
  markAsRead(place, channel);
  chat.CHAT_UNREAD_COUNTS[place] = { ...chat.CHAT_UNREAD_COUNTS[place], [channel]: 0 };
  chatChanged();
}
