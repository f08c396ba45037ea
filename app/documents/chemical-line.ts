/*
 * Builds the row of one product, with its facts, a link to its sheet and the buttons that suit the
 * list. Changing the sheet or deleting the product needs both `isMaster` and `mayEdit`, so
 * `mayEdit` has no effect in the other lists. A picker row gets the button that takes the product
 * into use or drops it, and its style tells which products are in use. Nothing here changes the
 * row after a click: the buttons call functions that write to the database.
 */
import { html, nothing } from 'lit-html';
import { text } from '../shell/dictionary';
import { rowButton } from '../shell/row-button';
import { deleteSDSProduct, triggerSDSUpload } from './chemical-changes';
import type { Chemical } from './chemical-record';
import { toggleSDSInLocale } from './chemicals-in-use';
import { fileLink } from './listing';
import { pictogram } from './pictograms';

/**
 * A product in a list: the store's own catalogue (`isMaster`), the products to choose from (`isPicker`), or those in
 * use.
 */
export const renderSDSLine = (
  id: string,
  product: Chemical,
  mayEdit: boolean,
  isMaster: boolean,
  isInUse: boolean,
  isPicker = false,
  localStock: string | null = null,
) => html`
  <li class="paper chemical ${isPicker && !isInUse ? 'chemical-left' : isPicker || isMaster ? 'ok' : 'info'}">
    <div class="push">
      <strong>${product.nome}</strong>
      ${product.pittogrammi.length ? html`<span class="pictograms">${product.pittogrammi.map(pictogram)}</span>` : nothing}
      <span class="muted small">
        INT: ${product.cod_interno || '-'} | CASA: ${product.cod_casa || '-'} | UFI: ${product.cod_ufi || '-'}
      </span>
      <span class="small chemical-facts">
        <span>📍 ${text('js_pos')} ${product.ubicazione || text('js_nd')}</span>
        <span>⚖️ ${text('js_formato')} ${product.formato_pezzo || '-'}</span>
        <span>📦 ${stock(product, isMaster, isPicker, localStock)}</span>
      </span>
    </div>
    <div class="toolbar">
      ${fileLink(product.file_url, product.nome, `📄 ${text('js_apri_sds')}`)}
      ${isMaster && mayEdit ? editing(id, product) : product.file_url ? nothing : html`<span class="muted small">${text('js_no_pdf')}</span>`}
      ${isPicker ? choice(id, product, isInUse) : nothing}
    </div>
  </li>
`;

/**
 * Rows in use show the store's own limit, the others the limit from the catalogue. With
 * `scorta_max` "10", a catalogue row shows "10" and the unit; with an empty one, just the text for
 * a missing value.
 */
function stock({ scorta_max }: Chemical, isMaster: boolean, isPicker: boolean, localStock: string | null) {
  if (!isMaster && !isPicker)
    return html`${text('js_scorta_locale')} <b>${localStock || text('js_nd')} ${text('js_gas_pz')}</b>`;
  const amount = scorta_max ? `${scorta_max} ${text('js_gas_pz')}` : text('js_nd');
  return html`${text(isMaster ? 'js_scorta_max' : 'js_disp_magazzino')} <b>${amount}</b>`;
}

/**
 * With a sheet, the first button replaces it and passes on its path; without one, it adds a sheet
 * and passes null. Deleting hands over the path so that the file can go with the record.
 */
const editing = (id: string, { nome, file_url, file_path }: Chemical) => html`
  ${
    file_url
      ? rowButton('🔄', text('js_sostituisci_pdf'), nome, () => triggerSDSUpload(id, file_path))
      : html`<button type="button" class="btn btn-quiet" aria-label="${text('js_aggiungi_pdf')}: ${nome}" @click=${() => triggerSDSUpload(id, null)}>
          📎 ${text('js_aggiungi_pdf')}
        </button>`
  }
  ${rowButton('🗑️', text('js_elimina_btn'), nome, () => deleteSDSProduct(id, file_path))}
`;

/**
 * The label names the product, since the same words recur in many rows. For a product in use,
 * `!isInUse` is false, which toggleSDSInLocale takes as a request to remove it.
 */
function choice(id: string, { nome }: Chemical, isInUse: boolean) {
  const words = isInUse ? `❌ ${text('js_rimuovi_btn')}` : `✅ ${text('js_usa_btn')}`;
  return html`<button type="button" class="btn btn-quiet" aria-label="${words}: ${nome}" @click=${() => toggleSDSInLocale(id, !isInUse)}>${words}</button>`;
}
