import { html } from 'lit-html';
import { showCustomConfirm, showFailure } from './dialogs';
import { spoken } from './dictionary';

/**
 * Hands over a file that was written here, as a download. Where the application was opened from the home screen of an iPad or
 * iPhone, a download would lie over it with no way back: there the device's own list asks where the file goes.
 */
export async function saveFile(content: Blob, name: string) {
  const file = new File([content], name, { type: content.type });
  const isOnHomeScreen = 'standalone' in navigator && navigator.standalone === true;
  if (isOnHomeScreen && navigator.canShare?.({ files: [file] })) await share(file);
  else download(file);
}

function download(file: File) {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = file.name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

/** The list opens for a press alone, and the one that wanted the file may be long ago. */
async function share(file: File) {
  const isWanted = await showCustomConfirm(
    html`${file.name}`,
    spoken('Il documento è pronto', 'The document is ready'),
    '📄',
    spoken('Salva o condividi', 'Save or share'),
  );
  // Some devices never tell that their list was closed: nobody waits for it.
  if (isWanted) navigator.share({ files: [file] }).catch(tellUnlessClosed);
}

function tellUnlessClosed(error: Error) {
  // Whoever closes the list has changed their mind.
  if (error.name !== 'AbortError') showFailure('', error);
}
