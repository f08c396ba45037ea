import { html, nothing } from 'lit-html';
import { storeNow } from '../ground/clock';
import { element, field, hide, isDisplayed, show } from '../ground/page';
import { type Account, accountOf } from '../ordering/account';
import { checkoutOf } from '../ordering/checkout';
import type { OpenOrder, OrderLine } from '../ordering/order';
import { coverCharge, takesOnlinePayment } from '../ordering/service-options';
import { euro, tightEuro } from '../shell/prices';
import { isModalitaTavoloQR } from './address';
import { stateOf } from './bill';
import { costText } from './cart';
import { draw, redraw } from './drawing';
import { knowOrder } from './formulas';
import { COLOURS, mostraAvvisoZelu } from './notice';
import { ownCheckouts } from './own-checkouts';
import { MIN_ONLINE_PAYMENT, payOnline } from './payment';
import { page } from './state';

let hasSent = false;

/** Makes the next update of the order redraw the menu: after sending, a formula may allow fewer dishes. */
export const drawMenuWithNextOrder = () => {
  hasSent = true;
};

/** Shows the table's current order. Called after each change of it. */
export function takeOrder(order: OpenOrder | null) {
  knowOrder(order);
  redraw('cart bar', 'rounds');
  if (hasSent) redraw('menu');
  hasSent = false;
  aggiornaBottoneContoLiveUI();
  if (isDisplayed('md-modal-conto-live')) drawBill();
}

export const aggiornaBottoneContoLiveUI = () =>
  show('md-btn-conto-live', isModalitaTavoloQR() && Boolean(page.COMANDA_TAVOLO_ESISTENTE?.carrello.length));

export function apriModaleContoTavolo() {
  if (!page.COMANDA_TAVOLO_ESISTENTE) return;
  drawBill();
  show('md-modal-conto-live');
  field('conto-live-modal-body').scrollTop = 0;
  element('conto-title')?.focus();
}

export const chiudiModaleContoTavolo = () => hide('md-modal-conto-live');

/** Draws the bill. After the staff have closed the table, the last bill stays visible until the guest closes it. */
function drawBill() {
  const order = page.COMANDA_TAVOLO_ESISTENTE;
  if (!order) return;
  const perCover = coverCharge(page.MD_PREFS, order);
  const account = accountOf(order, perCover);
  // Leave out what another phone is paying at this moment.
  const { importo } = checkoutOf(order, perCover, +storeNow(), undefined, ownCheckouts());
  draw(
    html`
      ${badge(account)}
      <ul class="bill">
        ${account.seats.map(
          ({ nome, posti, prezzo, cost }) => html`
            <li class="bill-line">
              <p class="bill-name"><strong>♾️ Formula ${nome} (${posti} pers.)</strong> <strong>${euro(cost)}</strong></p>
              <p class="bill-more">Prezzo fisso unico (${euro(prezzo)} / pers.)</p>
            </li>
          `,
        )}
        ${order.carrello.map((line) => billLine(line, order))} ${coverLine(account)}
      </ul>
      <p class="sum sum-total"><span>Totale Ordini:</span> <strong>${euro(account.total)}</strong></p>
      ${importo >= MIN_ONLINE_PAYMENT && takesOnlinePayment(page.MD_PREFS) ? payBlock(importo) : nothing}
    `,
    field('conto-live-modal-body'),
  );
}

/**
 * Says whether the bill is paid and, after a part payment, how much is left. "ONLINE" does not appear if something was
 * paid at the till.
 */
function badge({ due, online, cassa }: Account) {
  const paid = online + cassa;
  if (due <= 0)
    return html`<p class="box box-done"><strong>✅ TUTTO SALDATO${cassa > 0 ? nothing : ' ONLINE'}</strong></p>`;
  return html`
    <p class="box box-waiting">
      <strong>💶 DA SALDARE${paid > 0 ? `: ${tightEuro(due)}` : ''}</strong>
      ${paid > 0 ? `(Già pagati: ${tightEuro(paid)})` : nothing}
    </p>
  `;
}

const billLine = (line: OrderLine, order: OpenOrder) => html`
  <li class="bill-line">
    <p class="bill-name"><strong>${line.qty}x ${line.nome}</strong> <span>${costText(line)}</span></p>
    ${line.note ? html`<p class="bill-more">- ${line.note}</p>` : nothing}
    ${
      line.extra_aggiunti?.length
        ? html`<p class="bill-more">+ ${line.extra_aggiunti.map(({ nome }) => nome).join(', ')}</p>`
        : nothing
    }
    <p class="bill-state">${stateOf(line, order, page.MD_PREFS, page.MD_MENU, +storeNow())}</p>
  </li>
`;

const coverLine = ({ covers: { coperti, cost } }: Account) =>
  cost > 0
    ? html`<li class="bill-line"><p class="bill-name"><strong>🍽️ Coperto (${coperti} persone)</strong> <span>${euro(cost)}</span></p></li>`
    : nothing;

let isPaying = false;

const payBlock = (due: number) => html`
  <div class="pay">
    <p>Senza fare la fila alla cassa:</p>
    <button id="btn-stripe-fine-pasto" class="main-button" type="button" ?disabled=${isPaying} @click=${() => pagaContoFinePasto()}>
      ${isPaying ? '⏳ Avvio pagamento sicuro...' : `💳 PAGA ORA ONLINE (${euro(due)})`}
    </button>
    <p aria-hidden="true">🍎 🤖 🔴 💳</p>
  </div>
`;

/** Starts an online payment of all that is still owed, except what other phones are paying. */
export async function pagaContoFinePasto() {
  const order = page.COMANDA_TAVOLO_ESISTENTE;
  if (!order) return;
  isPaying = true;
  drawBill();
  try {
    await payOnline({ order: order.id }, 'Saldo');
  } catch (error) {
    console.warn(error);
    mostraAvvisoZelu(
      'Impossibile contattare il server dei pagamenti. Recati alla cassa.',
      'Errore',
      '❌',
      COLOURS.error,
    );
  } finally {
    isPaying = false;
    drawBill();
  }
}
