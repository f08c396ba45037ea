type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** What somebody has typed, chosen or ticked and not saved yet (dirty fields), and what each field held before. */
const entered = new Map<Field, () => string>();

const FORMS = '.mode, .sheet';

/** What is chosen or ticked elsewhere takes effect at once. */
const CHOICES = 'form, .sheet';

/**
 * What only filters or leads somewhere is no loss, and `data-kept` marks what is kept on the device or stored at once, or chosen again
 * in one touch.
 */
const NO_LOSS = '.filters, [data-kept], [type="search"]';

const isTicked = ({ type }: Field) => type === 'checkbox' || type === 'radio';
const isText = (field: Field) => field.type !== 'file' && !isTicked(field) && !isSelect(field);
const isSelect = (field: EventTarget | null) => field instanceof HTMLSelectElement;

const contentOf = (field: Field) =>
  isTicked(field) ? String((field as HTMLInputElement).checked) : field.value;

/** What each select showed when somebody came to it. */
const shown = new WeakMap<EventTarget, string>();

/** What a field held before it was touched just now. A stored text may come later: it stands in its field as the default. */
function contentBefore(field: Field): () => string {
  if (isText(field)) return () => (field as HTMLInputElement).defaultValue;
  const was = isSelect(field)
    ? (shown.get(field) ?? field.querySelector<HTMLOptionElement>('option')?.value ?? '')
    : isTicked(field)
      ? String(field.type === 'checkbox' && !(field as HTMLInputElement).checked)
      : '';
  return () => was;
}

/** Notes what is entered from now on, by hand or with the on-screen keys. */
export function watchTyping() {
  document.addEventListener('focusin', ({ target }) => {
    if (isSelect(target)) shown.set(target!, (target as HTMLSelectElement).value);
  });
  document.addEventListener('input', ({ target }) => {
    touched.set(target!, ++touches);
    const field = target as Field;
    if (entered.has(field) || !field.matches('input, textarea, select') || field.closest(NO_LOSS)) return;
    if (field.closest(FORMS) && (isText(field) || field.closest(CHOICES)))
      entered.set(field, contentBefore(field));
  });
  watchCamera();
}

/** Set while somebody has left the page for the camera, or looks for a file: they have to find it as it was. */
let isPhotoAwaited = false;

function watchCamera() {
  document.addEventListener('click', ({ target }) => {
    if ((target as HTMLInputElement).type === 'file') isPhotoAwaited = true;
  });
  const end = () => {
    isPhotoAwaited = false;
  };
  // Not every browser tells that no photo was taken.
  for (const event of ['change', 'cancel', 'pointerdown']) document.addEventListener(event, end, true);
}

/** All that is typed, chosen and ticked is counted, and each field knows when it was touched last. */
let touches = 0;
const touched = new WeakMap<EventTarget, number>();

/**
 * Tells from now on whether somebody has typed on in a field, or anywhere in a form. Whoever corrects a price while it is
 * being saved must find it there afterwards.
 */
export function fromNowOn(): (place: Element) => boolean {
  const before = touches;
  return (place) =>
    [place, ...place.querySelectorAll('input, select, textarea')].some(
      (field) => touched.get(field)! > before,
    );
}

/** What else may be lost: with the store that is left, or only with the page. */
const others = { store: [] as (() => boolean)[], page: [] as (() => boolean)[] };

/**
 * Counts something else as unsaved while the given function says so: a photo that was taken. What is still there when
 * somebody comes back from another store, as a message that was begun, is lost with the `page` alone.
 */
export const countUnsaved = (isThere: () => boolean, lostWith: keyof typeof others = 'store') =>
  void others[lostWith].push(isThere);

/** A choice in a sheet that was closed is made anew when it opens again. */
const isGone = (field: Field) =>
  !field.isConnected || (!isText(field) && field.closest('.overlay.hidden') !== null);

/** Whether anything that was entered would be lost with the page, or with the open store. */
export const isAnythingUnsaved = (lostWith: keyof typeof others = 'page') =>
  isPhotoAwaited ||
  [...entered].some(([field, before]) => !isGone(field) && contentOf(field) !== before()) ||
  others.store.some((isThere) => isThere()) ||
  (lostWith === 'page' && others.page.some((isThere) => isThere()));

/**
 * Forgets what was entered in the form of a button that has saved it, or else in its card or sheet; without a button,
 * everything.
 */
export function forgetTyped(button?: Element | null) {
  const form = button && ((button as HTMLButtonElement).form ?? button.closest(`.card, ${FORMS}`));
  for (const field of entered.keys()) if (!form || form.contains(field)) entered.delete(field);
}
