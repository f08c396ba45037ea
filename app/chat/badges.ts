import { html, nothing } from 'lit-html';
import { show, write } from '../ground/page';
import type { Channel } from './channels';
import { chat } from './conversation-state';
import type { Place } from './message-record';

export const unreadIn = (place: Place, channel: string) => chat.CHAT_UNREAD_COUNTS[place]?.[channel] ?? 0;

export const unreadAmong = (store: string, channels: Channel[]) =>
  channels.reduce((sum, { id }) => sum + unreadIn(store, id), 0);

/** Updates the number of all unread messages on the chat's button, and on the button back to the channels. */
export function updateGlobalBadge() {
  const total = Object.values(chat.CHAT_UNREAD_COUNTS)
    .flatMap((channels) => Object.values(channels))
    .reduce((sum, count) => sum + count, 0);
  for (const badge of ['chat-badge', 'chat-badge-back']) {
    write(badge, String(total));
    show(badge, total > 0);
  }
}

/** The number of unread messages in a channel or private chat, at the end of its row. */
export const getBadgeHtml = (count: number) =>
  count > 0 ? html`<span class="badge">${count}</span>` : nothing;

/** The number of unread messages in a store, at the start of its heading in the list of all stores. */
export const getBadgeHtmlLocali = getBadgeHtml;
