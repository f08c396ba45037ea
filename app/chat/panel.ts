import { html } from 'lit-html';
import { element, hide, isDisplayed, show } from '../ground/page';
import { label, spokenLabel } from '../shell/dictionary';
import { drawLayer } from '../shell/layers';
import { renderChatChannels } from './channel-list';
import { scrollToEnd } from './conversation';
import { sendChatMessage, toggleUrgent } from './message-form';
import { isInSight, readOpenConversation } from './read-marks';

/** Keeps the focus in the text field when a button is pressed, so that the phone's keyboard stays open. */
const keepFocus = (event: Event) => event.preventDefault();

const markup = html`
  <section class="chat" data-needs-server="false" role="dialog" aria-labelledby="chat-title" tabindex="-1">
    <header class="chat-head">
      <h2 id="chat-title">💬 ${label('chat_titolo')}</h2>
      <button type="button" data-cross data-i18n-label="js_chiudi" @click=${toggleChatPanel}>×</button>
    </header>
    <nav id="chat-channels"></nav>
    <section class="chat-conversation">
      <header>
        <button id="chat-back" type="button" @click=${showList}>
          <span aria-hidden="true">‹</span>
          <span class="unseen">${spokenLabel('Canali', 'Channels')}</span>
          <span id="chat-badge-back" class="badge hidden"></span>
        </button>
        <h3 id="chat-conversation-title">${label('chat_sel_canale')}</h3>
      </header>
      <div id="chat-start"><span aria-hidden="true">💬</span><p>${label('chat_inizia_conv')}</p></div>
      <div id="chat-messages" role="log" aria-labelledby="chat-conversation-title"></div>
      <form id="chat-input-area" class="hidden" autocomplete="off" @submit=${sendChatMessage}>
        <select id="chat-tag" aria-label="Destinatario" data-english-aria-label="For"></select>
        <button id="chat-urgent" type="button" class="btn btn-quiet btn-icon" aria-pressed="false" title="Segna come Urgente" data-english-title="Mark as Urgent" @mousedown=${keepFocus} @click=${toggleUrgent}>🚨</button>
        <input id="chat-input-text" type="text" enterkeyhint="send" data-i18n-placeholder="chat_scrivi_msg" data-i18n-label="chat_scrivi_msg" />
        <button type="submit" class="btn btn-icon" aria-label="Invia" data-english-aria-label="Send" @mousedown=${keepFocus}>➤</button>
      </form>
    </section>
  </section>
`;

export const drawPanel = () => drawLayer('chat-panel', markup);

/** Opens or closes the chat. The last conversation stays open, and counts as read once it is visible again. */
export function toggleChatPanel() {
  if (isDisplayed('chat-panel')) {
    hide('chat-panel');
    element('chat-fab')?.focus();
    return;
  }
  show('chat-panel');
  element('chat-panel')?.querySelector<HTMLElement>('.chat')?.focus();
  if (isInSight()) readOpenConversation();
  renderChatChannels();
  scrollToEnd();
}

/** Shows the channels in place of the conversation. Only narrow screens have the button for this. */
function showList() {
  element('chat-panel')!.classList.remove('chat-talks');
}
