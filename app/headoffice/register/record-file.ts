import { html, nothing, type TemplateResult } from 'lit-html';
import { fileAddress } from '../../ground/files';
import { fileFromDataUrl } from '../../shell/pictures';
import { isOnHomeScreen, saveFile } from '../../shell/save-file';

/** Matches a photo or PDF that is stored inside the record. Refuses all other types: an SVG could run scripts here. */
const EMBEDDED_FILE = /^data:(image\/(jpeg|png|webp|gif)|application\/pdf);base64,[\w+/]+=*$/;

/** A link to a record's file. Unsafe addresses get no link, since all staff can write records. */
export function fileLink(
  stored: string | undefined,
  caption: string | TemplateResult,
  look = 'btn btn-quiet',
) {
  const address = fileAddress(stored);
  if (address) return html`<a class=${look} href=${address} target="_blank" rel="noopener">${caption}</a>`;
  if (!stored || !EMBEDDED_FILE.test(stored)) return nothing;
  return html`<button type="button" class=${look} @click=${() => openEmbedded(stored)}>${caption}</button>`;
}

const A_MINUTE = 60_000;

function openEmbedded(stored: string) {
  const file = fileFromDataUrl(stored);
  if (isOnHomeScreen()) return saveFile(file, file.type.replace('/', '.'));
  const address = URL.createObjectURL(file);
  window.open(address, '_blank', 'noopener');
  setTimeout(() => URL.revokeObjectURL(address), A_MINUTE);
}
