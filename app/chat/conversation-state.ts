import type { Place } from './message-record';
import type { ListedRoom } from './room-record';

/** The chat's state while the page is open. It belongs to the user, so it stays when the store changes. */
export const chat = {
  /** The ID of the open channel or private chat. */
  currentChatChannel: null as string | null,
  currentChatLocale: null as Place | null,
  /** Stops the listener for the open conversation. */
  chatUnsubscribe: null as (() => void) | null,
  /** Stops the listener for the user's role. */
  unsubMyPermissions: null as (() => void) | null,
  /** The role that is shown with the user's new messages. `null` stands for `CURRENT_ROLE`. */
  senderRole: null as string | null,
  /** Number of unread messages in each channel, by place (company, private or store). */
  CHAT_UNREAD_COUNTS: {} as Record<string, Record<string, number>>,
  MY_PRIVATE_CHATS: [] as ListedRoom[],
};

export const isOpenConversation = (place: Place, channel: string) =>
  chat.currentChatLocale === place && chat.currentChatChannel === channel;

const listeners: (() => void)[] = [];

/** Calls `show` when the open conversation, the unread counts or the list of private chats changes. */
export const whenChatChanges = (show: () => void) => void listeners.push(show);

export const chatChanged = () => {
  for (const show of listeners) show();
};
