import { html } from 'lit-html';
import { auth } from '../ground/cloud';
import { field, refill } from '../ground/page';
import { pause } from '../ground/timeouts';
import { reasonOf } from '../shell/dialogs';
import { label, text } from '../shell/dictionary';
import { closeSheet, openSheet, type Sheet } from '../shell/sheets';
import { readColleagues } from './colleagues';
import { selectPrivateChat } from './conversation';
import { getPrivateRoomId, openRoom } from './room-record';

/** Asks for a colleague, and opens the private chat with them. */
export async function startNewPrivateChat() {
  const email = auth.currentUser?.email;
  if (!email) return;
  try {
    const colleagues = await readColleagues();
    const colleague = await choose(colleagues.filter(([id]) => id !== email));
    if (!colleague) return;
    await openRoom(email, colleague);
    selectPrivateChat(getPrivateRoomId(email, colleague), colleague);
  } catch (error) {
    alert(text('js_chat_err_avvio') + reasonOf(error as Error));
  }
}

let answer = (_colleague: string | null) => {};

function choose(colleagues: [email: string, label: string][]) {
  refill('chat-colleague', [['', text('js_chat_sel_collega')], ...colleagues], '');
  const button = field<HTMLButtonElement>('chat-begin');
  button.disabled = false;
  button.textContent = text('js_chat_btn_avvia');
  openSheet('chat-new-private', 'chat-colleague');
  return new Promise<string | null>((chosen) => {
    answer = chosen;
  });
}

function cancel() {
  closeSheet('chat-new-private');
  answer(null);
}

/** How long the pressed button shows that the chat is starting, in ms. */
const FEEDBACK_TIME = 300;

async function begin() {
  const colleague = field('chat-colleague').value;
  if (!colleague) return alert(text('js_chat_err_sel_collega'));
  const button = field<HTMLButtonElement>('chat-begin');
  button.disabled = true;
  button.textContent = text('js_chat_avvio');
  await pause(FEEDBACK_TIME);
  closeSheet('chat-new-private');
  answer(colleague);
}

export const newPrivateChat: Sheet = {
  id: 'chat-new-private',
  heading: html`👤 ${label('js_chat_nuova_privata')}`,
  close: cancel,
  content: html`
    <label class="field">
      ${label('js_chat_desc_privata')}
      <select id="chat-colleague"></select>
    </label>
    <div class="toolbar">
      <button type="button" class="btn btn-quiet" data-i18n="sys_modal_annulla" @click=${cancel}></button>
      <button id="chat-begin" type="button" class="btn" @click=${begin}></button>
    </div>
  `,
};
