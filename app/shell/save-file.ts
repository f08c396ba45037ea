import { html } from 'lit-html';
import { pathIn, STALL_TIMEOUT } from '../ground/files';
import { inTime, NoAnswer } from '../ground/timeouts';
import { whileAtWork } from './busy-button';
import { showCustomConfirm, showFailure } from './dialogs';
import { spoken } from './dictionary';

/**
 * Whether the application was opened from the home screen of an iPad or iPhone. There, what opens in another tab elsewhere lies
 * over it with no way back.
 */
export const isOnHomeScreen = () => 'standalone' in navigator && navigator.standalone === true;

/**
 * Hands over a file that was written here, as a download. On a home screen, the device's own list asks where the file goes.
 */
export async function saveFile(content: Blob, name: string) {
  const file = new File([content], name, { type: content.type });
  if (isOnHomeScreen() && navigator.canShare?.({ files: [file] })) await share(file);
  else download(file);
}

/** Lets a stored file go the same way there. One of another address opens in a window that can be closed. */
export function keepFilesApart() {
  document.addEventListener('click', async (event) => {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[target="_blank"]');
    if (!isOnHomeScreen() || link?.origin !== location.origin) return;
    event.preventDefault();
    if (link.ariaBusy) return;
    // A list that is drawn anew meanwhile gives the link to another file.
    const { href } = link;
    try {
      const file = storedFile(href);
      await whileAtWork({ currentTarget: link }, file);
      await saveFile(await file, pathIn(href).split('/').at(-1)!);
    } catch (error) {
      showFailure('', error);
    }
  });
}

/** Reads a file, however slowly it comes: a silent line alone must not keep a button working for ever. */
async function storedFile(address: string): Promise<Blob> {
  const tellLostNetwork = () => {
    throw new NoAnswer('nothing changed');
  };
  const answer = await inTime(fetch(address)).catch(tellLostNetwork);
  if (!answer.ok) throw new Error(`${answer.status} ${answer.statusText}`);
  const reader = answer.body!.getReader();
  const parts: BlobPart[] = [];
  for (;;) {
    const { done, value } = await inTime(reader.read(), 'nothing changed', STALL_TIMEOUT).catch(
      tellLostNetwork,
    );
    if (done) return new Blob(parts, { type: answer.headers.get('content-type')! });
    parts.push(value);
  }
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
