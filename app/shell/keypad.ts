import { html } from 'lit-html';
import type { Subsystem } from '../frame/subsystem';
import { operations } from '../ground/operations';
import { element } from '../ground/page';
import { text } from './dictionary';
import {
  canBeTypedInto,
  changeField,
  closePanel,
  drawPanel,
  type Field,
  isForNumbers,
  listenToKeyboard,
  listenToKeys,
  needsKeypad,
  openPanel,
  showEnd,
  withoutLast,
} from './typing';
import './keys.css';

/**
 * The on-screen keypad for numbers, on touch devices and kiosks. By default, it fills the field for a measured value.
 */

const READING_FIELD = 'res-temp-input';

/** The field that the keypad types into. */
let activeKeypadInput: Field | null = null;

const markup = html`
  <div id="virtual-keypad" class="overlay keys hidden" role="dialog" aria-labelledby="keypad-title" tabindex="-1">
  <section class="keys-numbers">
    <header>
      <h2><span aria-hidden="true">🔢</span> <span id="keypad-title" data-i18n="keypad_titolo">Inserimento Temperatura</span></h2>
      <div id="numpad-display" class="keys-line" role="status"></div>
      <button id="key-close" type="button" data-cross data-i18n="keypad_chiudi" @click=${closeKeypad}>CHIUDI X</button>
    </header>
    <div class="keys-grid">
      ${['7', '8', '9', '4', '5', '6', '1', '2', '3', '-', '0', '.'].map(
        (key) => html`<button type="button" data-key=${key}>${key}</button>`,
      )}
    </div>
    <div class="keys-row">
      <button type="button" data-key="DEL" data-i18n-label="js_elimina_btn">⌫</button>
      <button type="button" class="keys-done" data-i18n="keypad_conferma" @click=${closeKeypad}>CONFERMA OK</button>
    </div>
  </section>
  </div>
`;

export const keypad = {
  ready: start,
  outside: {
    openKeypad,
    openDynamicKP,
    closeKeypad,
    typeKey,
    updateNumpadPreview,
    get activeKeypadInput() {
      return activeKeypadInput;
    },
  },
} satisfies Subsystem;

/** Draws the keypad and lets its fields open it. */
function start() {
  drawPanel(markup);
  const panel = element('virtual-keypad')!;
  listenToKeys(panel, typeKey);
  listenToKeyboard(panel, (key) => typeKey(key === ',' ? '.' : key), closeKeypad);
  // Do not open the keypad while a mouse button is pressed: the page would shrink, and the click would hit another
  // element.
  let isPressed = false;
  document.addEventListener('mousedown', () => (isPressed = true), { capture: true });
  document.addEventListener('mouseup', () => (isPressed = false), { capture: true });
  const openAtField = (event: Event) => isForNumbers(event.target) && !isPressed && openDynamicKP(event);
  document.addEventListener('click', openAtField);
  document.addEventListener('focusin', openAtField);
  // Choosing an option of a select also fires a click. It must not close the keypad, which the choice may just have
  // opened.
  const isChoice = ({ target, detail }: MouseEvent) => target instanceof HTMLSelectElement && detail === 0;
  // Tapping a toast away must not close the keypad: the next key would hit the page, and could save half a number.
  const isMessage = ({ target }: MouseEvent) => (target as Element).closest('.passing') !== null;
  const closeOnOutsideClick = (event: MouseEvent) =>
    activeKeypadInput &&
    !isForNumbers(event.target) &&
    !panel.contains(event.target as Node) &&
    !isChoice(event) &&
    !isMessage(event) &&
    closeKeypad();
  // Close the keypad before the clicked element handles the click, since that element may open the keypad again.
  document.addEventListener('click', closeOnOutsideClick, { capture: true });
}

/** Opens the keypad for the field that was clicked or got the focus. */
function openDynamicKP(event: Event) {
  openKeypad(event.target as Field);
  if (event.type === 'click') replacesValue = true;
}

function openKeypad(field = element<HTMLInputElement>(READING_FIELD) as Field | null) {
  if (!field || !canBeTypedInto(field) || !needsKeypad()) return;
  if (field !== activeKeypadInput) {
    finishTyping();
    replacesValue = true;
  }
  activeKeypadInput = field;
  typed = field.value;
  const panel = element('virtual-keypad')!;
  element('keypad-title')!.textContent =
    (field.id !== READING_FIELD && captionOf(field)) || text('keypad_titolo');
  placeBeside(panel, field.closest('form, .sheet, .sys-card') ?? field, field);
  openPanel(panel, field);
  updateNumpadPreview();
}

/** The caption of a field, as the keypad's title: the field may be for a PIN, a price or litres. */
function captionOf(field: Field) {
  const label = field.labels?.[0];
  const captions = (field.closest('.sys-card') ?? label)?.querySelectorAll<HTMLElement>('h2, span') ?? [];
  // biome-ignore lint/performance/useDomNodeTextContent: a caption also contains its hidden translation
  const caption = [...captions].find((caption) => caption.checkVisibility())?.innerText ?? field.ariaLabel;
  return caption ?? (label?.contains(field) ? null : label?.textContent);
}

const WIDTH = 320;
const HEIGHT = 416;
const GAP = 16;

/** Puts the keypad beside the form, level with the field. If there is not enough space, `keys.css` places it. */
function placeBeside(panel: HTMLElement, form: Element, field: Field) {
  const { left, right } = form.getBoundingClientRect();
  const room = WIDTH + 2 * GAP;
  const place = innerWidth - right >= room ? right + GAP : left >= room ? left - GAP - WIDTH : null;
  const top = Math.min(field.getBoundingClientRect().top, innerHeight - HEIGHT - GAP);
  const fits = place !== null && innerHeight >= HEIGHT + 2 * GAP;
  panel.classList.toggle('beside', fits);
  panel.style.inset = fits ? `${Math.max(top, GAP)}px auto auto ${place}px` : '';
}

export function closeKeypad() {
  closePanel(element('virtual-keypad')!);
  finishTyping();
}

/** Whether a key was pressed since the keypad opened for its field. */
let isTypedInto = false;

/** Ends the typing into a field, and fires the events that a browser fires when the user leaves the field. */
function finishTyping() {
  const field = activeKeypadInput;
  activeKeypadInput = null;
  if (!field) return;
  field.removeAttribute('data-typing');
  if (isTypedInto) field.dispatchEvent(new Event('change', { bubbles: true }));
  isTypedInto = false;
  field.dispatchEvent(new FocusEvent('blur'));
}

function updateNumpadPreview() {
  if (activeKeypadInput) showEnd(element('numpad-display')!, contentOf(activeKeypadInput));
}

function typeKey(key: string) {
  const field = activeKeypadInput;
  const value =
    field && afterKey(replacesValue && isReplacedBy(contentOf(field), key) ? '' : contentOf(field), key);
  if (value === null) return;
  replacesValue = false;
  typed = value;
  isTypedInto = true;
  changeField(field!, isNumberField(field!) ? withoutOpenEnd(value) : value);
  updateNumpadPreview();
  if (field!.id === READING_FIELD) operations.checkCompliance();
}

/** Whether the next digit replaces the old value. Otherwise, typing 13 over 12 would make 1213. */
let replacesValue = false;

/**
 * Whether a key replaces the old number instead of continuing it. A "." replaces 0.5, which already has a decimal
 * point, but continues 12, which may become 12.8.
 */
const isReplacedBy = (value: string, key: string) => /[\d-]/.test(key) || (key === '.' && /[.,]/.test(value));

// A number field does not accept an unfinished number such as "12.", so keep the typed text here.
let typed = '';
const isNumberField = (field: Field) => field.type === 'number';
const contentOf = (field: Field) => (isNumberField(field) ? typed : field.value);
const withoutOpenEnd = (value: string) => value.replace(/^-$|\.$/, '');

/** Returns a typed number after one more key, or `null` if the key is not allowed there. */
export function afterKey(value: string, key: string): string | null {
  if (key === 'DEL') return withoutLast(value);
  if (key === '-') return value ? null : '-';
  if (key === '.') return value.includes('.') ? null : `${value || '0'}.`;
  return /^\d$/.test(key) ? value + key : null;
}
