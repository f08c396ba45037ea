import { companyDay, storeNow } from './clock';

export const element = <T extends HTMLElement>(id: string) => document.getElementById(id) as T | null;

/** A form field: an `<input>`, unless the type says otherwise. */
export const field = <T extends HTMLElement = HTMLInputElement>(id: string) => element<T>(id)!;

/** Shows an element, or hides it by the class `hidden`. If the page lacks the element, nothing happens. */
export const show = (id: string, visible = true) => element(id)?.classList.toggle('hidden', !visible);

export const hide = (...ids: string[]) => {
  for (const id of ids) show(id, false);
};

/** Whether an element and all its ancestors are displayed. Checking its own class first is faster. */
export const isDisplayed = (id: string) => {
  const place = element(id);
  return Boolean(place && !place.classList.contains('hidden') && place.checkVisibility());
};

/** Redraws something regularly while it is displayed, since some content changes with the time alone. */
export const keepFresh = (id: string, draw: () => void, milliseconds: number) =>
  setInterval(() => isDisplayed(id) && draw(), milliseconds);

/** Redraws something when a new day has begun: tablets may stay on for weeks. */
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

/** Sets the text of an element. Markup in the text has no effect. */
export const write = (id: string, text: string) => {
  const place = element(id);
  if (place) place.textContent = text;
};

let screenChanged = () => {};

/** Sets a function to run when a new screen may have appeared: each call of `focusOn` runs it. */
export const whenScreenChanges = (run: () => void) => {
  screenChanged = run;
};

/**
 * Moves the focus to a new screen's heading or another element, where users of keyboards and screen readers continue.
 * An open dialog keeps the focus.
 */
export function focusOn(heading: string | HTMLElement) {
  screenChanged();
  if (document.activeElement?.closest('.overlay:not(.hidden)')) return;
  const place = typeof heading === 'string' ? document.querySelector<HTMLElement>(heading) : heading;
  // Headings are not focusable by default, but buttons are.
  if (place && place.tabIndex < 0) place.tabIndex = -1;
  place?.focus({ preventScroll: true });
}

/** The screens handle buttons and Enter themselves: submitting a form would reload the page. */
export const keepFormsFromSubmitting = () =>
  document.addEventListener('submit', (event) => event.preventDefault());

/** Reloads a page that the browser restores when the user goes back: its database is closed, so it can save nothing. */
export const discardRestoredPage = () =>
  addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
  });

/** Resets all fields of a form or another element, except those whose IDs are in `stays`. */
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

/** After saving, scrolls a long form back to its first field, ready for the next record. */
export const showStart = (form: HTMLElement | null) =>
  form?.closest('.managed-form') && form.firstElementChild?.scrollIntoView({ block: 'nearest' });

/**
 * Replaces the options of a select, and selects `chosen`, by default the current value. If no option has this value,
 * the first one is selected.
 */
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
