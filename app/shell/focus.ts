/** The busy button that had the focus when its work began. */
let busyButton: HTMLElement | undefined;

/** The focused element, or the busy button that will get the focus back. */
export const focusedElement = () =>
  document.activeElement === document.body && busyButton ? busyButton : document.activeElement;

/** Returns the focus to a button after its work, unless the user has moved on. */
export async function keepFocus<T>(button: HTMLElement, work: () => Promise<T>): Promise<T> {
  const hadFocus = document.activeElement === button;
  if (hadFocus) busyButton = button;
  try {
    return await work();
  } finally {
    if (busyButton === button) busyButton = undefined;
    if (hadFocus && document.activeElement === document.body) button.focus({ preventScroll: true });
  }
}

/**
 * Redraws a list. If the focused element disappears, the focus stays in the list: otherwise, keyboard and screen reader
 * would start again at the top of the page.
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
  // Focus the entry, not one of its buttons: a second key press would click that by mistake.
  (next ?? place).focus({ preventScroll });
}
