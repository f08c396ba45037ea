import { element } from '../ground/page';

/** The content runs ahead of the mouse, so that one short pull shows the end of a row. */
const SPEED = 1.5;

/** A hand that presses a tab is never quite still. */
const STILL = 5;

/** Lets a mouse pull a row that is longer than the page, as a finger does. */
export function dragWithMouse(id: string) {
  const row = element(id)!;
  let from: { x: number; scroll: number } | undefined;
  let hasMoved = false;
  const end = () => {
    from = undefined;
    row.style.cursor = 'grab';
  };
  end();
  row.addEventListener('mousedown', ({ pageX }) => {
    from = { x: pageX, scroll: row.scrollLeft };
    hasMoved = false;
    row.style.cursor = 'grabbing';
  });
  row.addEventListener('mouseleave', end);
  row.addEventListener('mouseup', end);
  row.addEventListener('mousemove', (event) => {
    if (!from) return;
    event.preventDefault();
    const way = event.pageX - from.x;
    hasMoved ||= Math.abs(way) > STILL;
    row.scrollLeft = from.scroll - way * SPEED;
  });
  // What was pulled was not pressed.
  row.addEventListener(
    'click',
    (event) => {
      if (hasMoved && event.detail) event.stopPropagation();
    },
    { capture: true },
  );
}
