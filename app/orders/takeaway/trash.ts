import { html, render } from 'lit-html';
import { storeNow } from '../../ground/clock';
import { field, isDisplayed } from '../../ground/page';
import { openStore } from '../../ground/state';
import type { OpenOrder, Order } from '../../ordering/order';
import { whileButtonWorks } from '../../shell/busy-button';
import { isOutcomeUnknown, showCustomConfirm, showFailure } from '../../shell/dialogs';
import { spoken, spokenLabel, text } from '../../shell/dictionary';
import { LOADING_PLACEHOLDER, listed } from '../../shell/listed';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
import { paidNote } from '../bill/warnings';
import {
  areOrdersRead,
  binOrder,
  COMANDE_ATTIVE_MAP,
  deleteFromTrash,
  openOrder,
  ordersTrouble,
  restoreOrder,
} from '../order-record';
import { missingOrders } from '../orders-missing';
import { tellKitchen } from './kitchen-tickets';
import { takeaways, timeInTrash, wholeHours } from './takeaway-orders';

const TRASH = 'modal-cestino-asporto';

export const trashSheet: Sheet = {
  id: TRASH,
  heading: html`🗑️ ${spokenLabel('Cestino (Ultime 24h)', 'Trash (last 24 hours)')}`,
  content: html`<div id="takeaway-trash"></div>`,
};

/** Moves an order to the trash, where it stays for a day. */
export async function eliminaComandaAsporto(id: string) {
  const store = openStore();
  if (!store) return;
  const isSure = await showCustomConfirm(
    html`
      <b>${openOrder(id)?.tavolo}</b><br />
      ${spoken(
        html`<b>Vuoi rimuovere questo ordine?</b><br />L'ordine sparirà dalla Cassa e dalla Cucina, ma resterà nel Cestino per 24 ore prima di auto-distruggersi definitivamente.`,
        html`<b>Remove this order?</b><br />It leaves the till and the kitchen, and stays in the trash for 24 hours before it is deleted for good.`,
      )}
      ${paidNote(openOrder(id))}
    `,
    spoken('Sposta nel Cestino', 'Move to the trash'),
    '🗑️',
    spoken('Sposta nel Cestino', 'Move to the trash'),
  );
  if (!isSure) return;
  try {
    await binOrder(store, id, (order) => tellKitchen(store, order, { says: 'ANNULLATO' }));
  } catch (error) {
    console.warn(error);
    showFailure(
      spoken("Errore durante l'eliminazione. ", 'The order could not be removed. '),
      error,
      text('js_errore'),
      '❌',
    );
  }
}

const binned = () => takeaways(Object.values(COMANDE_ATTIVE_MAP.value), true);

/** Shows the trash, and deletes the orders that have been there for a day. */
export function apriCestinoAsporto() {
  const store = openStore();
  if (!store) return;
  const now = +storeNow();
  const isOver = (order: Order) => timeInTrash(order, now) < 0;
  for (const { id } of binned().filter(isOver)) deleteFromTrash(store, id, isOver).catch(console.warn);
  drawTrash();
  openSheet(TRASH);
}

export function closeTrash() {
  if (isDisplayed(TRASH)) closeSheet(TRASH);
}

export const refreshTrash = () => isDisplayed(TRASH) && drawTrash();

function drawTrash() {
  const now = +storeNow();
  const orders = binned().filter((order) => timeInTrash(order, now) >= 0);
  const none = spoken('🗑️ Il cestino è vuoto.', '🗑️ The trash is empty.');
  const missing = ordersTrouble.value
    ? missingOrders()
    : areOrdersRead.value
      ? undefined
      : LOADING_PLACEHOLDER;
  render(
    orders.length || !missing ? listed(orders, (order) => row(order, now), none) : missing,
    field('takeaway-trash'),
  );
}

function row(order: OpenOrder, now: number) {
  const hours = wholeHours(timeInTrash(order, now));
  const left = hours < 1 ? spoken('meno di 1', 'less than 1') : hours;
  return html`
    <li>
      <div class="push">
        <strong>${order.cliente_nome}</strong>
        <p class="small">${spoken('Ritiro Originale:', 'Was due at:')} ${order.orario_ritiro || '--:--'}</p>
        <p class="small muted">
          ${spoken(`Eliminazione definitiva tra circa ${left} ore`, `Deleted for good in about ${left} h`)}
        </p>
      </div>
      <button
        type="button"
        class="btn btn-quiet"
        @click=${({ currentTarget }: Event) => ripristinaDaCestino(order.id, currentTarget as HTMLButtonElement)}
      >🔄 ${spoken('Recupera', 'Restore')}</button>
    </li>
  `;
}

export const ripristinaDaCestino = (id: string, button: HTMLButtonElement) =>
  whileButtonWorks(button, '⏳...', async () => {
    const store = openStore();
    if (!store) return;
    try {
      await restoreOrder(store, id, (order) => tellKitchen(store, order));
    } catch (error) {
      console.warn(error);
      if (isOutcomeUnknown(error)) return showFailure('', error);
      window.alert(spoken('Errore durante il recupero.', 'The order could not be restored.'));
    }
  });
