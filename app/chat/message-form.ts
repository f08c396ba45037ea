import { html } from 'lit-html';
import { storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { isInMemory } from '../ground/full-device';
import { latestOnly } from '../ground/latest';
import { element, field, isDisplayed, refill } from '../ground/page';
import { may } from '../ground/rights';
import { state } from '../ground/state';
import { failIfFullAndOffline, isSaved } from '../ground/writing';
import { isOutcomeUnknown, reasonOf, showCustomAlert, showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { assignedStores, mayEnter, type RoleRecord } from '../shell/role-record';
import { readColleagues } from './colleagues';
import { chat, isOpenConversation } from './conversation-state';
import { type ChatMessage, postMessage, TO_ALL } from './message-record';
import { isInSight, markAsRead } from './read-marks';

/** Unsent texts, by conversation: a text must not stay in the field when the user opens another conversation. */
const drafts = new Map<string, string>();

const draftKey = (place = chat.currentChatLocale, channel = chat.currentChatChannel) => `${place}/${channel}`;

export const keepDraft = () => void drafts.set(draftKey(), field('chat-input-text').value);

export function takeDraft() {
  field('chat-input-text').value = drafts.get(draftKey()) ?? '';
  drafts.delete(draftKey());
  setUrgent(false);
}

const isUrgent = () => element('chat-urgent')!.ariaPressed === 'true';

const setUrgent = (urgent: boolean) => {
  element('chat-urgent')!.ariaPressed = String(urgent);
};

export const toggleUrgent = () => setUrgent(!isUrgent());

const nextFilling = latestOnly();

/** Lists the colleagues who can be tagged in a message. Who cannot open this channel would never see the message. */
export async function populateTagDropdown() {
  const place = chat.currentChatLocale ?? '';
  const canOpen = (colleague: RoleRecord) =>
    place === 'GLOBAL'
      ? colleague.chat_globale !== false
      : !may('workWithoutStore', colleague.role ?? 'utente') && mayEnter(assignedStores(colleague), place);
  const isLatest = nextFilling();
  const everybody = [TO_ALL, `📣 ${text('js_chat_tag_tutti')}`] as const;
  refill('chat-tag', [everybody], TO_ALL);
  try {
    const colleagues = await readColleagues('@', canOpen);
    if (isLatest()) refill('chat-tag', [everybody, ...colleagues]);
  } catch (error) {
    console.warn('Impossibile caricare utenti per il tag.', (error as Error).message);
  }
}

/** Sends the typed message. Empties the field at once, so that pressing the button again sends nothing. */
export async function sendChatMessage() {
  const { currentChatLocale: place, currentChatChannel: channel } = chat;
  const sender = auth.currentUser?.email;
  const written = field('chat-input-text').value.trim();
  if (!written || !place || !channel || !sender) return;
  const message: ChatMessage = {
    channel,
    text: written,
    senderEmail: sender,
    senderRole: (chat.senderRole ?? state.CURRENT_ROLE) || 'utente',
    isUrgent: isUrgent(),
    taggedUser: isDisplayed('chat-tag') ? field('chat-tag').value : TO_ALL,
    timestamp: +storeNow(),
    targetLocale: place,
    acknowledgedBy: [],
  };
  putIntoForm({ text: '', isUrgent: false, taggedUser: TO_ALL });

  const sending = failIfFullAndOffline().then(() => postMessage(message));
  sending.then(
    () => {
      // Mark the channel as read only if the user still sees it. Without a network, this may run hours later, when
      // colleagues have written more messages.
      if (isOpenConversation(place, channel) && isInSight()) markAsRead(place, channel);
    },
    () => {},
  );
  await isSaved(sending, (error) => {
    // If the server may have the message, do not return it to the field yet: the user would send it twice.
    if (!isOutcomeUnknown(error) || !error.later) return restoreMessage(message, error);
    error.later.catch((refusal) => restoreMessage(message, refusal));
    // Without a cache, the queued message is lost if the user closes the page. Show that the server has not confirmed
    // it yet.
    if (isInMemory()) showFailure('', error);
  });
}

function putIntoForm(message: Pick<ChatMessage, 'text' | 'isUrgent' | 'taggedUser'>) {
  field('chat-input-text').value = message.text;
  field('chat-tag').value = message.taggedUser;
  setUrgent(message.isUrgent);
}

/** Whether any conversation has an unsent text. */
export const hasUnsentText = () =>
  [field('chat-input-text').value, ...drafts.values()].some((written) => written.trim() !== '');

/** Reports that a message could not be sent, and puts it back into its field unless the user has typed another one. */
function restoreMessage(message: ChatMessage, error: Error) {
  const { targetLocale: place, channel } = message;
  const key = draftKey(place, channel);
  if (!isOpenConversation(place, channel)) drafts.set(key, drafts.get(key) || message.text);
  else if (!field('chat-input-text').value.trim()) putIntoForm(message);
  showCustomAlert(html`${text('js_chat_err_invio')}${reasonOf(error)}`);
}
