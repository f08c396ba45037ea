import { html } from 'lit-html';
import type { Progress } from '../ground/files';
import { isDeviceFull, waitForMemoryClient } from '../ground/full-device';
import { endIdleWait } from '../ground/idle';
import { element, field, showStart } from '../ground/page';
import { failIfFullAndOffline, isSaved } from '../ground/writing';
import { whileButtonWorks } from './busy-button';
import { isOutcomeUnknown, showFailure, showPassingAlert } from './dialogs';
import { spoken, text } from './dictionary';
import { locked } from './locked';
import { forgetUnsaved, trackEdits } from './unsaved';

interface Saving<Prepared> {
  /** The pressed button, or its ID. It is busy until the record is safe. */
  button?: string | HTMLButtonElement;
  /** The button's text while it is busy. */
  says?: string;
  /** Runs before the record is written, for example to upload a photo. The button shows the progress of large files. */
  prepare?: (progress?: Progress) => Promise<Prepared>;
  /**
   * Writes the record. Call the function that writes it at once, without any `await` before: otherwise, the user could
   * be told that the record is safe before it is queued.
   */
  write: (prepared: Prepared) => Promise<unknown>;
  /** Clears the button's form once the record is safe, unless the user has typed in it meanwhile. */
  empty?: (form: HTMLFormElement) => unknown;
  /** Reports an error, even if the user has moved on by then. By default, a dialog shows it. */
  failed?: (error: Error) => unknown;
}

/**
 * Saves the user's input, and returns whether it is safe: on the server or, if that is silent, in this device's queue.
 * After an error, which is shown to the user, the form keeps its content.
 */
export async function save<Prepared = void>({
  button,
  says = spoken('Salvataggio...', 'Saving...'),
  prepare,
  write,
  empty,
  failed = (error) => showFailure(text('js_errore'), error),
}: Saving<Prepared>): Promise<boolean> {
  // A list may delay its listener until the user is idle: start it now, so that this record appears at once.
  endIdleWait();
  let saved = false;
  const pressed = typeof button === 'string' ? element(button) : button;
  const form = (pressed as HTMLButtonElement | null)?.form as HTMLFormElement;
  const isTypedOn = trackEdits();
  const leaveForm = () => {
    if (form && isTypedOn(form)) return false;
    if (pressed) forgetUnsaved(pressed);
    empty?.(form);
    return Boolean(empty);
  };
  const tell = (error: Error) => {
    if (!isOutcomeUnknown(error)) return failed(error);
    error.later?.then(leaveForm).then(showArrived, failed);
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
 * Saves a new record from a form, and then clears the form. The form is locked meanwhile, so that the next record does
 * not get mixed up with this one.
 */
export async function saveForm<Prepared = void>(button: string, saving: Omit<Saving<Prepared>, 'button'>) {
  const form = field<HTMLButtonElement>(button).form!;
  const days = [...form.querySelectorAll<HTMLInputElement>('[type="date"]')];
  if (!days.every((day) => day.reportValidity())) return false;
  return locked(form, () => save<Prepared>({ button, empty: () => form.reset(), ...saving }));
}

const showArrived = () =>
  showPassingAlert(
    spoken(html`La registrazione è arrivata: è salvata.`, html`The record has arrived: it is saved.`),
    text('js_successo'),
    '✅',
  );
