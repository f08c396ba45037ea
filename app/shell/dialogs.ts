import { html, render, type TemplateResult } from 'lit-html';
import { unsafeHTML } from 'lit-html/directives/unsafe-html.js';
import { element } from '../ground/page';
import { Unreadable } from '../ground/stored';
import { isLocalWriteError, NoAnswer } from '../ground/timeouts';
import { spoken, type Text, text } from './dictionary';
import { focused } from './focus';
import { openKeyboard } from './keyboard';

/**
 * What a dialog says: a text of the dictionary, or a template, which escapes the values put into it. A string
 * joined from parts is neither, so a name that somebody typed can never become markup.
 */
export type Message = Text | TemplateResult;

interface Dialog {
  message: Message;
  title: string;
  icon: string;
  /** Labels of the buttons; a dialog without one has no such button. */
  confirm?: string;
  cancel?: string;
  input?: { placeholder: string; typed: string; number?: boolean };
  /** It is drawn as a bar at the edge, over which the work goes on, and goes away by itself. */
  passes?: boolean;
  /** Takes the input's text, or `null` when the question was declined. */
  answer: (typed: string | null) => void;
}

/** Questions are asked one at a time, in the order in which they came; what only passes comes after them. */
const questions: Dialog[] = [];
/** Notices of work that goes on; a question always comes before them, so that nobody waits for it in vain. */
const notices: Dialog[] = [];

/** How long a message stays that passes. */
const AT_A_GLANCE = 6000;

/** The sign of a question after which something is gone. */
const DELETION = '🗑️';

/** Work that is done sooner needs no notice that only flashes up. */
const WORTH_A_NOTICE = 200;

let shown: Dialog | undefined;
let timesShown = 0;
let cameFrom: Element | null = null;

/**
 * Tells something, and ends when it has been read. Also holds a panel of its own content. Good news that asks nothing
 * passes, and ends at once. With a button of its own it waits.
 */
export async function showCustomAlert(
  message: Message,
  title: string = text('js_avviso_default'),
  icon = WARNING,
  confirm?: string,
): Promise<void> {
  if (confirm === undefined && isGoodNews(message, title, icon))
    return showPassingAlert(message, title, icon === WARNING ? '✅' : icon);
  await ask({ message, title, icon, confirm: confirm ?? text('js_ok_btn') }, alertOfBrowser);
}

/**
 * Tells that all went well, and ends at once: whoever told it goes on, and so does whoever reads it. What tells of work
 * that goes on is gone when the work has ended.
 */
export async function showPassingAlert(
  message: Message,
  title: string,
  icon: string,
  work?: Promise<unknown>,
): Promise<void> {
  ask({ message, title, icon, confirm: text('js_ok_btn'), passes: true }, alertOfBrowser);
  const told = questions.at(-1);
  const end = () => told?.answer(null);
  work?.then(end, end);
}

const alertOfBrowser = (plain: string) => {
  window.alert(plain);
  return null;
};

const WARNING = '⚠️';
const GOOD_NEWS = /^(✅|🎉)/u;
const BEGINS_WITH_SIGN = /^\s*\p{Extended_Pictographic}/u;

/** Longer than what is read at a glance: a panel, or something to think about. */
const TO_BE_READ = 250;

/** What warns of something as well is none. */
function isGoodNews(message: Message, title: string, icon: string) {
  const said = inPlainText(message).trim();
  return (
    said.length < TO_BE_READ &&
    !said.includes(WARNING) &&
    (title === text('js_successo') || [icon, title, said].some((words) => GOOD_NEWS.test(words)))
  );
}

/** Tells what could not be done, and why. What may have been done after all is no failure. */
export function showFailure(what: string, error: unknown, title: string = text('js_errore'), icon?: string) {
  const reason = reasonOf(error as Error);
  if (isUndecided(error))
    return showCustomAlert(html`${reason}`, spoken('Non si sa ancora', 'Not known yet'), '⏳');
  return showCustomAlert(html`${what}${reason}`, title, icon);
}

/** Whether nobody can say yet if something has been saved. */
export const isUndecided = (error: unknown): error is NoAnswer =>
  error instanceof NoAnswer && error.outcome === 'unknown';

/** How the database and the sign-in service say that they have no network. */
const WITHOUT_NETWORK = ['unavailable', 'auth/network-request-failed'];

/** A missing network is told in plain words, all else in the failure's own. */
export function reasonOf(error: Error) {
  if (isUndecided(error))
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
    error instanceof NoAnswer || WITHOUT_NETWORK.includes((error as { code?: string }).code ?? '');
  return isOffline ? text('js_err_offline') : error.message;
}

/** Asks for a yes or no. */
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

/** Asks for a line of text, which may have been begun before; `null` when cancelled. */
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

/** Asks for a number, on the keypad where a device has no keys of its own; `null` when cancelled. */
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

/** Says that work is going on, without buttons, for exactly as long as it takes. */
export async function whileBusy<T>(
  work: Promise<T>,
  message: Message,
  title: string,
  icon = '⏳',
): Promise<T> {
  const notice: Dialog = { message, title, icon, answer: () => forget(notice) };
  const begin = setTimeout(() => {
    notices.push(notice);
    showNext();
  }, WORTH_A_NOTICE);
  try {
    return await work;
  } finally {
    clearTimeout(begin);
    forget(notice);
  }
}

/** Closes the dialog, whatever it shows, as if it had been declined; what waits behind it comes next. */
export function _resetSysModal() {
  if (shown) shown.answer(null);
  else hide();
}

/** The elements of the dialog, looked up anew at each use. */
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
  browserBox: (plain: string) => string | null,
): Promise<string | null> {
  const { overlay } = _getSysEls();
  if (!overlay) return Promise.resolve(browserBox(inPlainText(question.message)));
  if (shown && overlay.classList.contains('hidden')) shown.answer(null);
  return new Promise((settle) => {
    const asked: Dialog = {
      ...question,
      answer: (typed) => {
        forget(asked);
        settle(typed);
      },
    };
    // Of two pieces of good news the newer one counts.
    if (asked.passes) for (const old of questions.filter(({ passes }) => passes)) old.answer(null);
    questions.push(asked);
    showNext();
  });
}

function forget(dialog: Dialog) {
  for (const list of [questions, notices]) if (list.includes(dialog)) list.splice(list.indexOf(dialog), 1);
  if (shown !== dialog) return;
  hide();
  if (questions.length) showNext();
  // Work whose last step was this very question ends in a moment: its notice need not flash up again.
  else setTimeout(showNext);
}

function showNext() {
  const next = questions.find(({ passes }) => !passes) ?? notices.at(-1) ?? questions[0];
  if (next && next !== shown) show(next);
}

function show(dialog: Dialog) {
  const { overlay, title, message, icon, inputRow, input, cancel, confirm } = _getSysEls();
  if (!overlay || !title || !message || !icon || !inputRow || !input || !cancel || !confirm) return;
  if (!shown || shown.passes) cameFrom = focused();
  shown = dialog;
  const passes = dialog.passes === true;
  overlay.classList.toggle('passing', passes);
  overlay.role = passes ? 'status' : 'dialog';
  overlay.ariaModal = String(!passes);
  // All questions share one place: by this a second tap is known that would answer the next one unread.
  overlay.dataset.question = String(++timesShown);

  // A text such as "Errore: " also begins messages; as a heading it needs no colon.
  title.textContent = dialog.title.replace(/:\s*$/, '');
  const content = document.createElement('div');
  render(asTemplate(dialog.message), content);
  message.replaceChildren(content);
  icon.textContent = passes && BEGINS_WITH_SIGN.test(content.textContent) ? '' : dialog.icon;

  inputRow.classList.toggle('hidden', !dialog.input);
  input.value = dialog.input?.typed ?? '';
  input.type = 'text';
  input.inputMode = dialog.input?.number ? 'decimal' : '';
  input.placeholder = dialog.input?.placeholder ?? '';
  label(confirm, dialog.confirm);
  label(cancel, dialog.cancel);
  confirm.classList.toggle('btn-danger', dialog.icon === DELETION && dialog.cancel !== undefined);

  const accept = () => dialog.answer(input.value.trim());
  confirm.onclick = accept;
  cancel.onclick = () => dialog.answer(null);
  input.onkeydown = (event) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    // Else the key would go on to press the button that gets the focus back.
    event.preventDefault();
    if (event.key === 'Enter') accept();
    else dialog.answer(null);
  };
  // A key still held down from the form below must not answer a question that nobody has read.
  overlay.onkeydown = (event) => {
    if (event.key === 'Enter' && event.repeat) event.preventDefault();
  };

  // Whoever types under a bar goes on typing when it is tapped away.
  overlay.onmousedown = (event) => passes && event.preventDefault();

  overlay.classList.remove('hidden');
  if (passes) {
    setTimeout(() => shown === dialog && dialog.answer(null), AT_A_GLANCE);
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
  if (shown && !shown.passes && cameFrom instanceof HTMLElement && cameFrom.isConnected) cameFrom.focus();
  shown = undefined;
}

function label(button: HTMLButtonElement, words: string | undefined) {
  button.textContent = words ?? '';
  button.style.display = '';
  button.classList.toggle('hidden', words === undefined);
}

const asTemplate = (message: Message) =>
  typeof message === 'string' ? html`${unsafeHTML(message)}` : message;

function inPlainText(message: Message) {
  const page = document.createElement('div');
  render(asTemplate(message), page);
  return page.textContent;
}
