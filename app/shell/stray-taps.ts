import { LAYERS } from './top-layer';

/**
 * Two taps within this time (ms) and distance (px) are a double tap. Elements that have just changed or moved also
 * ignore taps for this time: the finger was already on its way.
 */
const DOUBLE_TAP_TIME = 400;
const DOUBLE_TAP_DISTANCE = 30;

/**
 * Ignores a tap if its target has just changed: for example, the second tap of a double tap when the first has opened a
 * dialog.
 */
export function ignoreStrayTaps() {
  const tapsSoFar = countTaps();
  let first: Element | undefined;
  let purpose = '';
  let question: string | undefined;
  let touchedElement: Element | undefined;
  let touchedFor = '';
  const layerOf = (pressed?: Element) => pressed?.closest<HTMLElement>(LAYERS);
  const touch = (event: PointerEvent) => {
    touchedElement = pressedBy(event);
    touchedFor = purposeOf(touchedElement);
  };
  const take = (event: MouseEvent) => {
    const pressed = pressedBy(event);
    // Touching a button takes the focus from a field. This may change what the button does before the finger is lifted.
    const hasButtonChanged =
      event.detail > 0 && pressed === touchedElement && purposeOf(pressed) !== touchedFor;
    // Clicks by the keyboard or by the page itself have a `detail` of 0.
    const isRepeated = event.detail > 0 && Math.max(event.detail, tapsSoFar()) > 1;
    const layer = layerOf(pressed);
    const isGone = !first?.isConnected || layerOf(first) !== layer || question !== layer?.dataset.question;
    const isUndoing = pressed === first && purposeOf(pressed) !== purpose;
    if (hasButtonChanged || (isRepeated && (isGone || isUndoing))) {
      event.preventDefault();
      event.stopImmediatePropagation();
      return;
    }
    first = pressed;
    purpose = purposeOf(pressed);
    question = layer?.dataset.question;
  };
  addEventListener('pointerdown', touch, true);
  addEventListener('click', take, true);
}

const pressedBy = ({ target }: Event) => (target as Element).closest('button') ?? (target as Element);

/**
 * Returns a button's title and pressed state, which tell what a tap on it does. The first tap of a double tap can
 * change this: the second could mark a paid bill as unpaid.
 */
const purposeOf = (pressed: Element) => `${pressed.getAttribute('title')} ${pressed.ariaPressed}`;

/** Counts the quick taps of a finger. Browsers on iPhones and iPads do not: they report each tap as the first. */
function countTaps() {
  let taps = 0;
  let last: PointerEvent | undefined;
  const count = (event: PointerEvent) => {
    const isNext =
      event.pointerType === 'touch' &&
      last !== undefined &&
      event.timeStamp - last.timeStamp < DOUBLE_TAP_TIME &&
      Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY) < DOUBLE_TAP_DISTANCE;
    taps = isNext ? taps + 1 : 1;
    last = event;
  };
  addEventListener('pointerdown', count, true);
  return () => taps;
}

/** Ignores taps on a new or moved element for a moment: they were meant for what was there before. */
export const pauseTaps = (place: Element) =>
  place.animate({ pointerEvents: ['none', 'none'] }, DOUBLE_TAP_TIME);

/**
 * For a moment, ignores taps on and beside on-screen keys that have just opened. The page above the keys has moved, so
 * the second tap of a double tap could hit something else.
 */
export function blockTapsOnKeys(keys: HTMLElement) {
  keys.animate({ pointerEvents: ['auto', 'auto'] }, DOUBLE_TAP_TIME);
  pauseTaps(keys.firstElementChild!);
}

/**
 * Redraws entries that may move while the user taps them, for example when a new order arrives. Those that have moved,
 * grown or appeared ignore taps for a moment. Otherwise, a cook could finish the course of the wrong table.
 */
export function drawWithTapGuard(place: Element, draw: () => void, selector = 'li, article') {
  const entries = () => [...place.querySelectorAll(selector)];
  const before = new Map(entries().map((entry) => [entry, placeOf(entry)]));
  draw();
  if (!before.size) return;
  // Measure all entries before changing any, or the browser recalculates the styles for each.
  const moved = entries().filter((entry) => placeOf(entry) !== before.get(entry));
  for (const entry of moved) pauseTaps(entry);
}

/**
 * The position and size of a list entry. Entries outside the screen all get the same value: pausing taps on them, too,
 * would be slow on a tablet.
 */
function placeOf(entry: Element) {
  const { x, y, width, height, bottom } = entry.getBoundingClientRect();
  const isInSight = bottom > 0 && y < innerHeight;
  return isInSight ? [x, y, width, height].map(Math.round).join(' ') : 'out of sight';
}
