import { field } from '../ground/page';
import { showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { locked } from '../shell/locked';
import { save } from '../shell/saving';
import { type Archive, filePaper, type Paper, storePaper } from './paper-record';

/**
 * Saves what a form says, and empties it. Until then it takes nothing: what is typed for the next product would be
 * saved with the sheet of this one. A day that is half typed, or in the year 27, is shown to whoever typed it.
 */
export async function saveForm<Prepared>(
  button: string,
  saving: Omit<Parameters<typeof save<Prepared>>[0], 'button'>,
) {
  const form = field<HTMLButtonElement>(button).form!;
  const days = [...form.querySelectorAll<HTMLInputElement>('[type="date"]')];
  if (!days.every((day) => day.reportValidity())) return false;
  return locked(form, () => save<Prepared>({ button, empty: () => form.reset(), ...saving }));
}

/** Sends a chosen file and then lists it, so that no list names a file that never arrived. */
export const upload = (
  archive: Archive,
  file: File,
  paper: Pick<Paper, 'nome' | 'scadenza' | 'operatore'>,
  button: string,
  failure = text('js_errore_caricamento') as string,
) =>
  saveForm(button, {
    says: `⏳ ${text('js_caricamento_corso')}`,
    prepare: (progress) => storePaper(archive, file, progress),
    write: (stored) => filePaper(archive, { ...paper, ...stored }),
    failed: (error) => showFailure(failure, error),
  });
