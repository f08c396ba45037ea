type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** Fields with unsaved input (dirty fields), each with a function that returns its previous value. */
const unsavedFields = new Map<Field, () => string>();

const FORMS = '.mode, .sheet';

/**
 * Selects and checkboxes count as unsaved input only inside these elements. Elsewhere, a choice takes effect at once.
 */
const CHOICES = 'form, .sheet';

/**
 * Input that never counts as unsaved: filters, searches, and fields with `data-kept`, which are stored at once or easy
 * to choose again.
 */
const HARMLESS = '.filters, [data-kept], [type="search"]';

const isCheckable = ({ type }: Field) => type === 'checkbox' || type === 'radio';
const isText = (field: Field) => field.type !== 'file' && !isCheckable(field) && !isSelect(field);
const isSelect = (field: EventTarget | null) => field instanceof HTMLSelectElement;

const contentOf = (field: Field) =>
  isCheckable(field) ? String((field as HTMLInputElement).checked) : field.value;

/** The value of each select when it got the focus. */
const shownValues = new WeakMap<EventTarget, string>();

/**
 * Returns a function for the value that a field had before the user changed it. For a text field, it reads
 * `defaultValue` at each call, since the stored text may load later.
 */
function contentBefore(field: Field): () => string {
  if (isText(field)) return () => (field as HTMLInputElement).defaultValue;
  const was = isSelect(field)
    ? (shownValues.get(field) ?? field.querySelector<HTMLOptionElement>('option')?.value ?? '')
    : isCheckable(field)
      ? String(field.type === 'checkbox' && !(field as HTMLInputElement).checked)
      : '';
  return () => was;
}

/** Starts to track which fields have unsaved input. */
export function watchTyping() {
  document.addEventListener('focusin', ({ target }) => {
    if (isSelect(target)) shownValues.set(target!, (target as HTMLSelectElement).value);
  });
  document.addEventListener('input', ({ target }) => {
    lastInputOf.set(target!, ++inputCount);
    const field = target as Field;
    if (unsavedFields.has(field) || !field.matches('input, textarea, select') || field.closest(HARMLESS))
      return;
    if (field.closest(FORMS) && (isText(field) || field.closest(CHOICES)))
      unsavedFields.set(field, contentBefore(field));
  });
  watchCamera();
}

/** Set while the user takes a photo or chooses a file: the page must not reload meanwhile. */
let isPickingFile = false;

function watchCamera() {
  document.addEventListener('click', ({ target }) => {
    if ((target as HTMLInputElement).type === 'file') isPickingFile = true;
  });
  const end = () => {
    isPickingFile = false;
  };
  // Some browsers do not fire `cancel` when the user closes the file chooser, so the next touch also counts as its end.
  for (const event of ['change', 'cancel', 'pointerdown']) document.addEventListener(event, end, true);
}

/** The number of the latest change in any field. `lastInputOf` contains the number of each field's latest change. */
let inputCount = 0;
const lastInputOf = new WeakMap<EventTarget, number>();

/**
 * Returns a function that tells whether a field or form was edited after this call. Such edits must not be overwritten
 * when a save ends.
 */
export function trackEdits(): (place: Element) => boolean {
  const before = inputCount;
  return (place) =>
    [place, ...place.querySelectorAll('input, select, textarea')].some(
      (field) => lastInputOf.get(field)! > before,
    );
}

/**
 * Functions that tell whether there is unsaved work besides `unsavedFields`, such as a photo. Work under `store` is
 * lost when the user leaves the store, work under `page` only when the page closes.
 */
const otherChecks = { store: [] as (() => boolean)[], page: [] as (() => boolean)[] };

/**
 * Adds a check for other unsaved work, such as a photo. Use `page` for work that is lost only when the page closes,
 * such as an unfinished message.
 */
export const addUnsavedCheck = (isThere: () => boolean, lostWith: keyof typeof otherChecks = 'store') =>
  void otherChecks[lostWith].push(isThere);

/** Whether unsaved input no longer counts: its field was removed, or is a choice in a closed dialog. */
const isGone = (field: Field) =>
  !field.isConnected || (!isText(field) && field.closest('.overlay.hidden') !== null);

/** Whether closing the page, or leaving the open store, would lose unsaved work. */
export const isAnythingUnsaved = (lostWith: keyof typeof otherChecks = 'page') =>
  isPickingFile ||
  [...unsavedFields].some(([field, before]) => !isGone(field) && contentOf(field) !== before()) ||
  otherChecks.store.some((isThere) => isThere()) ||
  (lostWith === 'page' && otherChecks.page.some((isThere) => isThere()));

/** Forgets the unsaved input in a button's form, or else in its card, dialog or screen; without a button, all of it. */
export function forgetUnsaved(button?: Element | null) {
  const form = button && ((button as HTMLButtonElement).form ?? button.closest(`.card, ${FORMS}`));
  for (const field of unsavedFields.keys()) if (!form || form.contains(field)) unsavedFields.delete(field);
}
