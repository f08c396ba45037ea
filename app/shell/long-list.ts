import { render } from 'lit-html';
import { element } from '../ground/page';
import { listed } from './listed';

/** How many rows are drawn at a time. The next ones follow when the end of the list comes into view. */
const PAGE_SIZE = 40;

/**
 * A list that may have thousands of rows, in the element `id`. An empty element `<id>-end` must follow it: more rows
 * are drawn when that one becomes visible.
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
  let drawn = PAGE_SIZE;
  let end: IntersectionObserver | undefined;
  const draw = () => render(listed(records.slice(0, drawn), row, none()), element(id)!);
  const drawMore = (seen: IntersectionObserverEntry[]) => {
    if (!seen.at(-1)!.isIntersecting || drawn >= records.length) return;
    drawn += PAGE_SIZE;
    draw();
  };
  return {
    /**
     * Shows the records `found`. After a new search, set `isAnother`: then only the first rows are drawn until the user
     * scrolls.
     */
    show(found: readonly T[], isAnother = false) {
      records = found;
      if (isAnother) drawn = PAGE_SIZE;
      draw();
      if (end) return;
      end = new IntersectionObserver(drawMore);
      end.observe(element(`${id}-end`)!);
    },
    /** Redraws the same records, after a change of other data that their rows show. */
    draw,
  };
}
