import { html, nothing, render } from 'lit-html';
import { storeNow } from '../../ground/clock';
import { typedLeading } from '../../ground/numbers';
import { field } from '../../ground/page';
import { openStore } from '../../ground/state';
import { CONFIG_MENU } from '../../menu/menu-record';
import { movedTo } from '../../ordering/cart';
import { portionsOf } from '../../ordering/lines';
import { courseOf, type Order } from '../../ordering/order';
import { inTheKitchen } from '../../ordering/sending';
import { printFor } from '../../printing/print-routing';
import { operatorName } from '../../register/register-record';
import { showCustomAlert, showFailure, showNumberPrompt } from '../../shell/dialogs';
import { spoken, spokenLabel } from '../../shell/dictionary';
import { tellMistyped } from '../../shell/mistyped';
import { closeSheet, openSheet, type Sheet } from '../../shell/sheets';
import { unsentNote } from '../bill/warnings';
import { changeOrder } from '../order-record';
import { unsentChanges } from './draft';
import { entry, entryChanged, opened, storedOrder } from './entry';

const DIALOG = 'modal-chiama-uscita';

export const courseCall: Sheet = {
  id: DIALOG,
  heading: html`🔔 ${spokenLabel('Chiama Portata', 'Call a course')}`,
  content: html`
    <p class="muted">
      ${spokenLabel('Seleziona quale portata far preparare alla cucina.', 'Choose the course that the kitchen is to prepare.')}
    </p>
    <div id="chiama-uscita-portate" class="stack"></div>
  `,
};

/** Moves an order line to another course. */
export function assegnaUscitaRiga(position: number, course: number) {
  const line = entry.CARRELLO_COMANDA[position];
  if (!line) return;
  entry.CARRELLO_COMANDA = movedTo(entry.CARRELLO_COMANDA, line, course);
  entryChanged();
}

export async function assegnaUscitaManuale(position: number) {
  const line = entry.CARRELLO_COMANDA[position];
  const typed = await showNumberPrompt(
    spoken(
      html`Inserisci il numero della portata (es. 5, 6...):`,
      html`Enter the number of the course (5, 6...):`,
    ),
    '',
    spoken('Portata Speciale', 'Another course'),
  );
  if (!typed?.trim()) return;
  const course = typedLeading(typed);
  if (course === null) return tellMistyped(typed);
  if (line && course > 0) assegnaUscitaRiga(entry.CARRELLO_COMANDA.indexOf(line), course);
}

const linesOf = ({ carrello }: Pick<Order, 'carrello'>, course: number) =>
  carrello.filter((line) => courseOf(line) === course);

/** Shows a button for each course that was sent. A press tells the kitchen to start that course. */
export function chiamaUscitaKDS() {
  if (!entry.ID_COMANDA_ATTUALE) return;
  // If a colleague has closed the order, still show the buttons for its courses. A press then shows an error message.
  const order: Pick<Order, 'carrello'> & Partial<Order> = storedOrder() ?? opened;
  const courses = [...new Set(order.carrello.map(courseOf))].sort((one, other) => one - other);
  const button = (course: number) => {
    const before = order.chiamate_uscite?.[course] ?? 0;
    return before > 0 && portionsOf(linesOf(order, course)) <= before
      ? html`<button type="button" class="btn" disabled>✅ ${spoken('PORTATA', 'COURSE')} ${course} ${spoken('CHIAMATA', 'CALLED')}</button>`
      : html`
          <button type="button" class="btn till-call" @click=${() => confermaChiamataUscita(course)}>
            🔔 ${spoken('CHIAMA PORTATA', 'CALL COURSE')} ${course}
            ${before > 0 ? html`<small>🔄 ${spoken('Ci sono nuove aggiunte!', 'New dishes added!')}</small>` : nothing}
          </button>
        `;
  };
  const none = html`<p class="empty">${spoken("Nessuna portata presente nell'ordine.", 'No courses in this order.')}</p>`;
  render(
    [unsentNote(unsentChanges()), courses.length ? courses.map(button) : none],
    field('chiama-uscita-portate'),
  );
  openSheet(DIALOG);
}

/** Tells the kitchen to start a course, with the dishes already sent. */
export async function confermaChiamataUscita(course: number) {
  closeSheet(DIALOG);
  const store = openStore();
  const id = entry.ID_COMANDA_ATTUALE;
  if (!store || !id) return;
  const print = (called: Order) => {
    // Print only what is not cooked yet. An earlier, cooked round of a formula can have the same course number.
    const lines = linesOf({ carrello: inTheKitchen(called, CONFIG_MENU.value) }, course);
    const note = JSON.stringify({ numeroUscita: course });
    if (lines.length)
      printFor(store, lines, called.sala, called.tavolo, operatorName() || 'Cameriere', note, 'chiamata');
  };
  const call = (order: Order) => ({
    // Set the current time, so that the kitchen notices the call. `changeOrder` alone may keep the old time.
    timestamp_modifica: +storeNow(),
    ultima_chiamata: `uscita_${course}`,
    [`chiamate_uscite.${course}`]: portionsOf(linesOf(order, course)),
  });
  try {
    await changeOrder(store, id, call, print);
  } catch (error) {
    console.warn(error);
    return showFailure(spoken('Errore: ', 'Error: '), error, spoken('Errore di Rete', 'Network error'), '❌');
  }
  showCustomAlert(
    spoken(
      html`Hai chiamato la Portata ${course}. La cucina è stata avvisata!`,
      html`You have called course ${course}. The kitchen knows!`,
    ),
    spoken('Chiamata Effettuata', 'Called'),
    '🔔',
  );
}
