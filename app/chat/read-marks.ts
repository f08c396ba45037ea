import { isInFuture, storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { isDisplayed } from '../ground/page';
import { chat, chatChanged } from './conversation-state';
import type { Place } from './message-record';

/** Key in `localStorage` of the time when the user last read a channel. Other devices do not get this time. */

const keyOf = (place: Place, channel: string) => {
  const user = auth.currentUser?.uid;
  return place === 'PRIVATE' ? `zelu_read_priv_${user}_${channel}` : `zelu_read_${user}_${place}_${channel}`;
};

/**
 * Returns when the user last read a channel on this device, in epoch ms, or 0. Ignores a time in the future, which a
 * wrong clock has set: all messages until then would count as read.
 */
export function readUntil(place: Place, channel: string) {
  const mark = Number.parseInt(localStorage.getItem(keyOf(place, channel)) ?? '', 10) || 0;
  return isInFuture(mark) ? 0 : mark;
}

export const markAsRead = (place: Place, channel: string) =>
  localStorage.setItem(keyOf(place, channel), String(+storeNow()));

/** Whether the open conversation is visible. On a phone, the list of channels may be shown instead. */
export const isInSight = () => isDisplayed('chat-messages');

/** Marks the open conversation as read. */
export function readOpenConversation() {
  const { currentChatLocale: place, currentChatChannel: channel } = chat;
  if (!place || !channel) return;
  markAsRead(place, channel);
  chat.CHAT_UNREAD_COUNTS[place] = { ...chat.CHAT_UNREAD_COUNTS[place], [channel]: 0 };
  chatChanged();
}
