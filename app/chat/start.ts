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

/** The first screen after the sign-in reads the same database, and somebody waits for it. */
const FIRST_SCREEN = 3000;

let counting: ReturnType<typeof setTimeout> | undefined;

/** Starts the chat for the signed-in user, and follows what that user may do. */
export function initTeamChat() {
  const button = element('chat-fab');
  const email = auth.currentUser?.email;
  if (!button || !email) return;
  // A maintenance worker has a page without the top bar.
  if (isDisplayed('maintenance-dashboard')) document.querySelector('.maintenance-brand')?.append(button);

  chat.unsubMyPermissions?.();
  const begin = Date.now() + FIRST_SCREEN;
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

/** Lets the chat run for whoever is signed in, whatever led them here, and only while the service does. */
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
