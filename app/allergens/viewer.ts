import { html, render } from 'lit-html';
import { fileAddress } from '../ground/files';
import { element, hide, isDisplayed, show } from '../ground/page';
import { workingStore } from '../ground/state';
import { showFailure } from '../shell/dialogs';
import { text } from '../shell/dictionary';
import { drawLayer } from '../shell/layers';
import { save } from '../shell/saving';
import { sheetOf, sheets } from './catalogue';
import { linkSheet, readLinkedSheet } from './linked-sheet-record';
import { partsOf } from './parts';
import { sheetPage } from './sheet-page';
import type { AllergenSheet } from './sheet-record';
import { isOlder } from './store-sheets';

const VIEWER = 'alg-internal-viewer';

/**
 * Shows a sheet over the whole page: one of the group (`global`), or the open store's copy. A copy that is older than
 * its sheet is shown as the sheet is now, and brought up to date.
 */
export async function visualizzaAllergene(id: string, context: 'global' | 'local') {
  const failed = (error: unknown) => showFailure('', error, text('js_errore_lettura'));
  try {
    // What the ingredients hold stands in their own sheets.
    await sheets.follow().catch(console.warn);
    if (context === 'global') return await open(found(await sheetOf(id)), false);
    const store = workingStore();
    if (!store) throw new Error(text('js_err_locale_non_id'));
    const copy = found(await readLinkedSheet(store, id));
    const newer = async () => {
      const sheet = await sheetOf(id);
      return sheet && isOlder(copy, sheet) ? sheet : undefined;
    };
    const openNewer = async (sheet: AllergenSheet) => {
      await open(sheet, true);
      await save({ write: () => linkSheet(store, id, sheet), failed });
    };
    const sheet = await newer();
    if (sheet) return await openNewer(sheet);
    await open(copy, false);
    compare = async () => {
      const sheet = await newer();
      if (sheet) await openNewer(sheet);
    };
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

/** Set while a store's copy is shown: its sheet may have changed before, and be heard of only now. */
let compare: (() => Promise<void>) | undefined;

/** On a slow line the sheets of the group come when somebody is reading already. */
export function refreshViewer() {
  if (!isDisplayed(VIEWER)) return;
  draw();
  if (sheets.isRead) compare?.();
}

async function open(sheet: AllergenSheet, isNews: boolean) {
  compare = undefined;
  const address = sheet.is_digital ? undefined : fileAddress(sheet.file_url);
  const parts = address ? [] : await partsOf(sheet);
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
        <div class="alg-viewer-body">${address ? filePage(address, sheet) : sheetPage(sheet, parts, isNews)}</div>
      `,
      place,
    );
  draw();
  show(VIEWER);
  place.querySelector('button')!.focus();
}

const PICTURE = /\.(jpe?g|png|gif|webp|avif|bmp)$/i;

/** Phones and tablets show no PDF within a page: there it opens by itself. */
const showsPdf = () => navigator.pdfViewerEnabled && matchMedia('(pointer: fine)').matches;

function filePage(address: string, { nome, file_path }: AllergenSheet) {
  if (PICTURE.test(file_path ?? '')) return html`<img src=${address} alt=${nome} />`;
  if (showsPdf()) return html`<iframe src=${address} title=${nome}></iframe>`;
  return html`
    <p class="empty"><a class="btn" href=${address} target="_blank" rel="noopener">${text('js_apri_documento')}</a></p>
  `;
}
