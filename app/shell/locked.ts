/** The last save of each form: only with it does the form open again. */
const lastOf = new WeakMap<HTMLElement, Promise<unknown>>();

/**
 * Keeps what somebody has sent as it is until it is safe. What they count on meanwhile would be saved with the next
 * record, together with what was saved already.
 */
export async function locked<T>(form: HTMLElement, saving: () => Promise<T>): Promise<T> {
  const typedIn = form.contains(document.activeElement) && (document.activeElement as HTMLElement);
  form.inert = true;
  form.ariaBusy = 'true';
  const saved = saving();
  lastOf.set(form, saved);
  try {
    return await saved;
  } finally {
    if (lastOf.get(form) === saved) unlock(form);
    // Whoever works with the keys goes on where they were.
    if (typedIn && document.activeElement === document.body) typedIn.focus({ preventScroll: true });
  }
}

/** Opens a form for the next record, also while the last one is still on its way. */
export function unlock(form: HTMLElement) {
  form.inert = false;
  form.ariaBusy = null;
}
