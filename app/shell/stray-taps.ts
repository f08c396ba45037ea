import { LAYERS } from './top-layer';

/** Taps that follow each other so soon (milliseconds) and so near (pixels) are one double tap. So long a finger is on its way. */
const SOON = 400;
const NEAR = 30;

/**
 * Lets the second tap of a double tap count only on what the first one has met. It would press unseen what the first has
 * just opened there, or put in the place of its button. And a tap means what its button said when it was touched. (Debounce)
 */
export function ignoreStrayTaps() {
  const tapsSoFar = countTaps();
  let first: Element | undefined;
  let purpose = '';
  let question: string | undefined;
  let touched: Element | undefined;
  let touchedFor = '';
  const layerOf = (pressed?: Element) => pressed?.closest<HTMLElement>(LAYERS);
  const touch = (event: PointerEvent) => {
    touched = pressedBy(event);
    touchedFor = purposeOf(touched);
  };
  const take = (event: MouseEvent) => {
    const pressed = pressedBy(event);
    // The field that somebody leaves for a button may turn it round before the finger is up again.
    const isTurned = event.detail > 0 && pressed === touched && purposeOf(pressed) !== touchedFor;
    // A button that is pressed with the keyboard, or by the page itself, counts no taps.
    const isRepeated = event.detail > 0 && Math.max(event.detail, tapsSoFar()) > 1;
    const layer = layerOf(pressed);
    const isGone = !first?.isConnected || layerOf(first) !== layer || question !== layer?.dataset.question;
    const isUndoing = pressed === first && purposeOf(pressed) !== purpose;
    if (isTurned || (isRepeated && (isGone || isUndoing))) {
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

/** By this a button tells that it now undoes what it has just done: a second tap would leave a bill owed that is paid. */
const purposeOf = (pressed: Element) => `${pressed.getAttribute('title')} ${pressed.ariaPressed}`;

/** Counts the taps of a finger. On iPhones and iPads the browser does not: there, each is a first one. */
function countTaps() {
  let taps = 0;
  let last: PointerEvent | undefined;
  const count = (event: PointerEvent) => {
    const isNext =
      event.pointerType === 'touch' &&
      last !== undefined &&
      event.timeStamp - last.timeStamp < SOON &&
      Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY) < NEAR;
    taps = isNext ? taps + 1 : 1;
    last = event;
  };
  addEventListener('pointerdown', count, true);
  return () => taps;
}

/** Lets what has come up by itself take no tap that was meant for what stood there before. */
export const takeNoTapYet = (place: Element) => place.animate({ pointerEvents: ['none', 'none'] }, SOON);

/** The same for the keys that come up under a tap, and for the page that moves above them: whoever taps twice has tapped once. */
export function coverFromTaps(keys: HTMLElement) {
  keys.animate({ pointerEvents: ['auto', 'auto'] }, SOON);
  takeNoTapYet(keys.firstElementChild!);
}

/**
 * Draws a board that colleagues change while somebody works on it. An entry that moves, grows or is new there takes no tap until
 * the finger that was on its way to another one has come down: it would finish the course of a table that nobody has cooked for.
 */
export function drawUnderFingers(place: Element, draw: () => void, selector = 'li, article') {
  const entries = () => [...place.querySelectorAll(selector)];
  const before = new Map(entries().map((entry) => [entry, placeOf(entry)]));
  draw();
  if (!before.size) return;
  // All are measured before the first one changes: else the browser styles the whole board anew for each.
  const moved = entries().filter((entry) => placeOf(entry) !== before.get(entry));
  for (const entry of moved) takeNoTapYet(entry);
}

/** Where a finger can meet an entry. With all that is out of sight, a slow tablet would stand still for half a second. */
function placeOf(entry: Element) {
  const { x, y, width, height, bottom } = entry.getBoundingClientRect();
  const isInSight = bottom > 0 && y < innerHeight;
  return isInSight ? [x, y, width, height].map(Math.round).join(' ') : 'out of sight';
}
