import { render, type TemplateResult } from 'lit-html';
import { pause } from '../ground/timeouts';
import { focusedElement } from '../shell/focus';
import { untilPrintDialogCloses } from '../shell/print';
import labelStyle from './label.css?inline';

/*
 * Labels are rendered in an invisible iframe, so that the page's styles do not affect them. From there they go to the
 * print dialog, or become a picture for a label printer.
 */

/** Renders labels, passes their elements to `work`, and removes them afterwards. */
export async function withLabels<T>(
  labels: TemplateResult[],
  work: (laidOut: HTMLElement[], frame: Window) => Promise<T>,
): Promise<T> {
  const frame = document.createElement('iframe');
  frame.className = 'label-frame';
  frame.tabIndex = -1;
  frame.ariaHidden = 'true';
  // Without a doctype, the browser would use quirks mode.
  frame.srcdoc = '<!doctype html>';
  const isThere = new Promise((loaded) => frame.addEventListener('load', loaded, { once: true }));
  document.body.append(frame);
  try {
    await isThere;
    const { head, body } = frame.contentDocument!;
    head.append(styleElement());
    render(labels, body);
    for (const text of body.querySelectorAll<HTMLElement>('[data-smallest]')) {
      shrink(text);
      if (isTooLarge(text)) text.classList.add('long');
      if (isTooLarge(text)) cutToFit(text);
    }
    return await work([...body.children] as HTMLElement[], frame.contentWindow!);
  } finally {
    frame.remove();
  }
}

function styleElement() {
  const style = document.createElement('style');
  style.textContent = labelStyle;
  return style;
}

/** Reduces the font size until the text fits into its box, or has reached its smallest size. */
function shrink(text: HTMLElement) {
  const smallest = Number(text.dataset.smallest);
  let size = Number.parseFloat(getComputedStyle(text).fontSize);
  while (isTooLarge(text) && size > smallest) {
    size = Math.max(size - 0.25, smallest);
    text.style.fontSize = `${size}px`;
  }
}

/**
 * Cuts the texts of a box until they fit, and marks the cuts. All get the same maximum length, so that a long list of
 * allergens leaves room for the traces.
 */
function cutToFit(box: HTMLElement) {
  const texts = box.matches('p') ? [box] : [...box.querySelectorAll<HTMLElement>('.cuttable')];
  const whole = texts.map((text) => text.textContent!.trim());
  const cutTo = (length: number) => {
    for (const [place, text] of texts.entries()) {
      const words = whole[place]!;
      text.textContent = words.length > length ? `${words.slice(0, length)} […]` : words;
    }
  };
  let [fits, tooMuch] = [0, Math.max(0, ...whole.map(({ length }) => length))];
  while (tooMuch - fits > 1) {
    const middle = Math.floor((fits + tooMuch) / 2);
    cutTo(middle);
    if (isTooLarge(box)) tooMuch = middle;
    else fits = middle;
  }
  cutTo(fits);
}

/** On a zoomed screen, measured widths can be too large by up to this many px. */
const ROUNDING_TOLERANCE = 0.001;

/**
 * Whether a text is too large for its box. `scrollWidth` is rounded, but half a pixel too much already cuts off
 * letters.
 */
function isTooLarge(box: HTMLElement) {
  const words = box.ownerDocument.createRange();
  words.selectNodeContents(box);
  return (
    box.scrollWidth > box.clientWidth ||
    box.scrollHeight > box.clientHeight ||
    words.getBoundingClientRect().width > box.getBoundingClientRect().width + ROUNDING_TOLERANCE
  );
}

/** How long the browser has to draw the labels, in ms. The print dialog only prints what is drawn by then. */
const DRAWING_TIME = 500;

/** Opens the print dialog, with one label per page. */
export async function printPages(labels: TemplateResult[]) {
  const before = focusedElement() as HTMLElement | null;
  await withLabels(labels, async (_, frame) => {
    frame.focus();
    await pause(DRAWING_TIME);
    frame.print();
    (frame.frameElement as HTMLElement).blur();
    before?.focus({ preventScroll: true });
    await untilPrintDialogCloses();
  });
}

/** Returns a picture of a rendered label, in black on white. It may be larger than the label. */
export async function pictureOf(
  label: HTMLElement,
  { width, height, scale }: { width: number; height: number; scale: number },
): Promise<ImageData> {
  const page = document.createElement('div');
  page.append(styleElement(), label.cloneNode(true));
  const drawing = new Image();
  drawing.src = `data:image/svg+xml,${encodeURIComponent(`
    <svg xmlns="http://www.w3.org/2000/svg" width="${width * scale}" height="${height * scale}" viewBox="0 0 ${width} ${height}">
      <foreignObject width="${width}" height="${height}">${asMarkup(page)}</foreignObject>
    </svg>
  `)}`;
  await drawing.decode();
  const canvas = document.createElement('canvas');
  canvas.width = width * scale;
  canvas.height = height * scale;
  const brush = canvas.getContext('2d', { willReadFrequently: true })!;
  brush.fillStyle = '#fff';
  brush.fillRect(0, 0, canvas.width, canvas.height);
  brush.drawImage(drawing, 0, 0);
  return brush.getImageData(0, 0, canvas.width, canvas.height);
}

/** Characters that SVG does not allow, such as half an emoji. With one of them, no label would be drawn. */
const INVALID_IN_SVG = /[^\t\n\r\u{20}-\u{d7ff}\u{e000}-\u{fffd}\u{10000}-\u{10ffff}]/gu;

const asMarkup = (page: Element) => new XMLSerializer().serializeToString(page).replace(INVALID_IN_SVG, '');
