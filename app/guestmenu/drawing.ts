import { nothing, render } from 'lit-html';

type Region = 'menu' | 'rounds' | 'categories' | 'chips' | 'footer' | 'cart bar' | 'rest of the order';

const regions = new Map<Region, () => void>();

/** Sets the function with which `redraw` draws a region of the page. */
export const drawWith = (region: Region, draw: () => void) => void regions.set(region, draw);

export function redraw(...changed: Region[]) {
  for (const region of changed) regions.get(region)?.();
}

/** Elements that the browser has translated since they were drawn, and the observers that notice it. */
const changed = new WeakSet<HTMLElement>();
const watchers = new WeakMap<HTMLElement, MutationObserver>();

/**
 * Draws a part of the page. If the browser has translated it, starts with an empty element: otherwise, a dish could
 * keep the name of another one. The observer is needed because not every browser marks translated pages.
 */
export function draw(content: unknown, place: HTMLElement) {
  const watcher = watchers.get(place) ?? new MutationObserver(() => changed.add(place));
  watchers.set(place, watcher);
  watcher.disconnect();
  if (changed.delete(place)) render(nothing, place);
  render(content, place);
  watcher.observe(place, { childList: true, characterData: true, subtree: true });
}
