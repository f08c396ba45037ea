import { html, render } from 'lit-html';
import { fileAddress } from '../ground/files';
import { latestOnly } from '../ground/latest';
import { element, hide, isDisplayed, show } from '../ground/page';
import { workingStore } from '../ground/state';
import { showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { drawLayer } from '../shell/layers';
import { save } from '../shell/saving';
import { sheetOf, sheets } from './catalogue';
import { linkSheet, readLinkedSheet } from './linked-sheet-record';
import { type Part, partsOf } from './recipe-parts';
import { sheetPage } from './sheet-page';
import type { AllergenSheet } from './sheet-record';
import { isOlder } from './store-sheets';

const VIEWER = 'alg-internal-viewer';

const nextView = latestOnly();

/**
 * Shows an allergen sheet on the whole page: the group's (`global`), or the open store's copy (`local`). If the copy is
 * outdated, shows the group's sheet, and saves it as the new copy.
 */
export async function visualizzaAllergene(id: string, context: 'global' | 'local') {
  const isWanted = nextView();
  const failed = (error: unknown) => showFailure('', error, text('js_errore_lettura'));
  try {
    // Load all sheets first: some allergens may only be declared in the sheets of the ingredients.
    await sheets.follow().catch(console.warn);
    const store = context === 'local' ? workingStore() : null;
    if (context === 'local' && !store) throw new Error(text('js_err_locale_non_id'));
    const copy = store ? found(await readLinkedSheet(store, id)) : undefined;
    if (!isWanted()) return;
    let shown = '';
    showLatest = async () => {
      const sheet = await sheetOf(id);
      const newer = sheet && copy && isOlder(copy, sheet) ? sheet : undefined;
      const latest = newer ?? copy ?? found(sheet);
      const shownText = JSON.stringify(latest);
      if (shownText === shown) return;
      shown = shownText;
      const parts = await partsOf(latest);
      if (!isWanted() || shownText !== shown) return;
      open(latest, parts, newer !== undefined);
      if (store && newer) save({ write: () => linkSheet(store, id, newer), failed });
    };
    await showLatest();
    refreshViewer();
  } catch (error) {
    failed(error);
  }
}

function found<T>(sheet: T | undefined): T {
  if (!sheet) throw new Error(text('js_alg_doc_non_disp'));
  return sheet;
}

let draw = () => {};

/** Shows the latest version of the open sheet, which may arrive while the user is reading. */
let showLatest = async () => {};

/** Updates the open sheet when the group's sheets arrive, which may take long on a slow network. */
export function refreshViewer() {
  if (!isDisplayed(VIEWER)) return;
  draw();
  if (sheets.isRead) showLatest().catch(console.warn);
}

function open(sheet: AllergenSheet, parts: Part[], isUpdated: boolean) {
  const address = sheet.is_digital ? undefined : fileAddress(sheet.file_url);
  if (!element(VIEWER))
    drawLayer(
      VIEWER,
      html`<section class="alg-viewer" role="dialog" aria-modal="true" aria-labelledby="alg-viewer-title"></section>`,
    );
  const place = element(VIEWER)!.querySelector<HTMLElement>('section')!;
  draw = () =>
    render(
      html`
        <header>
          <h2 id="alg-viewer-title">📄 ${text('js_alg_titolo_tab')} ${sheet.nome}</h2>
          <button type="button" class="btn btn-quiet" data-cross @click=${() => hide(VIEWER)}>❌ CHIUDI</button>
        </header>
        <div class="alg-viewer-body">${address ? filePage(address, sheet) : sheetPage(sheet, parts, isUpdated)}</div>
      `,
      place,
    );
  draw();
  show(VIEWER);
  place.querySelector('button')!.focus();
}

const PICTURE = /\.(jpe?g|png|gif|webp|avif|bmp)$/i;

/** Whether to show a PDF inside the page. Devices without a mouse, such as phones, get a link: most cannot show it. */
const showsPdf = () => navigator.pdfViewerEnabled && matchMedia('(pointer: fine)').matches;

function filePage(address: string, { nome, file_path }: AllergenSheet) {
  if (PICTURE.test(file_path ?? '')) return html`<img src=${address} alt=${nome} />`;
  if (showsPdf()) return html`<iframe src=${address} title=${nome}></iframe>`;
  return html`
    <p class="empty"><a class="btn" href=${address} target="_blank" rel="noopener">${text('js_apri_documento')}</a></p>
  `;
}
