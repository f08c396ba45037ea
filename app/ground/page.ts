import { companyDay, storeNow } from './clock';

/** An element of the page by its identifier. Markup with a given identifier is drawn once, at the start. */
export const element = <T extends HTMLElement>(id: string) => document.getElementById(id) as T | null;

/** A field of a form: an input, unless told otherwise. */
export const field = <T extends HTMLElement = HTMLInputElement>(id: string) => element<T>(id)!;

/** Shows or hides an element by the page's `hidden` class; an element that the page lacks is skipped. */
export const show = (id: string, visible = true) => element(id)?.classList.toggle('hidden', !visible);

export const hide = (...ids: string[]) => {
  for (const id of ids) show(id, false);
};

/** Whether an element and all that it lies in are displayed. Of one that is hidden itself the browser need not be asked. */
export const isDisplayed = (id: string) => {
  const place = element(id);
  return Boolean(place && !place.classList.contains('hidden') && place.checkVisibility());
};

/** Draws something anew from time to time while it is displayed: hours pass also where no record changes. */
export const keepFresh = (id: string, draw: () => void, milliseconds: number) =>
  setInterval(() => isDisplayed(id) && draw(), milliseconds);

/** Draws something anew when it is seen on another day than before: a tablet is never switched off. */
export function keepDaily(id: string, draw: () => void) {
  let day = companyDay(storeNow());
  keepFresh(
    id,
    () => {
      const today = companyDay(storeNow());
      if (today !== day) draw();
      day = today;
    },
    5000,
  );
}

/** Puts text into an element, as text. */
export const write = (id: string, text: string) => {
  const place = element(id);
  if (place) place.textContent = text;
};

let screenChanged = () => {};

/** Runs whenever another screen has come into sight. */
export const whenScreenChanges = (run: () => void) => {
  screenChanged = run;
};

/**
 * Lets whoever uses the keyboard or a screen reader go on at the heading of what has just come into sight, or at the part
 * of it where the work goes on.
 */
export function goOnAt(heading: string | HTMLElement) {
  screenChanged();
  if (document.activeElement?.closest('.overlay:not(.hidden)')) return;
  const place = typeof heading === 'string' ? document.querySelector<HTMLElement>(heading) : heading;
  // A button stays within reach of the tab key.
  if (place && place.tabIndex < 0) place.tabIndex = -1;
  place?.focus({ preventScroll: true });
}

/** Nothing is sent where a form says: what pressing its button or Enter does is up to its screen. */
export const keepFormsHere = () => document.addEventListener('submit', (event) => event.preventDefault());

/**
 * Begins anew where somebody comes back to the page with the browser's way back. It may be shown as it was left, but its database
 * has been closed with it: on an iPhone nothing that is entered there would ever be saved.
 */
export const beginAnewWhenBack = () =>
  addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
  });

/**
 * Empties a form, or another part of the page, as a whole: each field says what it said at first, also one that the form
 * gets one day. What stays for the next record is named by the fields' identifiers.
 */
export function emptyFields(place: Element, stays: string[] = []) {
  for (const field of place.querySelectorAll<HTMLInputElement>('input, textarea, select')) {
    if (stays.includes(field.id)) continue;
    if (field instanceof HTMLSelectElement)
      field.selectedIndex = Math.max(
        0,
        [...field.options].findIndex(({ defaultSelected }) => defaultSelected),
      );
    else if (['checkbox', 'radio'].includes(field.type)) field.checked = field.defaultChecked;
    else field.value = field.type === 'file' ? '' : field.defaultValue;
  }
}

/** Whoever has saved a record at the end of a long form begins the next one where it begins. */
export const showStart = (form: HTMLElement | null) =>
  form?.closest('.managed-form') && form.firstElementChild?.scrollIntoView({ block: 'nearest' });

/** Gives a select its options anew. What was chosen stays chosen; where it is gone, the first option is. */
export function refill(
  id: string,
  options: readonly (readonly [value: string, label: string])[],
  chosen = element<HTMLSelectElement>(id)?.value,
) {
  const select = element<HTMLSelectElement>(id);
  select?.replaceChildren(
    ...options.map(([value, label]) => new Option(label, value, false, value === chosen)),
  );
}
