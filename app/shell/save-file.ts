import { html } from 'lit-html';
import { pathIn, STALL_TIMEOUT } from '../ground/files';
import { inTime, NoAnswer } from '../ground/timeouts';
import { whileAtWork } from './busy-button';
import { showCustomConfirm, showFailure } from './dialogs';
import { spoken } from './dictionary';

/**
 * Whether the application was opened from the home screen of an iPad or iPhone. There, a file from our own server would
 * cover it, with no way back.
 */
export const isOnHomeScreen = () => 'standalone' in navigator && navigator.standalone === true;

/**
 * Saves a file as a download. If the application was opened from the home screen of an iPad or iPhone, the share menu
 * asks where to save it.
 */
export async function saveFile(content: Blob, name: string) {
  // Safari keeps only what follows a slash, such as the one in a delivery note's number.
  const file = new File([content], name.replaceAll('/', '_'), { type: content.type });
  if (isOnHomeScreen() && navigator.canShare?.({ files: [file] })) await share(file);
  else download(file);
}

/**
 * If the application was opened from the home screen, a click on a link to a file on our own server saves the file.
 * Other links open in a window that can be closed.
 */
export function saveLinkedFiles() {
  document.addEventListener('click', async (event) => {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[target="_blank"]');
    if (!isOnHomeScreen() || link?.origin !== location.origin) return;
    event.preventDefault();
    if (link.ariaBusy) return;
    // Read the address now: if the list is redrawn meanwhile, the link may lead to another file.
    const { href } = link;
    try {
      const file = downloadFile(href);
      await whileAtWork({ currentTarget: link }, file);
      await saveFile(await file, pathIn(href).split('/').at(-1)!);
    } catch (error) {
      showFailure('', error);
    }
  });
}

/** Downloads a file. There is a timeout only while no data arrives, so a slow network may take as long as it needs. */
async function downloadFile(address: string): Promise<Blob> {
  const throwNetworkError = () => {
    throw new NoAnswer('nothing changed');
  };
  const answer = await inTime(fetch(address)).catch(throwNetworkError);
  if (!answer.ok) throw new Error(`${answer.status} ${answer.statusText}`);
  const reader = answer.body!.getReader();
  const parts: BlobPart[] = [];
  for (;;) {
    const { done, value } = await inTime(reader.read(), 'nothing changed', STALL_TIMEOUT).catch(
      throwNetworkError,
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

/** Browsers open the share menu only right after a click, so ask the user to click again. */
async function share(file: File) {
  const isWanted = await showCustomConfirm(
    html`${file.name}`,
    spoken('Il documento è pronto', 'The document is ready'),
    '📄',
    spoken('Salva o condividi', 'Save or share'),
  );
  // Not awaited: on some devices, the promise never settles if the user closes the share menu.
  if (isWanted) navigator.share({ files: [file] }).catch(showUnlessCancelled);
}

function showUnlessCancelled(error: Error) {
  // The user has closed the share menu on purpose.
  if (error.name !== 'AbortError') showFailure('', error);
}
