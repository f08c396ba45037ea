import { nothing, render } from 'lit-html';

type Region = 'menu' | 'rounds' | 'categories' | 'chips' | 'footer' | 'cart bar' | 'rest of the order';

const regions = new Map<Region, () => void>();

/** Says how a region of the page is drawn. Whoever changes what it shows need not know who draws it. */
export const drawWith = (region: Region, draw: () => void) => void regions.set(region, draw);

export function redraw(...changed: Region[]) {
  for (const region of changed) regions.get(region)?.();
}

/** What the browser of a guest from abroad leaves in a page that it translates. */
const TRANSLATED = 'html:not([lang="it"]), font, [_msttexthash]';

/**
 * Draws a part of the page. A translated one has other texts in the place of ours, which nothing that is drawn later would
 * reach: a dish with nuts kept its name above what is left without them. There all is drawn anew, and translated again.
 */
export function draw(content: unknown, place: HTMLElement) {
  if (document.querySelector(TRANSLATED)) render(nothing, place);
  render(content, place);
}
