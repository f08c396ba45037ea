type Region = 'menu' | 'rounds' | 'categories' | 'chips' | 'footer' | 'cart bar' | 'rest of the order';

const regions = new Map<Region, () => void>();

/** Says how a region of the page is drawn. Whoever changes what it shows need not know who draws it. */
export const drawWith = (region: Region, draw: () => void) => void regions.set(region, draw);

export function redraw(...changed: Region[]) {
  for (const region of changed) regions.get(region)?.();
}
