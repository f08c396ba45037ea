import { render, type TemplateResult } from 'lit-html';
import { dayAhead, dayPast } from './dates';
import { isKiosk } from './kiosk';
import { fillMarkers } from './language';

/** What the on-screen keypad and the on-screen keyboard have in common: keys, and a field that they type into. */

export type Field = HTMLInputElement | HTMLTextAreaElement;

const MOBILE = /Android|webOS|iPhone|iPad|iPod|BlackBerry|IEMobile|Opera Mini/i;

/** Large tablets call themselves computers, and the keys that some of them have for numbers lack the minus of a freezer. */
const isWorkedByFinger = () => matchMedia('(pointer: coarse)').matches;

/** Whether numbers are typed on the screen here. */
export const needsKeypad = () => MOBILE.test(navigator.userAgent) || isWorkedByFinger() || isKiosk();

/**
 * Whether the keypad serves a field: `inputmode="decimal"` brings it. Whole numbers (`numeric`) are typed on what the
 * device has for them, which on a kiosk is nothing. The keypad shows what is typed, so a secret stays without it.
 */
export const isForNumbers = (target: EventTarget | null) =>
  target instanceof HTMLInputElement &&
  target.type !== 'password' &&
  (target.inputMode === 'decimal' || (target.inputMode === 'numeric' && isKiosk()));

export const canBeTypedInto = (field: Field) => !field.disabled && !field.readOnly;

/** Whether the keys are still open for a field. Each key is a change to the page, and "1" may become "12". */
export const isBeingTyped = (field: Field) => field.hasAttribute('data-typing');

/** Gives a field its new content and tells the page, as typing does. */
export function changeField(field: Field, value: string) {
  field.value = value;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  field.dispatchEvent(new Event('change', { bubbles: true }));
}

/**
 * Lets a whole number that is typed take the place of the old one, as on the keypad: beside a 2, a table for 4 would be one for
 * 24, and what keeps for 24 hours would keep for 224.
 */
export function typeOverCounts() {
  const select = ({ target }: Event) =>
    target instanceof HTMLInputElement && target.inputMode === 'numeric' && target.select();
  // Before the keys open on a kiosk, which take the focus.
  document.addEventListener('click', select, { capture: true });
  // The key of a phone that goes on to the next field taps nothing. Whoever comes back from a message goes on typing. What
  // is pressed waits for its click: Safari lets go of a selection that a mouse is pressed on.
  const goOn = (event: FocusEvent) =>
    event.relatedTarget instanceof HTMLInputElement &&
    !(event.target as Element).matches(':active') &&
    select(event);
  document.addEventListener('focusin', goOn);
}

/**
 * For a form that is not done with its first fields. There, the return key goes on to the next one, as Android's does by itself:
 * that of an iPad would record the linen when one kind of it is counted.
 */
export function goOnWithReturn(event: KeyboardEvent) {
  const { target: typedInto } = event;
  if (event.key !== 'Enter' || event.isComposing) return;
  if (!(typedInto instanceof HTMLInputElement) || typedInto.type === 'file' || !typedInto.form) return;
  const ahead = [
    ...typedInto.form.querySelectorAll<HTMLElement>(':is(input, select, textarea):enabled, [type="submit"]'),
  ];
  const next = ahead.slice(ahead.indexOf(typedInto) + 1).find((field) => field.checkVisibility());
  // What stands below the button that sends the form is no part of it, as the switch for kiosks below a password.
  if (!next || next.matches('[type="submit"]')) return;
  event.preventDefault();
  next.focus();
}

/** On an iPad or an iPhone it does so in every form, as on other tablets and phones. */
export function goOnByFinger() {
  document.addEventListener('keydown', (event) => {
    if (isWorkedByFinger() && !event.defaultPrevented) goOnWithReturn(event);
  });
}

/** Opens the calendar or the clock of a field, which a computer leaves to a small sign beside the figures. */
export function openPicker(field: HTMLInputElement) {
  try {
    field.showPicker();
  } catch (error) {
    console.warn(error);
  }
}

/**
 * Whoever types "27" for a year means 2027. The browser takes it for the year 27: nobody would see a reservation of then, and
 * a lot would have expired long ago. Where somebody is booked (`data-ahead`), "2/1" typed in December means January, and where
 * something has happened (`data-past`), "30/12" typed in January means December: a day that was typed with its year, or chosen in
 * the calendar, stays.
 */
export function completeYears() {
  let before = '';
  let [isKeyDown, isYearMeant] = [false, false];
  const complete = ({ target }: Event) => {
    if (!(target instanceof HTMLInputElement) || target.type !== 'date') return;
    if (!target.value || target.value === before) return;
    // In Firefox a fifth figure begins the year anew: 20277 is the year 7, and that is nobody's.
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
    // With its first figure a year is another one.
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
  if (past !== undefined) return dayPast(typed, before);
  return ahead === undefined ? typed : dayAhead(typed, before, ahead === 'stay');
}

export const withoutLast = (value: string) => [...value].slice(0, -1).join('');

/** Draws a panel once, above the page. */
export function drawPanel(panel: TemplateResult) {
  const place = document.createDocumentFragment();
  render(panel, place);
  fillMarkers(place);
  document.body.append(place);
}

/**
 * Calls `press` for each key (an element with `data-key`). A key counts when it is touched, not when it is let
 * go; what closes the panel must wait for the click, or the finger would press what lies beneath.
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

/** Hands what is typed on a real keyboard, or sent by a thermometer that acts as one, to an open panel. */
export function listenToKeyboard(panel: HTMLElement, press: (key: string) => void, close: () => void) {
  panel.addEventListener('keydown', (event) => {
    // For a moment it still has the focus when it is closed: that key means what lay beneath.
    if (event.ctrlKey || event.metaKey || event.altKey || !panel.checkVisibility()) return;
    if (event.key === 'Enter' || event.key === 'Escape') close();
    else if (event.key === 'Backspace') press('DEL');
    else if (event.key.length === 1) press(event.key);
    else return;
    event.preventDefault();
  });
}

/**
 * Shows a panel above everything, and the field in what it leaves of the page. The panel takes the focus, so that the
 * device's own keyboard goes away.
 */
export function openPanel(panel: HTMLElement, field: Field) {
  markTarget(field);
  panel.classList.remove('hidden');
  panel.focus({ preventScroll: true });
  whatIsAsked(field).scrollIntoView({
    behavior: 'smooth',
    block: panel.classList.contains('beside') ? 'nearest' : 'start',
  });
}

/** The field with all that says what goes into it: in a list its whole row, unless that is long. */
function whatIsAsked(field: Field): Element {
  const row = field.closest('li');
  if (row && row.offsetHeight < innerHeight / 3) return row;
  return field.closest('[data-seen-while-typing], .field') ?? field;
}

export function closePanel(panel: HTMLElement) {
  markTarget(null);
  panel.classList.add('hidden');
}

/** Marks the field that the keys type into, as the focus would. */
function markTarget(field: Field | null) {
  document.querySelector('[data-typing]')?.removeAttribute('data-typing');
  field?.setAttribute('data-typing', '');
}

/** Shows the end of a value that is longer than its line. */
export function showEnd(line: HTMLElement, value: string) {
  line.textContent = value;
  line.scrollLeft = line.scrollWidth;
}
