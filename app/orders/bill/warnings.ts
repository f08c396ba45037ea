import { html, nothing } from 'lit-html';
import { storeNow } from '../../ground/clock';
import { perStore } from '../../ground/state';
import { CONFIG_MENU } from '../../menu/menu-record';
import { accountOf, sumOf } from '../../ordering/account';
import { askedByOthers } from '../../ordering/checkout';
import { stationOf } from '../../ordering/menu';
import type { OpenOrder, OrderLine } from '../../ordering/order';
import { inTheKitchen, namesOf } from '../../ordering/sending';
import { spoken } from '../../shell/dictionary';
import { euro } from '../../shell/prices';
import type { Unsent } from '../entry/draft';
import { perCover } from '../options/options-record';
import { COMANDE_ATTIVE_MAP } from '../order-record';
import { missingOrders } from '../orders-missing';

/** The stations that have marked anything since this device is in the store: in a quiet hour no open order has a mark. */
const onDisplay = perStore(() => new Set<string>());

const whoMakes = (line: OrderLine) => stationOf(CONFIG_MENU.value, line.id, line);

export function noteMarks() {
  for (const { uscite_smarcate, carrello } of Object.values(COMANDE_ATTIVE_MAP.value)) {
    for (const [station, courses] of Object.entries(uscite_smarcate))
      if (courses.length) onDisplay.value.add(station);
    for (const line of carrello) if (line.stato_kds === 'pronto') onDisplay.value.add(whoMakes(line));
  }
}

/**
 * Names the dishes that are being cooked: whoever closes an order now leaves them to nobody. A station that has marked nothing
 * works from paper, also where the bar has a display: each closing would name all its dishes, and soon nobody would read it.
 */
export function cookingNote(order?: OpenOrder) {
  const dishes = order
    ? inTheKitchen(order, CONFIG_MENU.value).filter((line) => onDisplay.value.has(whoMakes(line)))
    : [];
  return dishes.length
    ? html`<p class="notice warn">🍳 ${spoken('Non ancora pronti:', 'Not ready yet:')} <b>${namesOf(dishes)}</b></p>`
    : nothing;
}

/** Tells what guests are paying at this moment: of a closed order nobody would learn that it has arrived. */
export function payingNote(order?: OpenOrder) {
  const amount = order ? sumOf(askedByOthers(order, +storeNow()), ({ importo }) => importo) : 0;
  return amount > 0
    ? html`<p class="notice warn">💳 ${spoken('Un cliente sta pagando online:', 'A guest is paying online:')} <b>${euro(amount)}</b></p>`
    : nothing;
}

/** Tells what is still to be given back: of a closed order nobody would see it. */
export function surplusNote(order?: OpenOrder) {
  const surplus = order ? accountOf(order, perCover(order)).surplus : 0;
  return surplus > 0
    ? html`<p class="notice warn">↩️ ${spoken('Da restituire:', 'To give back:')} <b>${euro(surplus)}</b></p>`
    : nothing;
}

/** Tells what has been paid for an order that is dropped: once it is gone, nobody would give that back. */
export function paidNote(order?: OpenOrder) {
  const { online, cassa } = order ? accountOf(order, perCover(order)) : { online: 0, cassa: 0 };
  return online + cassa > 0
    ? html`<p class="notice warn">💶 ${spoken('Il cliente ha già pagato:', 'Already paid:')} <b>${euro(online + cassa)}</b></p>`
    : nothing;
}

/** Names what has been changed at the till alone, and says so where the order itself may be another one by now. */
export const unsentNote = ({ added, dropped }: Unsent) => html`
  ${missingOrders()}
  ${
    added.length + dropped.length
      ? html`
          <p class="notice warn">
            📤 ${spoken('Non ancora inviati:', 'Not sent yet:')}
            <b>${added.join(', ')} ${dropped.length ? html`<s>${dropped.join(', ')}</s>` : nothing}</b>
          </p>
        `
      : nothing
  }
`;
