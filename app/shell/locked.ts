/**
 * Keeps what somebody has sent as it is until it is safe. What they count on meanwhile would be saved with the next
 * record, together with what was saved already.
 */
export async function locked<T>(form: HTMLElement, saving: () => Promise<T>): Promise<T> {
  const typedIn = form.contains(document.activeElement) && (document.activeElement as HTMLElement);
  form.inert = true;
  form.ariaBusy = 'true';
  try {
    return await saving();
  } finally {
    form.inert = false;
    form.ariaBusy = null;
    // Whoever works with the keys goes on where they were.
    if (typedIn && document.activeElement === document.body) typedIn.focus({ preventScroll: true });
  }
}
