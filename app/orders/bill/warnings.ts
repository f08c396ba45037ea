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

/** Stations known to use a kitchen display, since they have marked dishes as ready. */
const stationsWithDisplay = perStore(() => new Set<string>());

const stationOfLine = (line: OrderLine) => stationOf(CONFIG_MENU.value, line.id, line);

export function rememberDisplays() {
  for (const { uscite_smarcate, carrello } of Object.values(COMANDE_ATTIVE_MAP.value)) {
    for (const [station, courses] of Object.entries(uscite_smarcate))
      if (courses.length) stationsWithDisplay.value.add(station);
    for (const line of carrello)
      if (line.stato_kds === 'pronto') stationsWithDisplay.value.add(stationOfLine(line));
  }
}

/** Warns of dishes that are not ready yet. Leaves out stations without a display: they never mark dishes as ready. */
export function cookingNote(order?: OpenOrder) {
  const dishes = order
    ? inTheKitchen(order, CONFIG_MENU.value).filter((line) =>
        stationsWithDisplay.value.has(stationOfLine(line)),
      )
    : [];
  return dishes.length
    ? html`<p class="notice warn">🍳 ${spoken('Non ancora pronti:', 'Not ready yet:')} <b>${namesOf(dishes)}</b></p>`
    : nothing;
}

/** Warns of an online payment in progress: nobody would see it arrive on a closed order. */
export function payingNote(order?: OpenOrder) {
  const amount = order ? sumOf(askedByOthers(order, +storeNow()), ({ importo }) => importo) : 0;
  return amount > 0
    ? html`<p class="notice warn">💳 ${spoken('Un cliente sta pagando online:', 'A guest is paying online:')} <b>${euro(amount)}</b></p>`
    : nothing;
}

/**
 * Shows money that is still owed, or has to be given back: nobody would see it on a closed order. What is owed is only
 * known if all changes are sent.
 */
export function balanceNote(order?: OpenOrder, isSent = true) {
  const { due, surplus } = order ? accountOf(order, perCover(order)) : { due: 0, surplus: 0 };
  if (surplus > 0)
    return html`<p class="notice warn">↩️ ${spoken('Da restituire:', 'To give back:')} <b>${euro(surplus)}</b></p>`;
  return isSent && due > 0
    ? html`<p>${spoken('Da saldare:', 'To be paid:')} <b>${euro(due)}</b></p>`
    : nothing;
}

/** Warns that something is already paid: once the order is removed, nobody would refund it. */
export function paidNote(order?: OpenOrder) {
  const { online, cassa } = order ? accountOf(order, perCover(order)) : { online: 0, cassa: 0 };
  return online + cassa > 0
    ? html`<p class="notice warn">💶 ${spoken('Il cliente ha già pagato:', 'Already paid:')} <b>${euro(online + cassa)}</b></p>`
    : nothing;
}

/** Lists the changes that were not sent yet. Also warns if orders may be missing on this device. */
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
