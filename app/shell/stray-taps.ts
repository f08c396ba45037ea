import { LAYERS } from './top-layer';

/** Taps that follow each other so soon (milliseconds) and so near (pixels) are one double tap. */
const SOON = 400;
const NEAR = 30;

/**
 * Lets the second tap of a double tap count only on what the first one has met. It would press unseen what the first has
 * just opened there, or put in the place of its button. (Debounce)
 */
export function ignoreStrayTaps() {
  const tapsSoFar = countTaps();
  let first: Element | undefined;
  const layerOf = (pressed?: Element) => pressed?.closest(LAYERS);
  const take = (event: MouseEvent) => {
    const pressed = event.target as Element;
    // A button that is pressed with the keyboard, or by the page itself, counts no taps.
    const isRepeated = event.detail > 0 && Math.max(event.detail, tapsSoFar()) > 1;
    if (isRepeated && (!first?.isConnected || layerOf(first) !== layerOf(pressed))) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else first = pressed.closest('button') ?? pressed;
  };
  addEventListener('click', take, true);
}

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
