import type { Place } from './message-record';
import type { ListedRoom } from './room-record';

/** What the chat knows while the page is open. It belongs to the user and not to a store, so no store takes it along. */
export const chat = {
  /** The conversation that is open; in a private room its identifier. */
  currentChatChannel: null as string | null,
  currentChatLocale: null as Place | null,
  /** Stops following the open conversation. */
  chatUnsubscribe: null as (() => void) | null,
  /** Stops following what the user may do. */
  unsubMyPermissions: null as (() => void) | null,
  /** The user's role as the server has it now, which a message names; the technician speaks in that of others. */
  senderRole: null as string | null,
  /** How many messages are unread, by place and channel. */
  CHAT_UNREAD_COUNTS: {} as Record<string, Record<string, number>>,
  MY_PRIVATE_CHATS: [] as ListedRoom[],
};

export const isOpenConversation = (place: Place, channel: string) =>
  chat.currentChatLocale === place && chat.currentChatChannel === channel;

const readers: (() => void)[] = [];

/** Lets a part of the screen follow the open conversation, the unread counts and the rooms. */
export const whenChatChanges = (show: () => void) => void readers.push(show);

export const chatChanged = () => {
  for (const show of readers) show();
};
