import { element } from '../ground/page';

/** The content moves faster than the mouse, so that a short pull shows the end of a row. */
const SPEED = 1.5;

/** In px. A movement up to this length is still a click. */
const CLICK_TOLERANCE = 5;

/** Lets the user scroll a long row by dragging it with the mouse. */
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
    const distance = event.pageX - from.x;
    hasMoved ||= Math.abs(distance) > CLICK_TOLERANCE;
    row.scrollLeft = from.scroll - distance * SPEED;
  });
  // Ignore the click that follows a drag.
  row.addEventListener(
    'click',
    (event) => {
      if (hasMoved && event.detail) event.stopPropagation();
    },
    { capture: true },
  );
}
