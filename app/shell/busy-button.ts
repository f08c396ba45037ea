import type { Progress } from '../ground/files';
import { field } from '../ground/page';
import { showFailure } from './dialogs';
import { text } from './dictionary';
import { keepFocus } from './focus';

let busyButtons = 0;
export const isAnyButtonBusy = () => busyButtons > 0;

/**
 * Disables a button (its element or ID) and changes its label until the work has ended, against a double submission.
 * The label shows the progress that the work reports. Errors that the work does not handle itself are shown to the
 * user.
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
  // Keep the label's own nodes: if lit-html redraws the button meanwhile, it still updates them.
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

/** Marks the clicked element as busy until the work has ended. Its style or the caller has to block further clicks. */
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
