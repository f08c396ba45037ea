import { render, type TemplateResult } from 'lit-html';
import { meantBookingDay, meantPastDay } from './dates';
import { isKiosk } from './kiosk';
import { fillMarkers } from './language';

/** What the on-screen keypad and keyboard have in common, and what helps users type on every device. */

export type Field = HTMLInputElement | HTMLTextAreaElement;

const MOBILE = /Android|webOS|iPhone|iPad|iPod|BlackBerry|IEMobile|Opera Mini/i;

/**
 * Large tablets identify as computers. They need the keypad, too: the numeric keyboard of some has no minus sign for a
 * freezer.
 */
const isTouchDevice = () => matchMedia('(pointer: coarse)').matches;

/** Whether this device has the on-screen keypad. */
export const needsKeypad = () => MOBILE.test(navigator.userAgent) || isTouchDevice() || isKiosk();

/**
 * Whether a field uses the keypad: `inputmode="decimal"` does. Whole numbers (`numeric`) are typed on the device's own
 * keys, except on a kiosk, which has none. Password fields never use the keypad, because it shows the text.
 */
export const isForNumbers = (target: EventTarget | null) =>
  target instanceof HTMLInputElement &&
  target.type !== 'password' &&
  (target.inputMode === 'decimal' || (target.inputMode === 'numeric' && isKiosk()));

export const canBeTypedInto = (field: Field) => !field.disabled && !field.readOnly;

/** Whether on-screen keys are still open for a field. Then each key fires `change`, and "1" may still become "12". */
export const isBeingTyped = (field: Field) => field.hasAttribute('data-typing');

/** Sets a field's value, and fires the same events as typing. */
export function changeField(field: Field, value: string) {
  field.value = value;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  field.dispatchEvent(new Event('change', { bubbles: true }));
}

/**
 * Selects a whole number when the user taps its field, so that typing replaces it. Otherwise, a 4 typed after the old 2
 * would make a table for 24.
 */
export function selectNumbersOnFocus() {
  const select = ({ target }: Event) =>
    target instanceof HTMLInputElement && target.inputMode === 'numeric' && target.select();
  // Capture the click: this has to run before the on-screen keys of a kiosk take the focus.
  document.addEventListener('click', select, { capture: true });
  // A phone's "next" key moves the focus to the next field without a click, so select that field's number here.
  const selectAfterNextKey = (event: FocusEvent) =>
    event.relatedTarget instanceof HTMLInputElement &&
    // After a mouse press, the click handler selects the number: Safari drops a selection made before the click.
    !(event.target as Element).matches(':active') &&
    select(event);
  document.addEventListener('focusin', selectAfterNextKey);
}

/**
 * Moves to the next field on Enter. Otherwise, an iPad would submit the form when only its first field is filled in.
 */
export function focusNextOnEnter(event: KeyboardEvent) {
  const { target: typedInto } = event;
  if (event.key !== 'Enter' || event.isComposing) return;
  if (!(typedInto instanceof HTMLInputElement) || typedInto.type === 'file' || !typedInto.form) return;
  const ahead = [
    ...typedInto.form.querySelectorAll<HTMLElement>(':is(input, select, textarea):enabled, [type="submit"]'),
  ];
  const next = ahead.slice(ahead.indexOf(typedInto) + 1).find((field) => field.checkVisibility());
  // Enter in the last field above the submit button submits the form, even if other fields follow below the button,
  // such as the kiosk switch on the sign-in card.
  if (!next || next.matches('[type="submit"]')) return;
  event.preventDefault();
  next.focus();
}

/** On touch devices, Enter usually moves to the next field of a form, instead of submitting the form. */
export function focusNextOnTouchDevices() {
  document.addEventListener('keydown', (event) => {
    if (isTouchDevice() && !event.defaultPrevented) focusNextOnEnter(event);
  });
}

/**
 * Opens the calendar or the clock of a field. Otherwise, a computer opens them only for a click on the field's small
 * icon.
 */
export function openPicker(field: HTMLInputElement) {
  try {
    field.showPicker();
  } catch (error) {
    console.warn(error);
  }
}

/**
 * Corrects the year of a typed date. The browser takes "27" for the year 27, not for 2027. For a booking, "2/1" typed
 * in December means next January.
 */
export function completeYears() {
  let before = '';
  let [isKeyDown, isYearMeant] = [false, false];
  const complete = ({ target }: Event) => {
    if (!(target instanceof HTMLInputElement) || target.type !== 'date') return;
    if (!target.value || target.value === before) return;
    // In Firefox, typing 20277 as the year gives the year 7. Remove such a date.
    const typed = target.value.replace(/^000.*/, '').replace(/^00/, '20');
    const day = isYearMeant ? typed : meantDay(target.dataset, typed, before);
    if (day !== target.value) changeField(target, day);
  };
  document.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLInputElement) before = target.value;
    isYearMeant = false;
  });
  document.addEventListener('input', ({ target }) => {
    if (!(target instanceof HTMLInputElement)) return;
    // Keep the year if the user has typed it, or has chosen the day in the calendar.
    isYearMeant ||= !isKeyDown || (target.value !== '' && target.value.slice(0, 4) !== before.slice(0, 4));
  });
  document.addEventListener('focusout', complete);
  document.addEventListener('keyup', () => {
    isKeyDown = false;
  });
  document.addEventListener(
    'keydown',
    (event) => {
      isKeyDown = true;
      if (event.key === 'Enter') complete(event);
    },
    true,
  );
}

function meantDay({ ahead, past }: DOMStringMap, typed: string, before: string) {
  if (past !== undefined) return meantPastDay(typed, before);
  return ahead === undefined ? typed : meantBookingDay(typed, before, ahead === 'stay');
}

export const withoutLast = (value: string) => [...value].slice(0, -1).join('');

/** Adds a panel to the page, such as the on-screen keyboard. */
export function drawPanel(panel: TemplateResult) {
  const place = document.createDocumentFragment();
  render(panel, place);
  fillMarkers(place);
  document.body.append(place);
}

/**
 * Calls `press` for each key (an element with `data-key`). A key reacts when it is touched, not when it is released. A
 * button that closes the panel must wait for the click, or the finger would press what lies beneath.
 */
export function listenToKeys(panel: HTMLElement, press: (key: string) => void) {
  const pressKey = (event: Event) => {
    const key = (event.target as Element).closest<HTMLElement>('[data-key]')?.dataset.key;
    if (key) press(key);
  };
  panel.addEventListener('pointerdown', (event) => event.button === 0 && pressKey(event));
  // A click without a finger or a mouse: a screen reader, or a script.
  panel.addEventListener('click', (event) => event.detail === 0 && pressKey(event));
  panel.addEventListener('mousedown', (event) => event.preventDefault());
}

/** Passes the keys of a real keyboard, or of a thermometer that acts as one, to an open panel. */
export function listenToKeyboard(panel: HTMLElement, press: (key: string) => void, close: () => void) {
  panel.addEventListener('keydown', (event) => {
    // A closed on-screen keyboard still has the focus for a moment. The keys pressed then are meant for the page.
    if (event.ctrlKey || event.metaKey || event.altKey || !panel.checkVisibility()) return;
    if (event.key === 'Enter' || event.key === 'Escape') close();
    else if (event.key === 'Backspace') press('DEL');
    else if (event.key.length === 1) press(event.key);
    else return;
    event.preventDefault();
  });
}

/**
 * Shows on-screen keys on top of the page, and scrolls their field to where it stays visible. The keys take the focus,
 * which closes the device's own keyboard.
 */
export function openPanel(panel: HTMLElement, field: Field) {
  highlightField(field);
  panel.classList.remove('hidden');
  panel.focus({ preventScroll: true });
  elementToShow(field).scrollIntoView({
    behavior: 'smooth',
    block: panel.classList.contains('beside') ? 'nearest' : 'start',
  });
}

/** The element to scroll to: the field with its caption, or in a list the whole row, unless that is too high. */
function elementToShow(field: Field): Element {
  const row = field.closest('li');
  if (row && row.offsetHeight < innerHeight / 3) return row;
  return field.closest('[data-seen-while-typing], .field') ?? field;
}

export function closePanel(panel: HTMLElement) {
  highlightField(null);
  panel.classList.add('hidden');
}

/** Highlights the field that receives the keys, as the focus would. */
function highlightField(field: Field | null) {
  document.querySelector('[data-typing]')?.removeAttribute('data-typing');
  field?.setAttribute('data-typing', '');
}

/** Shows a value in the element `line`. If the value is too long for it, its end is visible. */
export function showEnd(line: HTMLElement, value: string) {
  line.textContent = value;
  line.scrollLeft = line.scrollWidth;
}
