import { render, type TemplateResult } from 'lit-html';
import { pause } from '../ground/timeouts';
import { focused } from '../shell/focus';
import { dialogIsGone } from '../shell/print';
import labelStyle from './label.css?inline';

/*
 * Labels are laid out in an invisible frame of their own, where no style of the page reaches them: to be handed to the
 * device's print dialog, or to be turned into a picture for a label printer.
 */

/** Gives the work labels that are laid out, one element each, and takes them away after it. */
export async function withLabels<T>(
  labels: TemplateResult[],
  work: (laidOut: HTMLElement[], frame: Window) => Promise<T>,
): Promise<T> {
  const frame = document.createElement('iframe');
  frame.className = 'label-frame';
  frame.tabIndex = -1;
  frame.ariaHidden = 'true';
  // A page without its type would be laid out by the rules of the last century.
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
      if (isTooLarge(text)) markEnds(text);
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

/** What must be read whole gets smaller until its box holds it. */
function shrink(text: HTMLElement) {
  const smallest = Number(text.dataset.smallest);
  let size = Number.parseFloat(getComputedStyle(text).fontSize);
  while (isTooLarge(text) && size > smallest) {
    size = Math.max(size - 0.25, smallest);
    text.style.fontSize = `${size}px`;
  }
}

/**
 * Cuts the texts of a box to what it holds, and lets everybody see that they go on. The longest give way: the traces stay where the
 * allergens alone are too many.
 */
function markEnds(box: HTMLElement) {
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

/** On an enlarged screen two equal widths differ by less than that. A browser cuts what is more than this too wide. */
const NO_DIFFERENCE = 0.001;

/** An element's own figures are rounded, and half a dot too much costs a name its last letters. */
function isTooLarge(box: HTMLElement) {
  const words = box.ownerDocument.createRange();
  words.selectNodeContents(box);
  return (
    box.scrollWidth > box.clientWidth ||
    box.scrollHeight > box.clientHeight ||
    words.getBoundingClientRect().width > box.getBoundingClientRect().width + NO_DIFFERENCE
  );
}

/** The print dialog takes what stands in the frame at that moment. */
const TIME_TO_DRAW = 500;

/** Hands labels to the device's print dialog, each on a page of its own. */
export async function printPages(labels: TemplateResult[]) {
  const before = focused() as HTMLElement | null;
  await withLabels(labels, async (_, frame) => {
    frame.focus();
    await pause(TIME_TO_DRAW);
    frame.print();
    (frame.frameElement as HTMLElement).blur();
    before?.focus({ preventScroll: true });
    await dialogIsGone();
  });
}

/** Draws a label that is laid out, black on white. The picture may be larger than the label. */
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

/** Characters that a picture's markup cannot hold, half an emoji for one, would cost the whole label. */
const NOT_FOR_MARKUP = /[^\t\n\r\u{20}-\u{d7ff}\u{e000}-\u{fffd}\u{10000}-\u{10ffff}]/gu;

const asMarkup = (page: Element) => new XMLSerializer().serializeToString(page).replace(NOT_FOR_MARKUP, '');
