import type { Subsystem } from '../frame/subsystem';
import { exposeValues } from '../ground/globals';
import { element, keepDaily } from '../ground/page';
import { addUnsavedCheck } from '../shell/unsaved';
import { getBadgeHtml, getBadgeHtmlLocali, updateGlobalBadge } from './badges';
import { renderChatChannels } from './channel-list';
import './chat.css';
import { acknowledgeMessage, selectChatChannel, selectPrivateChat, showDays } from './conversation';
import { chat, whenChatChanges } from './conversation-state';
import { hasUnsentText, populateTagDropdown, sendChatMessage } from './message-form';
import { newPrivateChat, startNewPrivateChat } from './new-private-chat';
import { drawPanel, toggleChatPanel } from './panel';
import { getPrivateRoomId } from './room-record';
import { checkChat, initTeamChat } from './start';
import { processUnreadMessages, startGlobalChatListener, unreadListeners } from './unread';

/** The team chat: for the whole company, by store and department, and in private. */
export const teamChat = {
  sheets: [newPrivateChat],
  operations: { initTeamChat, sendChatMessage },
  outside: {
    toggleChatPanel,
    renderChatChannels,
    selectChatChannel,
    selectPrivateChat,
    startNewPrivateChat,
    getPrivateRoomId,
    populateTagDropdown,
    acknowledgeMessage,
    startGlobalChatListener,
    processUnreadMessages,
    updateGlobalBadge,
    getBadgeHtml,
    getBadgeHtmlLocali,
    get globalChatUnsubscribes() {
      return unreadListeners();
    },
  },
  ready() {
    exposeValues(chat);
    whenChatChanges(updateGlobalBadge);
    drawPanel();
    addUnsavedCheck(hasUnsentText, 'page');
    element('chat-fab')?.addEventListener('click', toggleChatPanel);
    setInterval(checkChat, 2000);
    keepDaily('chat-messages', showDays);
  },
} satisfies Subsystem;
