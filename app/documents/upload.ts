import { field } from '../ground/page';
import { showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { save } from '../shell/saving';
import { type Archive, filePaper, type Paper, storePaper } from './paper-record';

/** Sends a chosen file and then lists it, so that no list names a file that never arrived. Empties the button's form. */
export const upload = (
  archive: Archive,
  file: File,
  paper: Pick<Paper, 'nome' | 'scadenza' | 'operatore'>,
  button: string,
  failure = text('js_errore_caricamento') as string,
) =>
  save({
    button,
    says: `⏳ ${text('js_caricamento_corso')}`,
    prepare: (progress) => storePaper(archive, file, progress),
    write: (stored) => filePaper(archive, { ...paper, ...stored }),
    empty: () => field<HTMLButtonElement>(button).form?.reset(),
    failed: (error) => showFailure(failure, error),
  });
