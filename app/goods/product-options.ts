import { element } from '../ground/page';
import { text } from '../shell/dictionary';
import type { Product } from './product-record';

/** Fills a select with products, grouped by category. The chosen product stays selected if it still exists. */
export function offerProducts(
  id: string,
  placeholder: string,
  products: readonly Product[],
  chosen = element<HTMLSelectElement>(id)?.value,
) {
  const select = element<HTMLSelectElement>(id);
  select?.replaceChildren(new Option(placeholder, ''), ...byCategory(products));
  if (select) select.value = products.some(({ code }) => code === chosen) ? chosen! : '';
}

function byCategory(products: readonly Product[]) {
  const groups = new Map<string, HTMLOptGroupElement>();
  // If two products have the same code, offer the later one, as `productOf` does.
  for (const { category, code, name, um1 } of new Map(products.map((one) => [one.code, one])).values()) {
    const heading = category || text('js_scarti_varie');
    const group = groups.get(heading) ?? document.createElement('optgroup');
    group.append(new Option(`[${code}] ${name} (${um1})`, code));
    groups.set(heading, group);
  }
  return [...groups.keys()].sort().map((heading) => {
    const group = groups.get(heading)!;
    group.label = `📂 ${heading.toUpperCase()}`;
    return group;
  });
}
