type Field = HTMLInputElement | HTMLTextAreaElement;

/** Texts that somebody has typed into a form and not saved yet. */
const typed = new Set<Field>();

const FORMS = '.mode, .sheet';

/** What only filters is no loss, and `data-kept` marks a form that is kept on the device while it is filled in. */
const NO_LOSS = '.filters, [data-kept], [type="search"], [type="file"], [type="checkbox"], [type="radio"]';

/** Notes what is typed from now on, by hand or with the on-screen keys. */
export const watchTyping = () =>
  document.addEventListener('input', ({ target }) => {
    touched.set(target!, ++touches);
    const isText = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
    if (isText && target.closest(FORMS) && !target.closest(NO_LOSS)) typed.add(target);
  });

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

const others: (() => boolean)[] = [];

/** Counts something else as unsaved while the given function says so: a photo that was taken. */
export const countUnsaved = (isThere: () => boolean) => void others.push(isThere);

/** Whether a form still holds what was typed into it. */
export const isAnythingUnsaved = () =>
  [...typed].some((field) => field.isConnected && field.value !== field.defaultValue) ||
  others.some((isThere) => isThere());

/** Forgets what was typed in the screen or sheet of a button that has saved it; without a button, everything. */
export function forgetTyped(button?: Element | null) {
  const form = button?.closest(FORMS);
  for (const field of typed) if (!form || form.contains(field)) typed.delete(field);
}
