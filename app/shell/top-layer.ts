/** All layers above the page, for staff and guests. */
export const LAYERS = '.overlay, .shade, .layer';

const FOCUSABLE = 'a[href], button, input, select, textarea, summary, [tabindex="0"]';

/** Keeps the focus in the topmost layer, so that the keyboard cannot press anything hidden beneath it. */
export function keepFocusOnTop() {
  document.addEventListener('keydown', (event) => {
    const layer = event.key === 'Tab' && topLayer();
    if (!layer) return;
    const stops = [...layer.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
      (stop) => stop.checkVisibility() && !stop.matches(':disabled'),
    );
    const at = document.activeElement;
    const ahead = event.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
    if (at && layer.contains(at) && stops.some((stop) => at.compareDocumentPosition(stop) & ahead)) return;
    event.preventDefault();
    (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
  });
}

/** Lets Escape press the × of the topmost layer. Layers without a × handle the key themselves, or stay open. */
export function closeWithEscape() {
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.defaultPrevented || isOpenList(event.target)) return;
    pressCross(topLayer());
  });
}

/** Closes a layer by clicking its ×. A layer without a × stays open. */
export function pressCross(layer: HTMLElement | undefined) {
  const cross = layer?.querySelector<HTMLElement>('[data-cross]');
  if (cross?.checkVisibility()) cross.click();
}

/** Escape first closes an open select. Browsers without `:open` do not report the key in that case. */
const isOpenList = (target: EventTarget | null) =>
  target instanceof HTMLSelectElement && CSS.supports('selector(:open)') && target.matches(':open');

/** Returns the topmost open layer of the page, such as a dialog. Toasts do not count. */
export function topLayer(): HTMLElement | undefined {
  const height = (layer: HTMLElement) => Number(getComputedStyle(layer).zIndex) || 0;
  return [...document.querySelectorAll<HTMLElement>(LAYERS)]
    .filter((layer) => layer.checkVisibility() && !layer.matches('.passing'))
    .sort((one, other) => height(one) - height(other))
    .at(-1);
}
