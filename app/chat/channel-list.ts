import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { auth } from '../ground/cloud';
import { element } from '../ground/page';
import type { Listed } from '../ground/reading';
import { state } from '../ground/state';
import { text } from '../shell/dictionary';
import { type StoreRecord, storeIcon } from '../stores/store-record';
import { getBadgeHtml, getBadgeHtmlLocali, unreadAmong, unreadIn } from './badges';
import { COMPANY_CHANNEL, channelsOf } from './channels';
import { nameAmong } from './colleagues';
import { selectChatChannel, selectPrivateChat } from './conversation';
import { chat, isOpenConversation, whenChatChanges } from './conversation-state';
import type { Place } from './message-record';
import { startNewPrivateChat } from './new-private-chat';
import { type ListedRoom, otherIn } from './room-record';
import { isOffice, registry, storeAtWork, storesOfOffice } from './stores-in-reach';

/** Redraws the list of channels. For office users, waits up to a second for the list of stores. */
export async function renderChatChannels() {
  draw();
  if (isOffice()) await registry.follow().catch(console.warn);
}

whenChatChanges(draw);
registry.whenChanged(draw);

function draw() {
  const email = auth.currentUser?.email;
  const place = element('chat-channels');
  if (!email || !place) return;
  const open = storeAtWork();
  render(
    html`
      ${state.CURRENT_USER_CHAT_GLOBAL === false ? nothing : companyChannel()}
      ${open ? ownStore(open) : nothing}
      ${isOffice() ? allStores(storesOfOffice().filter(({ id }) => id !== open)) : nothing}
      ${privateRooms(chat.MY_PRIVATE_CHATS, email)}
    `,
    place,
  );
}

function companyChannel() {
  const name = text('js_chat_aziendale');
  return entry('GLOBAL', COMPANY_CHANNEL, '🌍', name, () =>
    selectChatChannel(COMPANY_CHANNEL, `🌍 ${name}`, 'GLOBAL'),
  );
}

const ownStore = (store: string) => html`
  <h3>📍 ${text('js_chat_store_attuale')} ${store}</h3>
  ${channelsOf(state.CURRENT_LOCALE_TYPE).map(({ id, icon, name }) =>
    entry(store, id, icon, text(name), () => selectChatChannel(id, `${icon} ${text(name)}`, store)),
  )}
`;

const allStores = (stores: Listed<StoreRecord>[]) => html`
  <h3>🏢 ${text('js_chat_tutte_sedi')}</h3>
  ${repeat(
    stores,
    ({ id }) => id,
    ({ id: store, type }) => {
      const channels = channelsOf(type);
      return html`
        <details class="fold">
          <summary>${getBadgeHtmlLocali(unreadAmong(store, channels))} ${storeIcon(type)} ${store}</summary>
          ${channels.map(({ id, icon, short }) =>
            entry(store, id, icon, text(short), () =>
              selectChatChannel(id, `${storeIcon(type)} ${store} - ${text(short)}`, store),
            ),
          )}
        </details>
      `;
    },
  )}
`;

function privateRooms(rooms: ListedRoom[], email: string) {
  const colleagues = rooms.map((room) => otherIn(room, email));
  return html`
  <header class="toolbar">
    <h3 class="push">👤 ${text('js_chat_msg_privati')}</h3>
    <button type="button" class="btn btn-quiet btn-icon" aria-label=${text('js_chat_nuova_privata')} @click=${startNewPrivateChat}>+</button>
  </header>
  ${rooms.map((room) => {
    const other = otherIn(room, email);
    return entry('PRIVATE', room.id, '👤', `@${nameAmong(colleagues, other)}`, () =>
      selectPrivateChat(room.id, other),
    );
  })}
  ${rooms.length ? nothing : html`<p class="muted small">${text('js_chat_no_chat_private')}</p>`}
`;
}

function entry(place: Place, channel: string, icon: string, name: string, open: () => void) {
  const isOpen = isOpenConversation(place, channel);
  return html`
    <button type="button" class="chat-channel ${isOpen ? 'active' : ''}" aria-current=${isOpen} @click=${open}>
      <span aria-hidden="true">${icon}</span>
      <span class="push">${name}</span>
      ${getBadgeHtml(unreadIn(place, channel))}
    </button>
  `;
}
