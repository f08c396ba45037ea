import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { element, field, hide, show, write } from '../ground/page';
import { failIfFullAndOffline } from '../ground/writing';
import { operatorName } from '../register/register-record';
import { calendarDay, longDayText, timeText } from '../shell/dates';
import { linguaAttuale, richText, spoken, text } from '../shell/dictionary';
import { nameAmong } from './colleagues';
import { chat } from './conversation-state';
import { keepDraft, populateTagDropdown, takeDraft } from './message-form';
import { confirmMessage, followConversation, type Place, type SentMessage, TO_ALL } from './message-record';
import { readOpenConversation } from './read-marks';

/** Opens a channel of the company or of a store. */
export function selectChatChannel(channelId: string, channelName: string, targetLocale: Place) {
  open(targetLocale, channelId, channelName, text('js_chat_loading_msg'));
  populateTagDropdown();
}

/** Opens the user's private chat with a colleague. */
export function selectPrivateChat(room: string, colleague: string) {
  const colleagues = chat.MY_PRIVATE_CHATS.flatMap(({ participants }) => participants);
  open(
    'PRIVATE',
    room,
    `👤 ${text('js_chat_dm_con')} @${nameAmong(colleagues, colleague)}`,
    text('js_chat_loading_privati'),
  );
}

function open(place: Place, channel: string, title: string, loading: string) {
  keepDraft();
  chat.currentChatChannel = channel;
  chat.currentChatLocale = place;
  takeDraft();

  write('chat-conversation-title', title);
  hide('chat-start');
  show('chat-input-area');
  show('chat-tag', place !== 'PRIVATE');
  element('chat-panel')!.classList.add('chat-talks');
  readOpenConversation();
  // Focus the field, but not on a touch device: that would open the device's keyboard.
  if (matchMedia('(hover: hover)').matches) field('chat-input-text').focus();

  shown = [];
  put(html`<p class="chat-note">${loading}</p>`);
  chat.chatUnsubscribe?.();
  chat.chatUnsubscribe = followConversation(place, channel, showMessages, (error) => {
    console.warn(error);
    if (place !== 'PRIVATE') put(cannotBeRead());
  });
  scrollToEnd();
}

const put = (content: unknown) => render(content, element('chat-messages')!);

/** Scrolls to the latest message. CSS reverses the scroll direction, so the end is at 0. */
export const scrollToEnd = () => element('chat-messages')?.scrollTo(0, 0);

const cannotBeRead = () => html`
  <div class="notice bad stack" role="alert">
    <strong>⚠️ ${text('js_chat_err_index_titolo')}</strong>
    <p>${richText('js_chat_err_index_p1')}</p>
    <p>${richText('js_chat_err_index_p2')}</p>
  </div>
`;

let latest: string | undefined;
let shown: SentMessage[] = [];

/** Redraws the messages when a new day begins: yesterday's messages may now need a heading with their date. */
export const showDays = () => shown.length && showMessages(shown);

function showMessages(messages: SentMessage[]) {
  shown = messages;
  const isPrivate = chat.currentChatLocale === 'PRIVATE';
  // Scroll to a new message even if the user has scrolled up: it counts as read, so it must be visible.
  const before = latest;
  latest = messages.at(-1)?.id;
  if (latest !== before) scrollToEnd();
  if (messages.length === 0)
    return put(
      html`<p class="chat-note">${text(isPrivate ? 'js_chat_primo_msg_priv' : 'js_chat_inizia_tu')}</p>`,
    );
  put(html`
    <ol class="chat-log">
      ${repeat(
        messages,
        ({ id }) => id,
        (message, place) => html`
          ${startsDay(message, messages[place - 1]) ? html`<li class="chat-note">${dayText(message.timestamp)}</li>` : nothing}
          ${bubble(message, isPrivate)}
        `,
      )}
    </ol>
  `);
}

const startsDay = (message: SentMessage, before?: SentMessage) =>
  calendarDay(message.timestamp) !== calendarDay(before?.timestamp ?? +storeNow());

/**
 * Returns the day of a message. Adds the year unless it is the current one: last year's messages must not look recent.
 */
const dayText = (moment: number) => {
  const isOfThisYear = calendarDay(moment).slice(0, 4) === calendarDay().slice(0, 4);
  return longDayText(moment, linguaAttuale, isOfThisYear ? undefined : 'numeric');
};

function bubble(message: SentMessage, isPrivate: boolean) {
  const { id, senderEmail, senderRole, isUrgent, taggedUser, timestamp, acknowledgedBy } = message;
  const reader = auth.currentUser?.email ?? '';
  const isOwn = senderEmail === reader;
  return html`
    <li class="chat-message ${isOwn ? 'own' : ''} ${isUrgent ? 'urgent' : ''}">
      ${isOwn ? nothing : html`<strong class="chat-sender">${operatorName(senderEmail)}${isPrivate ? nothing : ` (${senderRole.toUpperCase()})`}</strong>`}
      ${isUrgent ? html`<span class="unseen">${spoken('Urgente', 'Urgent')}</span>` : nothing}
      ${isPrivate || taggedUser === TO_ALL ? nothing : html`<span class="chip ${taggedUser === reader ? 'warn' : ''}">@${operatorName(taggedUser)}</span>`}
      <p>${message.text}</p>
      ${acknowledgedBy.length ? html`<small>👀 ${isPrivate ? text('js_chat_letto') : `${text('js_chat_visto_da')} ${acknowledgedBy.map((email) => operatorName(email)).join(', ')}`}</small>` : nothing}
      <footer>
        ${isOwn || acknowledgedBy.includes(reader) ? nothing : html`<button type="button" class="btn btn-quiet" @click=${() => acknowledgeMessage(id)}>👍 ${text(isPrivate ? 'js_chat_segna_letto' : 'js_chat_visto')}</button>`}
        <time>${timeText(timestamp)}</time>
      </footer>
    </li>
  `;
}

/** Confirms that the user has read a message of the open conversation. */
export async function acknowledgeMessage(message: string, room?: string) {
  const { currentChatLocale: place, currentChatChannel: channel } = chat;
  const reader = auth.currentUser?.email;
  if (!reader || !place || !channel) return;
  try {
    await failIfFullAndOffline();
    await confirmMessage(place, room ?? channel, message, reader);
  } catch (error) {
    console.warn('Impossibile confermare lettura:', error);
  }
}
