import { auth, isTechnicianAccount } from '../ground/cloud';
import { followAlways } from '../ground/listeners';
import { operations } from '../ground/operations';
import { element, hide, isDisplayed, show } from '../ground/page';
import { state } from '../ground/state';
import { text } from '../shell/dictionary';
import { assignedStores, roleRecord } from '../shell/role-record';
import { systemStatus } from '../shell/system-status';
import { chat } from './conversation-state';
import { countStores, startGlobalChatListener, stopCounting } from './unread';

/**
 * Minimum time between the start of the chat and the first count of unread messages, in ms. Counting earlier would slow
 * down the first screen.
 */
const COUNTING_DELAY = 3000;

let counting: ReturnType<typeof setTimeout> | undefined;

/** Starts the chat for the signed-in user, and listens to that user's role. */
export function initTeamChat() {
  const button = element('chat-fab');
  const email = auth.currentUser?.email;
  if (!button || !email) return;
  // Maintenance workers have no top bar: put the chat's button into the header of their page.
  if (isDisplayed('maintenance-dashboard')) document.querySelector('.maintenance-brand')?.append(button);

  chat.unsubMyPermissions?.();
  const begin = Date.now() + COUNTING_DELAY;
  chat.unsubMyPermissions = followAlways(roleRecord(email), (found) => {
    const record = found.data();
    const before = String(state.CURRENT_USER_LOCALS);
    state.CURRENT_USER_LOCALS = assignedStores(record);
    state.CURRENT_USER_CHAT_GLOBAL = record?.chat_globale !== false;
    chat.senderRole = isTechnicianAccount() ? null : (record?.role ?? null);
    clearTimeout(counting);
    counting = setTimeout(startGlobalChatListener, begin - Date.now());
    if (before !== String(state.CURRENT_USER_LOCALS) && isDisplayed('location-select-card'))
      operations.loadLocalesForSelection(true);
  });
  button.title = text('chat_titolo');
  show('chat-fab');
}

/**
 * Shows the chat's button while a user is signed in and the service mode is `active`. Otherwise, hides the chat and
 * stops counting unread messages.
 */
export function checkChat() {
  const isShown = !element('chat-fab')!.classList.contains('hidden');
  if (auth.currentUser && systemStatus === 'active') {
    if (isShown) countStores();
    else initTeamChat();
  } else if (isShown) {
    hide('chat-fab', 'chat-panel');
    clearTimeout(counting);
    stopCounting();
  }
}
