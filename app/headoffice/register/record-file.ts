import { html, nothing, type TemplateResult } from 'lit-html';
import { fileAddress } from '../../ground/files';
import { fileOf } from '../../shell/pictures';
import { isOnHomeScreen, saveFile } from '../../shell/save-file';

/** A file that stands in the record itself. Other kinds, drawings with a script among them, would run as this page. */
const HELD_INSIDE = /^data:(image\/(jpeg|png|webp|gif)|application\/pdf);base64,[\w+/]+=*$/;

/**
 * What opens a file that a record names, in a tab of its own. Anybody of the staff can write records, so only what is
 * harmless is opened; a photo that has not been sent yet has no address either.
 */
export function fileLink(
  stored: string | undefined,
  caption: string | TemplateResult,
  look = 'btn btn-quiet',
) {
  const address = fileAddress(stored);
  if (address) return html`<a class=${look} href=${address} target="_blank" rel="noopener">${caption}</a>`;
  if (!stored || !HELD_INSIDE.test(stored)) return nothing;
  return html`<button type="button" class=${look} @click=${() => openHeld(stored)}>${caption}</button>`;
}

const A_MINUTE = 60_000;

function openHeld(stored: string) {
  const file = fileOf(stored);
  if (isOnHomeScreen()) return saveFile(file, file.type.replace('/', '.'));
  const address = URL.createObjectURL(file);
  window.open(address, '_blank', 'noopener');
  setTimeout(() => URL.revokeObjectURL(address), A_MINUTE);
}
