import { nothing, render } from 'lit-html';

type Region = 'menu' | 'rounds' | 'categories' | 'chips' | 'footer' | 'cart bar' | 'rest of the order';

const regions = new Map<Region, () => void>();

/** Registers a region's drawing function. Other modules then need only `redraw`. */
export const drawWith = (region: Region, draw: () => void) => void regions.set(region, draw);

export function redraw(...changed: Region[]) {
  for (const region of changed) regions.get(region)?.();
}

/** Elements that a translation has changed since they were drawn, and the observers that notice it. */
const changed = new WeakSet<HTMLElement>();
const watchers = new WeakMap<HTMLElement, MutationObserver>();

/**
 * Draws a part of the page. If the browser translates the page, it replaces texts, and later changes would not reach
 * them: a dish with nuts would keep its name above the ingredients of another one. So a translated element is emptied
 * and drawn from scratch. The observer is needed because not every browser marks translated pages.
 */
export function draw(content: unknown, place: HTMLElement) {
  const watcher = watchers.get(place) ?? new MutationObserver(() => changed.add(place));
  watchers.set(place, watcher);
  watcher.disconnect();
  if (changed.delete(place)) render(nothing, place);
  render(content, place);
  watcher.observe(place, { childList: true, characterData: true, subtree: true });
}
