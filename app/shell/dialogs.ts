import { html, render, type TemplateResult } from 'lit-html';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { element } from '../ground/page';
import { Unreadable } from '../ground/stored';
import { isLocalWriteError, NoAnswer } from '../ground/timeouts';
import { spoken, type Text, text } from './dictionary';
import { focusedElement } from './focus';
import { openKeyboard } from './keyboard';

/**
 * The message of a dialog: a text of the dictionary, or a template, which escapes its values. The compiler refuses any
 * other string, since markup in it would take effect.
 */
export type Message = Text | TemplateResult;

interface Dialog {
  message: Message;
  title: string;
  icon: string;
  /** Labels of the buttons. A button without a label is not shown. */
  confirm?: string;
  cancel?: string;
  input?: { placeholder: string; typed: string; number?: boolean };
  /** Shows a bar at the edge (toast) that closes by itself and does not block the page. */
  passes?: boolean;
  /** Receives the typed text, or `null` if the user has not confirmed. */
  answer: (typed: string | null) => void;
}

/** The queue of open dialogs. Only one is shown at a time, and toasts come last. */
const questions: Dialog[] = [];
/**
 * Dialogs that say that some work is still running. Questions are shown first: that work may be waiting for an answer.
 */
const notices: Dialog[] = [];

/** How long a toast stays, in ms. */
const TOAST_DURATION = 6000;

/** Questions with this icon have a red confirm button. */
const DELETION_ICON = '🗑️';

/** Delay before `whileBusy` shows its notice, in ms. For shorter work, the notice would only flash up. */
const NOTICE_DELAY = 200;

let shownDialog: Dialog | undefined;
let timesShown = 0;
let previousFocus: Element | null = null;

/**
 * Shows a message, and waits until the user closes it. Short good news may appear as a toast instead, without waiting.
 */
export async function showCustomAlert(
  message: Message,
  title: string = text('js_avviso_default'),
  icon = WARNING,
  confirm?: string,
): Promise<void> {
  if (confirm === undefined && isGoodNews(message, title, icon))
    return showPassingAlert(message, title, icon === WARNING ? '✅' : icon);
  await ask({ message, title, icon, confirm: confirm ?? text('js_ok_btn') }, browserAlert);
}

/** Shows a message as a toast, and resolves at once. The toast closes by itself, or as soon as `work` has ended. */
export async function showPassingAlert(
  message: Message,
  title: string,
  icon: string,
  work?: Promise<unknown>,
): Promise<void> {
  ask({ message, title, icon, confirm: text('js_ok_btn'), passes: true }, browserAlert);
  const toast = questions.at(-1);
  const end = () => toast?.answer(null);
  work?.then(end, end);
}

const browserAlert = (plain: string) => {
  window.alert(plain);
  return null;
};

const WARNING = '⚠️';
const GOOD_NEWS_ICON = /^(✅|🎉)/u;
const STARTS_WITH_ICON = /^\s*\p{Extended_Pictographic}/u;

/** Length from which `showCustomAlert` shows good news in a dialog instead of a toast, in characters. */
const LONG_MESSAGE = 250;

/** Whether a message is short, and reports a success without any warning. */
function isGoodNews(message: Message, title: string, icon: string) {
  const said = plainTextOf(message).trim();
  return (
    said.length < LONG_MESSAGE &&
    !said.includes(WARNING) &&
    (title === text('js_successo') || [icon, title, said].some((words) => GOOD_NEWS_ICON.test(words)))
  );
}

/** Shows what has failed, and why. If the outcome is still unknown, it says so instead. */
export function showFailure(what: string, error: unknown, title: string = text('js_errore'), icon?: string) {
  const reason = reasonOf(error as Error);
  if (isOutcomeUnknown(error))
    return showCustomAlert(html`${reason}`, spoken('Non si sa ancora', 'Not known yet'), '⏳');
  return showCustomAlert(html`${what}${reason}`, title, icon);
}

/** Whether the server may have saved the change despite this error. */
export const isOutcomeUnknown = (error: unknown): error is NoAnswer =>
  error instanceof NoAnswer && error.outcome === 'unknown';

/** Error codes of the database and the sign-in service for a lost network. */
const NETWORK_ERRORS = ['unavailable', 'auth/network-request-failed'];

/** Explains the usual errors in plain words. Others keep their own message. */
export function reasonOf(error: Error) {
  if (isOutcomeUnknown(error))
    return spoken(
      'Il server non ha ancora risposto. Prima di ripetere, controlla se la modifica è arrivata.',
      'The server has not answered yet. Before you repeat it, check whether the change has arrived.',
    );
  if (error instanceof Unreadable)
    return spoken(
      'Quello che è salvato qui non si può leggere: non è stato cambiato nulla.',
      'What is stored here cannot be read: nothing was changed.',
    );
  if (isLocalWriteError(error))
    return spoken(
      'Questo dispositivo non riesce più a conservare dati: forse la memoria è piena. Non è stato salvato niente. Libera spazio, o usa un altro dispositivo.',
      'This device can keep no more data: its storage may be full. Nothing has been saved. Free some space, or use another device.',
    );
  if ((error as { code?: string }).code === 'permission-denied')
    return spoken(
      'Il server non lo permette a questo utente.',
      'The server does not allow this user to do that.',
    );
  const isOffline =
    error instanceof NoAnswer || NETWORK_ERRORS.includes((error as { code?: string }).code ?? '');
  return isOffline ? text('js_err_offline') : error.message;
}

/** Asks the user a yes-or-no question. */
export async function showCustomConfirm(
  message: Message,
  title: string = text('js_conferma_default'),
  icon = '🤔',
  confirm: string = text('js_conferma_btn'),
  cancel: string = text('js_annulla_btn'),
): Promise<boolean> {
  const question = { message, title, icon, confirm, cancel };
  return (await ask(question, (plain) => (window.confirm(plain) ? '' : null))) !== null;
}

/** Asks for a line of text, starting with `typed`; returns `null` when cancelled. */
export async function showCustomPrompt(
  message: Message,
  placeholder = '',
  title: string = text('js_inserimento_default'),
  icon = '✏️',
  typed = '',
): Promise<string | null> {
  const buttons = { confirm: text('js_ok_btn'), cancel: text('js_annulla_btn') };
  return ask({ message, title, icon, ...buttons, input: { placeholder, typed } }, (plain) =>
    window.prompt(plain, typed),
  );
}

/** Asks for a number, with the on-screen keypad if necessary; returns `null` when cancelled. */
export async function showNumberPrompt(
  message: Message,
  placeholder = '',
  title: string = text('js_inserimento_default'),
  icon = '✏️',
): Promise<string | null> {
  const buttons = { confirm: text('js_ok_btn'), cancel: text('js_annulla_btn') };
  const input = { placeholder, typed: '', number: true };
  return ask({ message, title, icon, ...buttons, input }, (plain) => window.prompt(plain));
}

/** Shows a notice without buttons until the work has ended. */
export async function whileBusy<T>(
  work: Promise<T>,
  message: Message,
  title: string,
  icon = '⏳',
): Promise<T> {
  const notice: Dialog = { message, title, icon, answer: () => removeDialog(notice) };
  const begin = setTimeout(() => {
    notices.push(notice);
    showNext();
  }, NOTICE_DELAY);
  try {
    return await work;
  } finally {
    clearTimeout(begin);
    removeDialog(notice);
  }
}

/** Closes the dialog as if the user had declined. The next one in the queue follows. */
export function _resetSysModal() {
  if (shownDialog) shownDialog.answer(null);
  else hide();
}

/** The elements of the dialog, looked up at each use. */
export function _getSysEls() {
  return {
    overlay: element('sys-modal'),
    title: element('sys-modal-title'),
    message: element('sys-modal-msg'),
    icon: element('sys-modal-icon'),
    inputRow: element('sys-modal-input-container'),
    input: element<HTMLInputElement>('sys-modal-input'),
    cancel: element<HTMLButtonElement>('sys-btn-cancel'),
    confirm: element<HTMLButtonElement>('sys-btn-confirm'),
  };
}

function ask(
  question: Omit<Dialog, 'answer'>,
  browserDialog: (plain: string) => string | null,
): Promise<string | null> {
  const { overlay } = _getSysEls();
  if (!overlay) return Promise.resolve(browserDialog(plainTextOf(question.message)));
  if (shownDialog && overlay.classList.contains('hidden')) shownDialog.answer(null);
  return new Promise((settle) => {
    const asked: Dialog = {
      ...question,
      answer: (typed) => {
        removeDialog(asked);
        settle(typed);
      },
    };
    // A new toast replaces the previous one.
    if (asked.passes) for (const old of questions.filter(({ passes }) => passes)) old.answer(null);
    questions.push(asked);
    showNext();
  });
}

function removeDialog(dialog: Dialog) {
  for (const list of [questions, notices]) if (list.includes(dialog)) list.splice(list.indexOf(dialog), 1);
  if (shownDialog !== dialog) return;
  hide();
  if (questions.length) showNext();
  // Wait before a notice of running work appears again: if the work ends with this answer, it would only flash up.
  else setTimeout(showNext);
}

function showNext() {
  const next = questions.find(({ passes }) => !passes) ?? notices.at(-1) ?? questions[0];
  if (next && next !== shownDialog) show(next);
}

function show(dialog: Dialog) {
  const { overlay, title, message, icon, inputRow, input, cancel, confirm } = _getSysEls();
  if (!overlay || !title || !message || !icon || !inputRow || !input || !cancel || !confirm) return;
  if (!shownDialog || shownDialog.passes) previousFocus = focusedElement();
  shownDialog = dialog;
  const passes = dialog.passes === true;
  overlay.classList.toggle('passing', passes);
  overlay.role = passes ? 'status' : 'dialog';
  overlay.ariaModal = String(!passes);
  // Tells `ignoreStrayTaps` that the question has changed: the second tap of a double tap must not answer it.
  overlay.dataset.question = String(++timesShown);

  // Some titles, such as "Errore: ", also begin messages. As a heading they need no colon.
  title.textContent = dialog.title.replace(/:\s*$/, '');
  const content = document.createElement('div');
  render(asTemplate(dialog.message), content);
  message.replaceChildren(content);
  icon.textContent = passes && STARTS_WITH_ICON.test(content.textContent) ? '' : dialog.icon;

  inputRow.classList.toggle('hidden', !dialog.input);
  input.value = dialog.input?.typed ?? '';
  input.type = 'text';
  input.inputMode = dialog.input?.number ? 'decimal' : '';
  input.placeholder = dialog.input?.placeholder ?? '';
  label(confirm, dialog.confirm);
  label(cancel, dialog.cancel);
  confirm.classList.toggle('btn-danger', dialog.icon === DELETION_ICON && dialog.cancel !== undefined);

  const accept = () => dialog.answer(input.value.trim());
  confirm.onclick = accept;
  cancel.onclick = () => dialog.answer(null);
  input.onkeydown = (event) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    // Without this, the same key press would also click the button that gets the focus when the dialog closes.
    event.preventDefault();
    if (event.key === 'Enter') accept();
    else dialog.answer(null);
  };
  // Enter may still be held down from the form below. It must not answer a dialog that the user has not read yet.
  overlay.onkeydown = (event) => {
    if (event.key === 'Enter' && event.repeat) event.preventDefault();
  };

  // Closing a toast with a tap must not take the focus from a field. The handler must not return `false`: that would
  // cancel every press in a dialog, and its fields could not be used.
  overlay.onmousedown = (event) => {
    if (passes) event.preventDefault();
  };

  overlay.classList.remove('hidden');
  // The user may have scrolled through the message before this one.
  message.scrollTop = 0;
  if (passes) {
    setTimeout(() => shownDialog === dialog && dialog.answer(null), TOAST_DURATION);
    return;
  }
  const first = dialog.input ? input : dialog.cancel ? cancel : dialog.confirm ? confirm : overlay;
  first.focus();
  if (dialog.input && !dialog.input.number) openKeyboard(input);
}

function hide() {
  const { overlay, input } = _getSysEls();
  overlay?.classList.add('hidden');
  if (input) input.value = '';
  if (shownDialog && !shownDialog.passes && previousFocus instanceof HTMLElement && previousFocus.isConnected)
    previousFocus.focus();
  shownDialog = undefined;
}

function label(button: HTMLButtonElement, words: string | undefined) {
  button.textContent = words ?? '';
  button.style.display = '';
  button.classList.toggle('hidden', words === undefined);
}

const asTemplate = (message: Message) =>
  typeof message === 'string' ? html`${unsafeHTML(message)}` : message;

function plainTextOf(message: Message) {
  const page = document.createElement('div');
  render(asTemplate(message), page);
  return page.textContent;
}
