/*
 * The sign-in card and the choice of stores appear first. The other parts of the page are drawn one by one while it is
 * idle, or all at once as soon as they are needed.
 */

import { element } from '../ground/page';

const missingParts: (() => void)[] = [];

let resolveDrawn: () => void;

/** Resolves once all parts of the page are drawn. */
export const wholePage = new Promise<void>((whole) => {
  resolveDrawn = whole;
});

/** Draws these parts of the page later, in this order. */
export function drawLater(parts: (() => void)[]) {
  missingParts.push(...parts);
  element('app')?.addEventListener('click', completePage, { capture: true });
}

/** Maximum delay before the next part is drawn, in ms. */
const MAX_DELAY = 100;

// Not every browser has `requestIdleCallback`.
const runWhenIdle = (drawPart: (idle?: IdleDeadline) => void) =>
  'requestIdleCallback' in globalThis
    ? requestIdleCallback(drawPart, { timeout: MAX_DELAY })
    : setTimeout(drawPart);

let isPaused = false;

/** Draws the parts of the page that are still missing, while the browser is idle. */
export function drawInIdleTime() {
  isPaused = false;
  if (missingParts.length === 0) return resolveDrawn();
  runWhenIdle((idle) => {
    if (isPaused) return;
    do missingParts.shift()?.();
    while (missingParts.length > 0 && idle?.timeRemaining());
    drawInIdleTime();
  });
}

/** Stops drawing further parts in idle time, until `drawInIdleTime` is called. */
export function pauseDrawing() {
  isPaused = true;
}

/**
 * Draws all parts of the page that are still missing. A click inside the application calls this before the click
 * reaches its button.
 */
export function completePage() {
  while (missingParts.length > 0) missingParts.shift()!();
  resolveDrawn();
}
