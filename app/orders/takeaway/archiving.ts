import { html } from 'lit-html';
import { openStore } from '../../ground/state';
import { accountOf } from '../../ordering/account';
import type { OpenOrder } from '../../ordering/order';
import { showCustomConfirm, showFailure, showPassingAlert } from '../../shell/dialogs';
import { spoken, text } from '../../shell/dictionary';
import { archiveOrder } from '../archive-record';
import { balanceNote, cookingNote, paidNote } from '../bill/warnings';
import { confirmAndClose } from '../closing-question';
import { openOrder } from '../order-record';

/** Archives a takeaway at hand-over. Asks the user first, and warns if it is unpaid. */
export async function archiviaAsportoVeloce(id: string) {
  const store = openStore();
  const order = openOrder(id);
  if (!store || !order) return;
  try {
    const isClosed = await confirmAndClose(
      order,
      (seen = order, notice) =>
        accountOf(seen, 0).isPaid ? confirmHandOver(seen, notice) : confirmUnpaid(seen, notice),
      (seen) => archiveOrder(store, id, seen),
    );
    if (!isClosed) return;
  } catch (error) {
    console.warn(error);
    return showFailure(spoken('Errore: ', 'Error: '), error, text('js_errore'));
  }
  showPassingAlert(
    spoken(html`Ordine asporto archiviato con successo!`, html`The order is closed!`),
    spoken('Fatto', 'Done'),
    '✔️',
  );
}

const confirmHandOver = (order: OpenOrder, notice: unknown) =>
  showCustomConfirm(
    html`
      <b>${order.tavolo}</b><br />
      ${spoken("Sei sicuro di voler consegnare e archiviare l'ordine?", 'Hand over the order and close it?')}
      <div class="stack">${notice} ${cookingNote(order)} ${balanceNote(order)}</div>
    `,
    spoken('Consegna Asporto ✔️', 'Hand over ✔️'),
  );

const confirmUnpaid = (order: OpenOrder, notice: unknown) =>
  showCustomConfirm(
    html`
      <b>${order.tavolo}</b><br />
      ${spoken(
        html`ATTENZIONE! L'ordine NON risulta pagato.<br />Vuoi archiviarlo comunque?`,
        html`CAREFUL! The order is NOT paid.<br />Close it anyway?`,
      )}
      <div class="stack">${notice} ${cookingNote(order)} ${paidNote(order)}</div>
    `,
    spoken('Ordine Non Pagato ❌', 'Not paid ❌'),
  );
