import { isInFuture, storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { isDisplayed } from '../ground/page';
import { chat, chatChanged } from './conversation-state';
import type { Place } from './message-record';

/** When the user last read each channel. The marks are stored per device, and are not shared with others. */

const keyOf = (place: Place, channel: string) => {
  const user = auth.currentUser?.uid;
  return place === 'PRIVATE' ? `zelu_read_priv_${user}_${channel}` : `zelu_read_${user}_${place}_${channel}`;
};

/**
 * In epoch ms, or 0 if nothing was read yet. A mark in the future comes from a wrong clock, and is ignored: otherwise
 * all messages until then would count as read.
 */
export function readUntil(place: Place, channel: string) {
  const mark = Number.parseInt(localStorage.getItem(keyOf(place, channel)) ?? '', 10) || 0;
  return isInFuture(mark) ? 0 : mark;
}

export const markAsRead = (place: Place, channel: string) =>
  localStorage.setItem(keyOf(place, channel), String(+storeNow()));

/** Whether the open conversation is visible: on a phone, the list of channels can replace it. */
export const isInSight = () => isDisplayed('chat-messages');

/** Marks the open conversation as read. */
export function readOpenConversation() {
  const { currentChatLocale: place, currentChatChannel: channel } = chat;
  if (!place || !channel) return;
  markAsRead(place, channel);
  chat.CHAT_UNREAD_COUNTS[place] = { ...chat.CHAT_UNREAD_COUNTS[place], [channel]: 0 };
  chatChanged();
}
