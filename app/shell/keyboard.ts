import { html } from 'lit-html';
import type { Subsystem } from '../frame/subsystem';
import { operations } from '../ground/operations';
import { element, show } from '../ground/page';
import { text } from './dictionary';
import { isKiosk } from './kiosk';
import {
  canBeTypedInto,
  changeField,
  closePanel,
  drawPanel,
  type Field,
  listenToKeyboard,
  listenToKeys,
  openPanel,
  openPicker,
  showEnd,
  withoutLast,
} from './typing';
import './keys.css';

/** The on-screen keyboard for texts, on kiosk devices only: others have their own. */

/** The field that the keyboard types into. */
let activeKeyboardInput: Field | null = null;
let vkIsShifted = false;

const TEXT_TYPES = ['text', 'email', 'password', 'search', 'tel', 'url'];

const LETTER = /^[a-zàèéìòù]$/i;

const keysOf = (characters: string) =>
  [...characters].map((key) => html`<button type="button" data-key=${key}>${key}</button>`);

const DELETE = html`<button type="button" class="keys-wide" data-key="DEL" data-i18n-label="js_elimina_btn">⌫</button>`;
const SPACE = html`<button type="button" class="keys-space" data-key="SPACE" data-i18n="vk_spazio">SPAZIO</button>`;
const OK = html`
  <button type="button" class="keys-wide keys-done" data-i18n="vk_ok" @click=${closeKeyboard}>✔ OK</button>
`;

const markup = html`
  <div id="virtual-keyboard" class="overlay keys hidden" role="dialog" aria-modal="true" aria-labelledby="vk-target-name" tabindex="-1">
  <section>
    <header>
      <h2><span aria-hidden="true">⌨️</span> <span id="vk-target-name" data-i18n="vk_inserimento">Inserimento Testo</span></h2>
      <div id="vk-preview-text" class="keys-line" role="status"></div>
      <button type="button" data-cross data-i18n="vk_chiudi" @click=${closeKeyboard}>CHIUDI ✖</button>
    </header>
    <div id="vk-letters-view" class="keys-view">
      <div class="keys-row">${keysOf('1234567890')}</div>
      <div class="keys-row">${keysOf('qwertyuiop')}</div>
      <div class="keys-row keys-row-inner">${keysOf('asdfghjkl')}</div>
      <div class="keys-row">
        <button id="vk-shift-btn" type="button" class="keys-wide" data-key="SHIFT">⬆ SHIFT</button>
        ${keysOf('zxcvbnm')} ${DELETE}
      </div>
      <div class="keys-row">
        <button type="button" class="keys-wide" data-key="VIEW">?123</button>
        ${keysOf(',')} ${SPACE} ${keysOf('.-')} ${OK}
      </div>
    </div>
    <div id="vk-symbols-view" class="keys-view hidden">
      <div class="keys-row">${keysOf('àèéìòù\'"')}</div>
      <div class="keys-row">${keysOf('@#!?$€%&*_')}</div>
      <div class="keys-row">${keysOf('+=/\\()[]:;')}</div>
      <div class="keys-row">
        <button id="vk-shift-btn-sym" type="button" class="keys-wide" data-key="SHIFT">⬆ SHIFT</button>
        ${keysOf('<>|^~`{}')} ${DELETE}
      </div>
      <div class="keys-row">
        <button type="button" class="keys-wide" data-key="VIEW">ABC</button>
        ${keysOf(',')} ${SPACE} ${keysOf('.')} ${OK}
      </div>
    </div>
  </section>
  </div>
`;

export const keyboard = {
  ready: start,
  outside: {
    openKeyboard,
    closeKeyboard,
    typeKeyboardKey,
    updateKeyboardPreview,
    toggleKeyboardShift,
    updateKeyboardCaseUI,
    toggleKeyboardSymbols,
    get activeKeyboardInput() {
      return activeKeyboardInput;
    },
    get vkIsShifted() {
      return vkIsShifted;
    },
  },
} satisfies Subsystem;

/** Draws the keyboard and lets the text fields open it, also those that are drawn later. */
function start() {
  drawPanel(markup);
  const panel = element('virtual-keyboard')!;
  listenToKeys(panel, (key) => {
    if (key === 'SHIFT') toggleKeyboardShift();
    else if (key === 'VIEW') toggleKeyboardSymbols();
    else typeKeyboardKey(key);
  });
  // Use the keys of a real keyboard as typed: it has a shift key of its own.
  listenToKeyboard(
    panel,
    (key) => editField(key === 'DEL' ? withoutLast : (value) => value + key),
    closeKeyboard,
  );
  panel.addEventListener('click', (event) => event.target === panel && clickBeneath(event));
  const typeInto = (target: EventTarget | null) => {
    // Numeric fields do not open this keyboard. They use the keypad, or the device's own keyboard.
    if (isTextField(target) && !['decimal', 'numeric'].includes(target.inputMode)) openKeyboard(target);
    else if (isKiosk() && isDateOrTime(target) && canBeTypedInto(target)) openPicker(target);
  };
  document.addEventListener('click', ({ target }) => typeInto(target));
  // The sign-in card appears before the on-screen keyboard is ready, so the user may have tapped one of its fields
  // already.
  typeInto(document.activeElement);
}

/** Lets the user press a button of the form or dialog without closing the on-screen keyboard first. */
function clickBeneath({ clientX, clientY }: MouseEvent) {
  const [, beneath] = document.elementsFromPoint(clientX, clientY);
  const button = beneath?.closest('button');
  const field = activeKeyboardInput;
  if (!button || !field) return;
  if (field.form ? button.form !== field.form : !field.closest('.sheet')?.contains(button)) return;
  if (button.type === 'submit' || button.matches('.toolbar > *, [data-cross]')) closeKeyboard();
  button.click();
}

const isTextField = (target: EventTarget | null): target is Field =>
  target instanceof HTMLTextAreaElement ||
  (target instanceof HTMLInputElement && TEXT_TYPES.includes(target.type));

const isDateOrTime = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && ['date', 'month', 'time'].includes(target.type);

export function openKeyboard(field: Field | null) {
  if (!field || !canBeTypedInto(field) || !isKiosk()) return;
  activeKeyboardInput = field;
  element('vk-target-name')!.textContent = field.placeholder || text('js_inserimento_testo');
  vkIsShifted = false;
  updateKeyboardCaseUI();
  showSymbols(false);
  openPanel(element('virtual-keyboard')!, field);
  updateKeyboardPreview();
}

/**
 * Closes the keyboard. If the user was writing a chat message, this also sends it: the keyboard has no other key for
 * that.
 */
function closeKeyboard() {
  closePanel(element('virtual-keyboard')!);
  const field = activeKeyboardInput;
  activeKeyboardInput = null;
  if (field?.id === 'chat-input-text') operations.sendChatMessage();
}

function updateKeyboardPreview() {
  const field = activeKeyboardInput;
  if (field)
    showEnd(
      element('vk-preview-text')!,
      field.type === 'password' ? '•'.repeat(field.value.length) : field.value,
    );
}

function typeKeyboardKey(key: string) {
  if (['ENTER', 'OK', 'INVIO'].includes(key)) closeKeyboard();
  else editField((value) => afterKey(value, key, vkIsShifted));
}

function editField(edit: (value: string) => string) {
  const field = activeKeyboardInput;
  if (!field) return;
  changeField(field, edit(field.value));
  updateKeyboardPreview();
  if (field.id === 'search-operative-labels') operations.searchOperativeLabels();
}

/** Returns a text after one more key. Shift changes only letters. */
export function afterKey(value: string, key: string, shifted: boolean): string {
  if (key === 'DEL') return withoutLast(value);
  if (key === 'SPACE') return `${value} `;
  return value + (LETTER.test(key) ? inCase(key, shifted) : key);
}

const inCase = (letter: string, shifted: boolean) => (shifted ? letter.toUpperCase() : letter.toLowerCase());

function toggleKeyboardShift() {
  vkIsShifted = !vkIsShifted;
  updateKeyboardCaseUI();
}

function updateKeyboardCaseUI() {
  for (const key of element('virtual-keyboard')!.querySelectorAll<HTMLElement>('[data-key]')) {
    if (LETTER.test(key.dataset.key!)) key.textContent = inCase(key.dataset.key!, vkIsShifted);
    if (key.dataset.key === 'SHIFT') key.ariaPressed = String(vkIsShifted);
  }
}

/** Switches between letters and symbols. */
function toggleKeyboardSymbols() {
  showSymbols(!element('vk-letters-view')!.classList.contains('hidden'));
}

function showSymbols(symbols: boolean) {
  show('vk-letters-view', !symbols);
  show('vk-symbols-view', symbols);
}
