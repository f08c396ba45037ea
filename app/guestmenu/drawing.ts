import { nothing, render } from 'lit-html';

type Region = 'menu' | 'rounds' | 'categories' | 'chips' | 'footer' | 'cart bar' | 'rest of the order';

const regions = new Map<Region, () => void>();

/** Says how a region of the page is drawn. Whoever changes what it shows need not know who draws it. */
export const drawWith = (region: Region, draw: () => void) => void regions.set(region, draw);

export function redraw(...changed: Region[]) {
  for (const region of changed) regions.get(region)?.();
}

/** The parts of the page in which somebody else has changed something since they were drawn, and who looks out for it. */
const changed = new WeakSet<HTMLElement>();
const watchers = new WeakMap<HTMLElement, MutationObserver>();

/**
 * Draws a part of the page. Where the browser of a guest from abroad has translated it, other texts stand in the place of
 * ours, which nothing that is drawn later would reach: a dish with nuts kept its name above what is left without them. There
 * all is drawn anew, and translated again. Not every browser leaves a mark of it.
 */
export function draw(content: unknown, place: HTMLElement) {
  const watcher = watchers.get(place) ?? new MutationObserver(() => changed.add(place));
  watchers.set(place, watcher);
  watcher.disconnect();
  if (changed.delete(place)) render(nothing, place);
  render(content, place);
  watcher.observe(place, { childList: true, characterData: true, subtree: true });
}
