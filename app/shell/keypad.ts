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

/** The on-screen keypad for measured values, on phones, tablets and kiosk devices. */

const READING = 'res-temp-input';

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
  // A press moves the focus before it is over. If the page shrank then, it would end on something else.
  let isPressed = false;
  document.addEventListener('mousedown', () => (isPressed = true), { capture: true });
  document.addEventListener('mouseup', () => (isPressed = false), { capture: true });
  const openAtField = (event: Event) => isForNumbers(event.target) && !isPressed && openDynamicKP(event);
  document.addEventListener('click', openAtField);
  document.addEventListener('focusin', openAtField);
  // What comes next is pressed without closing the keypad first. Its own work comes after: it may open it again.
  // A computer sends a click after something was chosen from a list, which may have opened the keypad.
  const isChoice = ({ target, detail }: MouseEvent) => target instanceof HTMLSelectElement && detail === 0;
  // Whoever taps away a message goes on typing: where the next key was, there may lie the way to save half a number.
  const isMessage = ({ target }: MouseEvent) => (target as Element).closest('.passing') !== null;
  const leave = (event: MouseEvent) =>
    activeKeypadInput &&
    !isForNumbers(event.target) &&
    !panel.contains(event.target as Node) &&
    !isChoice(event) &&
    !isMessage(event) &&
    closeKeypad();
  document.addEventListener('click', leave, { capture: true });
}

/** Opens the keypad on the field of a click or focus event. */
function openDynamicKP(event: Event) {
  openKeypad(event.target as Field);
  if (event.type === 'click') beginsAnew = true;
}

function openKeypad(field = element<HTMLInputElement>(READING) as Field | null) {
  if (!field || !canBeTypedInto(field) || !needsKeypad()) return;
  if (field !== activeKeypadInput) {
    finishTyping();
    beginsAnew = true;
  }
  activeKeypadInput = field;
  typed = field.value;
  const panel = element('virtual-keypad')!;
  element('keypad-title')!.textContent = (field.id !== READING && captionOf(field)) || text('keypad_titolo');
  standBeside(panel, field.closest('form, .sheet, .sys-card') ?? field, field);
  openPanel(panel, field);
  updateNumpadPreview();
}

/** What a field calls itself: the keypad also takes a PIN, a price or litres. */
function captionOf(field: Field) {
  const label = field.labels?.[0];
  const captions = (field.closest('.sys-card') ?? label)?.querySelectorAll<HTMLElement>('h2, span') ?? [];
  // biome-ignore lint/performance/useDomNodeTextContent: a caption also holds its hidden twin in the other language
  const caption = [...captions].find((caption) => caption.checkVisibility())?.innerText ?? field.ariaLabel;
  return caption ?? (label?.contains(field) ? null : label?.textContent);
}

const WIDTH = 320;
const HEIGHT = 416;
const GAP = 16;

/** Puts the keypad beside the form, level with the field. Without room there it stands below the page, which shrinks. */
function standBeside(panel: HTMLElement, form: Element, field: Field) {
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

/** Whether a key was pressed since the keypad came to its field. */
let isTypedInto = false;

/** Tells the page that a value is complete, as a field does that somebody leaves. */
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
    field && afterKey(beginsAnew && takesThePlaceOf(contentOf(field), key) ? '' : contentOf(field), key);
  if (value === null) return;
  beginsAnew = false;
  typed = value;
  isTypedInto = true;
  changeField(field!, isNumberField(field!) ? finished(value) : value);
  updateNumpadPreview();
  if (field!.id === READING) operations.checkCompliance();
}

/**
 * Whether a digit takes the place of what a field holds: after each tap on it. Typed beside a price of 12, 13 would be 1213, and a
 * freezer at -9.5 would be at -19.595, and cold enough. Whoever begins with the point or with ⌫ goes on with the number.
 */
let beginsAnew = false;

/** A number that has its point takes no second one: ".8" typed over 0.5 means 0.8. */
const takesThePlaceOf = (value: string, key: string) =>
  /[\d-]/.test(key) || (key === '.' && /[.,]/.test(value));

// A number field holds finished numbers only and empties itself at "-" and "12.": what is typed is kept here.
let typed = '';
const isNumberField = (field: Field) => field.type === 'number';
const contentOf = (field: Field) => (isNumberField(field) ? typed : field.value);
const finished = (value: string) => value.replace(/^-$|\.$/, '');

/** A measured value after one more key, or `null` when the key makes no sense there. */
export function afterKey(value: string, key: string): string | null {
  if (key === 'DEL') return withoutLast(value);
  if (key === '-') return value ? null : '-';
  if (key === '.') return value.includes('.') ? null : `${value || '0'}.`;
  return /^\d$/.test(key) ? value + key : null;
}
