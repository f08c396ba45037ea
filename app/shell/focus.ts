/** A button that works takes no second press, and the browser takes the focus from it. */
let resting: HTMLElement | undefined;

/** What has the focus, or gets it back as soon as its work has ended. */
export const focused = () =>
  document.activeElement === document.body && resting ? resting : document.activeElement;

/** Gives a button its focus back after its work, unless somebody has gone on elsewhere. */
export async function keepFocus<T>(button: HTMLElement, work: () => Promise<T>): Promise<T> {
  const hadFocus = document.activeElement === button;
  if (hadFocus) resting = button;
  try {
    return await work();
  } finally {
    if (resting === button) resting = undefined;
    if (hadFocus && document.activeElement === document.body) button.focus({ preventScroll: true });
  }
}

/**
 * Draws a list anew. Where the entry that had the focus is gone, the one in its place gets it: the keyboard and the screen reader
 * would begin at the top of the page. The entry itself, and none of its buttons, which a second press would reach unread.
 */
export function drawKeepingFocus(place: HTMLElement, entries: string, draw: () => void) {
  const before = document.activeElement as HTMLElement | null;
  const isInside = before !== null && before !== place && place.contains(before);
  const entry = isInside ? before.closest(entries) : null;
  const position = [...place.querySelectorAll(entries)].indexOf(entry!);
  const preventScroll = !before?.matches(':focus-visible');
  draw();
  if (!isInside || before.isConnected) return;
  const left = [...place.querySelectorAll<HTMLElement>(entries)];
  const next = position < 0 ? undefined : (left[position] ?? left.at(-1));
  (next ?? place).focus({ preventScroll });
}
