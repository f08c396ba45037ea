/*
 * Whoever comes back signed in waits for the first screen, not for all the others. Those are drawn one by one once it
 * stands, while the page has nothing else to do, and at once when somebody goes there.
 */

import { element } from '../ground/page';

const missing: (() => void)[] = [];

let tell: () => void;

/** Settled once everything is drawn: what fills other places than the first screen waits for it. */
export const wholePage = new Promise<void>((whole) => {
  tell = whole;
});

/** Leaves what draws the page behind its first screen for later, in this order. */
export function drawLater(turns: (() => void)[]) {
  missing.push(...turns);
  element('app')?.addEventListener('click', completePage, { capture: true });
}

/** The longest that a busy page puts off the next turn. */
const LONGEST = 100;

// Not every browser tells when it has nothing to do.
const whenIdle = (turn: (idle?: IdleDeadline) => void) =>
  'requestIdleCallback' in globalThis ? requestIdleCallback(turn, { timeout: LONGEST }) : setTimeout(turn);

let isHeldBack = false;

/** Draws what is missing while nobody waits for anything else. */
export function drawInTurns() {
  isHeldBack = false;
  if (missing.length === 0) return tell();
  whenIdle((idle) => {
    if (isHeldBack) return;
    do missing.shift()?.();
    while (missing.length > 0 && idle?.timeRemaining());
    drawInTurns();
  });
}

/** Lets whoever has just signed in see the first screen first, which then goes on with the others. */
export function holdDrawingBack() {
  isHeldBack = true;
}

/** Draws now what is still missing. Every click behind the sign-in card does so too, before it reaches its button. */
export function completePage() {
  while (missing.length > 0) missing.shift()!();
  tell();
}
