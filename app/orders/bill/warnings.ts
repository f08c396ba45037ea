import { html, nothing } from 'lit-html';
import { CONFIG_MENU } from '../../menu/menu-record';
import type { OpenOrder } from '../../ordering/order';
import { inTheKitchen, namesOf, type Slip } from '../../ordering/sending';
import { spoken } from '../../shell/dictionary';
import { missingOrders } from '../orders-missing';

/** Names the dishes that are being cooked: whoever closes an order now leaves them to nobody. */
export function cookingNote(order?: OpenOrder) {
  const dishes = order ? inTheKitchen(order, CONFIG_MENU.value) : [];
  return dishes.length
    ? html`<p class="notice warn">🍳 ${spoken('Non ancora pronti:', 'Not ready yet:')} <b>${namesOf(dishes)}</b></p>`
    : nothing;
}

/** Names what has been changed at the till alone, and says so where the order itself may be another one by now. */
export const unsentNote = (unsent: Slip[]) => html`${missingOrders()} ${changesNote(unsent)}`;

const changesNote = (unsent: Slip[]) =>
  unsent.length
    ? html`
        <p class="notice warn">
          📤 ${spoken('Non ancora inviati:', 'Not sent yet:')}
          <b>${unsent.map(({ says, lines }) => (says === 'ANNULLATO' ? html`<s>${namesOf(lines)}</s> ` : `${namesOf(lines)} `))}</b>
        </p>
      `
    : nothing;
