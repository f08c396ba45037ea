import { html, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { element, field } from '../../ground/page';
import { spoken, text } from '../../shell/dictionary';
import { autoSaveWorkflow } from '../signing/opened-phase';
import type { Lot } from './minibar';

/*
 * An older minibar form. None of our screens contains it any more. A page that uses it needs an element with the ID
 * `minibar-lotti-<index>` for each product.
 */

const placeOf = (product: number) => element(`minibar-lotti-${product}`);

/**
 * Changes the number of pieces, from 0 to `limit`, and shows a field for the lot number of each piece. The remaining
 * fields keep their lot numbers.
 */
export function modMinibarQty(countField: string, step: number, limit: number, product: number) {
  const count = field(countField);
  if (!count) return;
  const pieces = Math.max(0, Math.min(limit, (Number.parseInt(count.value, 10) || 0) + step));
  count.value = String(pieces);
  renderMinibarLottiInputs(product, pieces, typedLots(product));
  autoSaveWorkflow();
}

const typedLots = (product: number): Lot[] =>
  [...(placeOf(product)?.querySelectorAll('li') ?? [])].map((row) => {
    const [lotto, scadenza] = [...row.querySelectorAll('input')].map(({ value }) => value);
    return { lotto: lotto ?? '', scadenza: scadenza ?? '' };
  });

/** Shows fields for the batch number and the expiry date of each piece, filled with the known values. */
export function renderMinibarLottiInputs(product: number, pieces: number, lots: readonly Lot[] = []) {
  const place = placeOf(product);
  if (!place) return;
  const row = (_: unknown, position: number) => html`
    <li>
      <span>#${position + 1}</span>
      <input
        type="text"
        autocomplete="off"
        placeholder=${spoken('Lotto Prodotto', 'Product Batch')}
        aria-label="${text('js_lotto')} #${position + 1}"
        .value=${live(lots[position]?.lotto ?? '')}
        @input=${autoSaveWorkflow}
      />
      <input
        type="date"
        aria-label="${text('js_scadenza')} #${position + 1}"
        .value=${live(lots[position]?.scadenza ?? '')}
        @change=${autoSaveWorkflow}
      />
    </li>
  `;
  const empty = spoken(
    '⚠️ Frigorifero vuoto. Verranno caricati nuovi prodotti.',
    '⚠️ The fridge is empty. New products will be put in.',
  );
  render(
    pieces
      ? html`<ul class="list">${Array.from({ length: pieces }, row)}</ul>`
      : html`<p class="empty">${empty}</p>`,
    place,
  );
}
