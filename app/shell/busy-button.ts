import type { Progress } from '../ground/files';
import { field } from '../ground/page';
import { showFailure } from './dialogs';
import { text } from './dictionary';
import { keepFocus } from './focus';

/** So many buttons are at work. */
let working = 0;
export const isButtonWorking = () => working > 0;

/**
 * Shows on a button, given by its identifier or as it was pressed, that its work goes on, and takes no second press
 * until it has ended. Work that sends a file tells the button how far it is. Whoever pressed it hears of a failure that
 * the work itself has no words for. (Double submission)
 */
export async function whileButtonWorks(
  pressed: string | HTMLButtonElement,
  says: string,
  work: (progress: Progress) => Promise<void>,
) {
  const button = typeof pressed === 'string' ? field<HTMLButtonElement>(pressed) : pressed;
  if (!button.disabled) await keepFocus(button, () => showWork(button, says, work));
}

async function showWork(
  button: HTMLButtonElement,
  says: string,
  work: (progress: Progress) => Promise<void>,
) {
  // It stays together: a list that is drawn anew meanwhile still finds what it has written on its button.
  const label = document.createElement('span');
  label.append(...button.childNodes);
  button.replaceChildren(says);
  button.disabled = true;
  button.ariaBusy = 'true';
  working++;
  try {
    await work((share) => button.replaceChildren(`${says} ${Math.floor(share * 100)}%`));
  } catch (error) {
    console.error(error);
    showFailure(text('js_errore'), error);
  } finally {
    working--;
    button.replaceChildren(...label.childNodes);
    button.disabled = false;
    button.ariaBusy = null;
  }
}

/** Shows on what was pressed that its work goes on, and takes no second press until then. It keeps its label. */
export async function whileAtWork({ currentTarget }: Pick<Event, 'currentTarget'>, work: unknown) {
  const pressed = currentTarget as HTMLElement;
  pressed.ariaBusy = 'true';
  working++;
  try {
    await work;
  } finally {
    working--;
    pressed.ariaBusy = null;
  }
}
