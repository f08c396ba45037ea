import { html } from 'lit-html';
import { nameOnPaper } from '../../company/name-on-paper';
import { openStore } from '../../ground/state';
import { isTakeaway, type OpenOrder } from '../../ordering/order';
import type { TicketNote } from '../../printing/print-job';
import {
  showCustomAlert,
  showCustomConfirm,
  showFailure,
  showPassingAlert,
  whileBusy,
} from '../../shell/dialogs';
import { spoken, text } from '../../shell/dictionary';
import { archiveOrder } from '../archive-record';
import { confirmAndClose } from '../closing-question';
import { chiudiModaleComanda } from '../entry/closing';
import { draft, type Unsent, unsentChanges } from '../entry/draft';
import { entry, orderAtTable, storedOrder, tableOfEntry } from '../entry/entry';
import { type BillData, billNote, printedLines } from './bill';
import { showBill } from './bill-sheet';
import { billPreview, copyPreview } from './preview';
import { balanceNote, cookingNote, payingNote, unsentNote } from './warnings';

/**
 * The bill data of the open order. `undefined` if there is nothing to print, or if the user has left the order
 * meanwhile.
 */
async function billOfOpenTable(): Promise<(BillData & { unsent: Unsent }) | undefined> {
  const id = entry.ID_COMANDA_ATTUALE;
  const { lines, account } = draft();
  // Even without dishes, the bill may show money to give back for a removed dish.
  if (!id || !(lines.length || account.surplus > 0)) return;
  const company = await nameOnPaper(openStore() ?? 'IL NOSTRO LOCALE');
  if (entry.ID_COMANDA_ATTUALE !== id) return;
  return {
    ...tableOfEntry(),
    ...structuredClone(draft()),
    unsent: unsentChanges(),
    order: storedOrder(),
    company,
  };
}

const operatorOf = ({ order }: BillData) => order?.operatore || 'Cameriere';

/** Previews the bill of the open table or takeaway. */
export async function stampaPreConto() {
  const table = await billOfOpenTable();
  if (!table) return;
  const { sala, tavolo, order } = table;
  showBill(
    billPreview(table),
    {
      carrello: printedLines(table),
      sala,
      tavolo: isTakeaway(table) ? `${order?.cliente_nome ?? ''} - ${order?.orario_ritiro ?? ''}` : tavolo,
      operatore: operatorOf(table),
      extraJson: JSON.stringify(billNote(table)),
      tipo: 'preconto',
    },
    unsentNote(table.unsent),
  );
}

/** Previews the ordered dishes without prices, to be left on the table. */
export async function stampaComandaCliente() {
  const table = await billOfOpenTable();
  if (!table) return;
  const { sala, tavolo, lines, company, account } = table;
  const note: Partial<TicketNote> = {
    nomeAzienda: company,
    isAsporto: false,
    copertiQuantita: account.covers.coperti,
  };
  showBill(
    copyPreview(table),
    {
      carrello: lines,
      sala,
      tavolo,
      operatore: operatorOf(table),
      extraJson: JSON.stringify(note),
      tipo: 'comanda_cliente',
    },
    unsentNote(table.unsent),
  );
}

/** Closes the order of the open table. This frees the table, unless other guests have an order there. */
export async function chiudiELiberaTavolo() {
  const store = openStore();
  const id = entry.ID_COMANDA_ATTUALE;
  if (!store || !id) return;
  const title = spoken('Libera Tavolo', 'Clear table');
  const close = (seen: OpenOrder | undefined) =>
    whileBusy(archiveOrder(store, id, seen), spoken(html`Salvataggio...`, html`Saving...`), title);
  try {
    if (!(await confirmAndClose(storedOrder(), confirmClosing, close))) return;
  } catch (error) {
    console.warn(error);
    return showFailure(spoken('Errore: ', 'Error: '), error, text('js_errore'), '⚠️');
  }
  const others = orderAtTable();
  if (entry.ID_COMANDA_ATTUALE === id) chiudiModaleComanda(true);
  if (others && others.id !== id)
    return showCustomAlert(
      spoken(
        html`Quest'ordine è chiuso. Il tavolo resta occupato: ci sono altri clienti con un ordine loro.`,
        html`This order is closed. The table stays occupied: other guests have an order of their own there.`,
      ),
      title,
      '👥',
    );
  return showPassingAlert(
    spoken(html`Tavolo liberato con successo!`, html`The table is free!`),
    spoken('Fatto', 'Done'),
    '🧹',
  );
}

/**
 * Asks the user whether to close the table. Warns of unsent changes, unfinished dishes, pending online payments and
 * refunds due, and shows what is still to be paid.
 */
function confirmClosing(order: OpenOrder | undefined, notice: unknown) {
  const unsent = unsentChanges();
  const isSent = unsent.added.length + unsent.dropped.length === 0;
  const question = html`
    ${spoken(
      "Sei sicuro di voler chiudere questo tavolo? L'ordine verrà rimosso dalla mappa e archiviato nello storico.",
      'Do you really want to close this table? Its order leaves the map and goes into the archive.',
    )}
    <div class="stack">${notice} ${unsentNote(unsent)} ${cookingNote(order)} ${payingNote(order)} ${balanceNote(order, isSent)}</div>
  `;
  const title = spoken('Libera Tavolo', 'Clear table');
  return isSent
    ? showCustomConfirm(question, title)
    : showCustomConfirm(
        question,
        title,
        '⚠️',
        spoken('Chiudi senza inviare', 'Close without sending'),
        spoken("Torna all'ordine", 'Back to the order'),
      );
}
