import { html } from 'lit-html';
import type { Progress } from '../ground/files';
import { isDeviceFull, waitForMemoryClient } from '../ground/full-device';
import { endIdleWait } from '../ground/idle';
import { element, field, showStart } from '../ground/page';
import { failIfFullAndOffline, isSaved } from '../ground/writing';
import { whileButtonWorks } from './busy-button';
import { isUndecided, showFailure, showPassingAlert } from './dialogs';
import { spoken, text } from './dictionary';
import { locked } from './locked';
import { forgetTyped, fromNowOn } from './unsaved';

interface Saving<Prepared> {
  /** The button that was pressed, or its identifier. It works until the record is safe. */
  button?: string | HTMLButtonElement;
  /** What the button says meanwhile. */
  says?: string;
  /**
   * What has to be there before the record can be written: a photo on its way, an answer of the server. A large file
   * tells the button how much of it has left.
   */
  prepare?: (progress?: Progress) => Promise<Prepared>;
  /** Writes, at once: a function of the record's own file. */
  write: (prepared: Prepared) => Promise<unknown>;
  /** Empties the form of the button, which it is given, once it is safe, unless somebody has typed on in it meanwhile. */
  empty?: (form: HTMLFormElement) => unknown;
  /** Tells of a failure, also when it comes after somebody has gone on; without it, a dialog does. */
  failed?: (error: Error) => unknown;
}

/**
 * Saves what somebody has entered, and says whether it is safe: with the server, or without a network in the queue of
 * this device. After a failure, which has been told by then, the form is left as it is.
 */
export async function save<Prepared = void>({
  button,
  says = spoken('Salvataggio...', 'Saving...'),
  prepare,
  write,
  empty,
  failed = (error) => showFailure(text('js_errore'), error),
}: Saving<Prepared>): Promise<boolean> {
  // Whoever saves something wants to see it in its list.
  endIdleWait();
  let saved = false;
  const pressed = typeof button === 'string' ? element(button) : button;
  const form = (pressed as HTMLButtonElement | null)?.form as HTMLFormElement;
  const isTypedOn = fromNowOn();
  const leaveForm = () => {
    if (form && isTypedOn(form)) return false;
    if (pressed) forgetTyped(pressed);
    empty?.(form);
    return Boolean(empty);
  };
  const tell = (error: Error) => {
    if (!isUndecided(error)) return failed(error);
    error.later?.then(leaveForm).then(tellArrived, failed);
    return showFailure('', error);
  };
  const work = async (progress?: Progress) => {
    try {
      await failIfFullAndOffline();
      const prepared = (await prepare?.(progress)) as Prepared;
      if (isDeviceFull()) await waitForMemoryClient();
      saved = await isSaved(write(prepared), tell);
    } catch (error) {
      console.warn(error);
      await tell(error as Error);
    }
  };
  if (button) await whileButtonWorks(button, says, work);
  else await work();
  if (saved && leaveForm()) showStart(form);
  return saved;
}

/**
 * Saves the new record that a form describes, and empties it for the next one. Until then it takes nothing: what is typed for
 * the next product would be saved with the number or the paper of this one. A day that is half typed, or in the year 27, is
 * shown to whoever typed it.
 */
export async function saveForm<Prepared = void>(button: string, saving: Omit<Saving<Prepared>, 'button'>) {
  const form = field<HTMLButtonElement>(button).form!;
  const days = [...form.querySelectorAll<HTMLInputElement>('[type="date"]')];
  if (!days.every((day) => day.reportValidity())) return false;
  return locked(form, () => save<Prepared>({ button, empty: () => form.reset(), ...saving }));
}

const tellArrived = () =>
  showPassingAlert(
    spoken(html`La registrazione è arrivata: è salvata.`, html`The record has arrived: it is saved.`),
    text('js_successo'),
    '✅',
  );
