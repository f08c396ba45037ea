/** The latest save of each form. The end of an earlier one does not unlock the form. */
const latestSave = new WeakMap<HTMLElement, Promise<unknown>>();

/** Locks a form while its record is being saved. Otherwise, the user could save the same values a second time. */
export async function locked<T>(form: HTMLElement, saving: () => Promise<T>): Promise<T> {
  const typedIn = form.contains(document.activeElement) && (document.activeElement as HTMLElement);
  form.inert = true;
  form.ariaBusy = 'true';
  const saved = saving();
  latestSave.set(form, saved);
  try {
    return await saved;
  } finally {
    if (latestSave.get(form) === saved) unlock(form);
    // Locking the form has taken the focus from the user's field: give it back.
    if (typedIn && document.activeElement === document.body) typedIn.focus({ preventScroll: true });
  }
}

/** Unlocks a form for the next record, even while the last one is still being saved. */
export function unlock(form: HTMLElement) {
  form.inert = false;
  form.ariaBusy = null;
}
