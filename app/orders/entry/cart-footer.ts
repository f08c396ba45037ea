import { html, nothing } from 'lit-html';
import { operations } from '../../ground/operations';
import type { Account } from '../../ordering/account';
import { type CourseMap, coursesToCollect } from '../../ordering/order';
import { nameOfStation } from '../../ordering/stations';
import { spoken } from '../../shell/dictionary';
import { euro } from '../../shell/prices';
import { chiamaUscitaKDS } from './courses';
import { hasUnsentChanges } from './draft';
import { entry, isTakeawayEntry, storedOrder } from './entry';
import { confermaRitiroPiatti } from './pick-up';
import { inviaComanda, isSending } from './sending';

/** The totals, and the buttons for the next steps, such as sending the order. */
export function cartFooter(account: Account) {
  const isOpen = entry.ID_COMANDA_ATTUALE !== null;
  const order = isOpen ? storedOrder() : undefined;
  const waiting = order ? coursesToCollect(order) : {};
  return html`
    ${isOpen ? printButtons() : nothing} ${sums(account)}
    <div class="till-buttons">
      ${
        isOpen && !isTakeawayEntry()
          ? html`<button type="button" class="btn btn-quiet" @click=${chiamaUscitaKDS}>🔔 ${spoken('CHIAMA', 'CALL COURSE')}</button>`
          : nothing
      }
      ${Object.keys(waiting).length ? pickUp(waiting) : nothing}
      ${hasUnsentChanges() || !Object.keys(waiting).length ? send(isOpen) : nothing}
    </div>
  `;
}

const printButtons = () => html`
  <div class="till-papers">
    ${
      isTakeawayEntry()
        ? printButton('📄', spoken('Stampa Pre-Conto', 'Print the bill'), () => operations.stampaPreConto())
        : [
            printButton('📝', spoken('Comanda', 'Order slip'), () => operations.stampaComandaCliente()),
            printButton('📄', spoken('Pre-Conto', 'Bill'), () => operations.stampaPreConto()),
            printButton('🧹', spoken('Libera Tavolo', 'Clear table'), () => operations.chiudiELiberaTavolo()),
          ]
    }
  </div>
`;

const printButton = (sign: string, name: string, open: () => void) =>
  html`<button type="button" class="btn btn-quiet" @click=${open}><span>${sign}</span> <span>${name}</span></button>`;

function sums({ total, online, cassa, due, surplus, isPaid }: Account) {
  const isFree = entry.CARRELLO_COMANDA.length > 0 && total <= 0;
  const row = (name: string, amount: number) => html`<p><span>${name}</span> <b>${euro(amount)}</b></p>`;
  return html`
    <div class="till-sums ${isFree ? 'is-free' : ''}">
      ${row(spoken('Totale Complessivo:', 'Total:'), total)}
      ${
        online + cassa > 0 && due > 0
          ? [
              cassa > 0
                ? row(spoken('✅ Già Pagato:', '✅ Paid:'), online + cassa)
                : row(spoken('✅ Già Pagato Online:', '✅ Paid online:'), online),
              row(spoken('🔴 DA SALDARE:', '🔴 TO BE PAID:'), due),
            ]
          : nothing
      }
      ${
        isPaid
          ? html`<span class="chip ok">✅ ${spoken('CONTO TOTALMENTE SALDATO', 'ALL PAID')}</span>`
          : nothing
      }
      ${surplus > 0 ? row(spoken('↩️ DA RESTITUIRE:', '↩️ TO GIVE BACK:'), surplus) : nothing}
    </div>
  `;
}

function pickUp(waiting: CourseMap) {
  const courses = [...new Set(Object.values(waiting).flat())].sort((one, other) => one - other);
  const stations = new Set(Object.keys(waiting).map((station) => nameOfStation(station).toUpperCase()));
  return html`
    <button type="button" class="btn till-collect" @click=${() => confermaRitiroPiatti(waiting)}>
      <span>
        ✔️ ${spoken('RITIRA P.', 'PICK UP C.')} ${courses.join(', ')}
        <small>${spoken('da', 'from')} ${[...stations].join(spoken(' e ', ' and '))}</small>
      </span>
    </button>
  `;
}

function send(isOpen: boolean) {
  const name = isOpen ? spoken('🔄 AGGIORNA', '🔄 UPDATE') : spoken('🚀 INVIA', '🚀 SEND');
  // Highlight the send button while something is unsent: waiters see from afar whether the kitchen knows everything.
  const look = isSending || hasUnsentChanges() ? 'btn' : 'btn btn-quiet';
  return html`
    <button type="button" class=${look} aria-busy=${isSending ? 'true' : nothing} ?disabled=${isSending} @click=${inviaComanda}>
      ${isSending ? spoken('⏳ INVIO IN CORSO...', '⏳ SENDING...') : name}
    </button>
  `;
}
