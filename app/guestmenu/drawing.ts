import { nothing, render } from 'lit-html';

type Region = 'menu' | 'rounds' | 'categories' | 'chips' | 'footer' | 'cart bar' | 'rest of the order';

const regions = new Map<Region, () => void>();

/** Says how a region of the page is drawn. Whoever changes what it shows need not know who draws it. */
export const drawWith = (region: Region, draw: () => void) => void regions.set(region, draw);

export function redraw(...changed: Region[]) {
  for (const region of changed) regions.get(region)?.();
}

/** What stood in each part of the page once it was drawn. */
const drawn = new WeakMap<HTMLElement, string>();

/**
 * Draws a part of the page. Where the browser of a guest from abroad has translated it, other texts stand in the place of
 * ours, which nothing that is drawn later would reach: a dish with nuts kept its name above what is left without them. There
 * all is drawn anew, and translated again. Not every browser leaves a mark of it, but the words are others.
 */
export function draw(content: unknown, place: HTMLElement) {
  if (drawn.has(place) && drawn.get(place) !== place.textContent) render(nothing, place);
  render(content, place);
  drawn.set(place, place.textContent);
}
