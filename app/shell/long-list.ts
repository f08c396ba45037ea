import { render } from 'lit-html';
import { element } from '../ground/page';
import { listed } from './listed';

/** So many rows are drawn at once, and so many more whenever the end of the list comes into sight. */
const AT_ONCE = 40;

/**
 * A list that may have thousands of rows, in the element with an identifier. Behind it stands an empty element, called
 * the same with `-end`, by which the page notices that somebody has come to the last row.
 *
 *     const products = longList('global-products-list', row, () => text('js_gp_no_risultati'));
 *     products.show(found, true);
 */
export function longList<T extends { id: string }>(
  id: string,
  row: (record: T) => unknown,
  none: () => string,
) {
  let records: readonly T[] = [];
  let drawn = AT_ONCE;
  let end: IntersectionObserver | undefined;
  const draw = () => render(listed(records.slice(0, drawn), row, none()), element(id)!);
  const goOn = (seen: IntersectionObserverEntry[]) => {
    if (!seen.at(-1)!.isIntersecting || drawn >= records.length) return;
    drawn += AT_ONCE;
    draw();
  };
  return {
    /** Shows records; after a search, which is another list, from its beginning. */
    show(found: readonly T[], isAnother = false) {
      records = found;
      if (isAnother) drawn = AT_ONCE;
      draw();
      if (end) return;
      end = new IntersectionObserver(goOn);
      end.observe(element(`${id}-end`)!);
    },
    /** Draws them again: something else has changed that their rows show. */
    draw,
  };
}
