import { showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { saveForm } from '../shell/saving';
import { type Archive, filePaper, type Paper, storePaper } from './paper-record';

/** Uploads a file and then adds its record, so that no record refers to a missing file. */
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
