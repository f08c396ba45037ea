/** What lies over the page, for the staff and for guests. */
export const LAYERS = '.overlay, .shade, .layer';

const STOPS = 'a[href], button, input, select, textarea, summary, [tabindex="0"]';

/** Keeps the keyboard inside the layer that lies on top of the page, so that nothing under it is pressed unseen. */
export function keepFocusOnTop() {
  document.addEventListener('keydown', (event) => {
    const layer = event.key === 'Tab' && topLayer();
    if (!layer) return;
    const stops = [...layer.querySelectorAll<HTMLElement>(STOPS)].filter(
      (stop) => stop.checkVisibility() && !stop.matches(':disabled'),
    );
    const at = document.activeElement;
    const ahead = event.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
    if (at && layer.contains(at) && stops.some((stop) => at.compareDocumentPosition(stop) & ahead)) return;
    event.preventDefault();
    (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
  });
}

/** Lets Escape press the cross of the sheet on top. What has no cross waits for an answer. */
export function closeWithEscape() {
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.defaultPrevented || isOpenList(event.target)) return;
    pressCross(topLayer());
  });
}

/** Closes a layer as its cross does; one without a cross stays. */
export function pressCross(layer: HTMLElement | undefined) {
  const cross = layer?.querySelector<HTMLElement>('[data-cross]');
  if (cross?.checkVisibility()) cross.click();
}

/** In an open list of choices Escape closes that list. Browsers that cannot tell keep the key to themselves then. */
const isOpenList = (target: EventTarget | null) =>
  target instanceof HTMLSelectElement && CSS.supports('selector(:open)') && target.matches(':open');

/** What lies on top of the page and waits for somebody. */
export function topLayer(): HTMLElement | undefined {
  const height = (layer: HTMLElement) => Number(getComputedStyle(layer).zIndex) || 0;
  return [...document.querySelectorAll<HTMLElement>(LAYERS)]
    .filter((layer) => layer.checkVisibility() && !layer.matches('.passing'))
    .sort((one, other) => height(one) - height(other))
    .at(-1);
}
