import type { Progress } from '../ground/files';
import { field } from '../ground/page';
import { showFailure } from './dialogs';
import { text } from './dictionary';
import { keepFocus } from './focus';

let busyButtons = 0;
export const isAnyButtonBusy = () => busyButtons > 0;

/**
 * Disables a button and shows `busyText` on it until the work has ended. This prevents a double submission. If `work`
 * throws an error, the user sees it.
 */
export async function whileButtonWorks(
  pressed: string | HTMLButtonElement,
  busyText: string,
  work: (progress: Progress) => Promise<void>,
) {
  const button = typeof pressed === 'string' ? field<HTMLButtonElement>(pressed) : pressed;
  if (!button.disabled) await keepFocus(button, () => showWork(button, busyText, work));
}

async function showWork(
  button: HTMLButtonElement,
  busyText: string,
  work: (progress: Progress) => Promise<void>,
) {
  // Keep the label's own nodes: lit-html may update them while the button is busy.
  const label = document.createElement('span');
  label.append(...button.childNodes);
  button.replaceChildren(busyText);
  button.disabled = true;
  button.ariaBusy = 'true';
  busyButtons++;
  try {
    await work((share) => button.replaceChildren(`${busyText} ${Math.floor(share * 100)}%`));
  } catch (error) {
    console.error(error);
    showFailure(text('js_errore'), error);
  } finally {
    busyButtons--;
    button.replaceChildren(...label.childNodes);
    button.disabled = false;
    button.ariaBusy = null;
  }
}

/** Marks the clicked element as busy until the work has ended, but does not block further clicks. */
export async function whileAtWork({ currentTarget }: Pick<Event, 'currentTarget'>, work: unknown) {
  const pressed = currentTarget as HTMLElement;
  pressed.ariaBusy = 'true';
  busyButtons++;
  try {
    await work;
  } finally {
    busyButtons--;
    pressed.ariaBusy = null;
  }
}
