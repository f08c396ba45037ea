import { html, nothing, render } from 'lit-html';
import { element, field, hide, isDisplayed, show } from '../ground/page';
import { inCents } from '../ordering/bill';
import type { OpenOrder, OrderLine } from '../ordering/order';
import { takesOnlinePayment } from '../ordering/service-options';
import { euro, tightEuro } from '../shell/prices';
import { isModalitaTavoloQR } from './address';
import { type Bill, billOf, stateOf } from './bill';
import { costText } from './cart';
import { redraw } from './drawing';
import { COLOURS, mostraAvvisoZelu } from './notice';
import { payOnline } from './payment';
import { page } from './state';

let hasSent = false;

/** The menu shows what was sent from here, a round that is on its way for one, as soon as the order comes with it. */
export const drawMenuWithNextOrder = () => {
  hasSent = true;
};

/** Takes in the order of the table as it is now. */
export function takeOrder(order: OpenOrder | null) {
  page.COMANDA_TAVOLO_ESISTENTE = order;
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

/** Somebody has closed the table: what it had ordered stays in sight until the guest closes it. */
function drawBill() {
  const order = page.COMANDA_TAVOLO_ESISTENTE;
  if (!order) return;
  const bill = billOf(order, page.MD_PREFS);
  const due = inCents(bill.due) / 100;
  render(
    html`
      ${badge(due, bill.paid)}
      <ul class="bill">
        ${bill.formulas.map(
          ({ nome, posti, prezzo_unitario, cost }) => html`
            <li class="bill-line">
              <p class="bill-name"><strong>♾️ Formula ${nome} (${posti} pers.)</strong> <strong>${euro(cost)}</strong></p>
              <p class="bill-more">Prezzo fisso unico (${euro(prezzo_unitario)} / pers.)</p>
            </li>
          `,
        )}
        ${order.carrello.map((line) => billLine(line, order))} ${coverLine(order, bill)}
      </ul>
      <p class="sum sum-total"><span>Totale Ordini:</span> <strong>${euro(bill.total)}</strong></p>
      ${due > 0 && takesOnlinePayment(page.MD_PREFS) ? payBlock(due) : nothing}
    `,
    field('conto-live-modal-body'),
  );
}

function badge(due: number, paid: number) {
  if (due <= 0) return html`<p class="box box-done"><strong>✅ TUTTO SALDATO ONLINE</strong></p>`;
  return html`
    <p class="box box-waiting">
      <strong>💶 DA SALDARE${inCents(paid) > 0 ? `: ${tightEuro(due)}` : ''}</strong>
      ${inCents(paid) > 0 ? `(Già pagati: ${tightEuro(paid)})` : nothing}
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
    <p class="bill-state">${stateOf(line, order, page.MD_PREFS, page.MD_MENU, Date.now())}</p>
  </li>
`;

const coverLine = ({ coperti }: OpenOrder, { covers }: Bill) =>
  covers > 0
    ? html`<li class="bill-line"><p class="bill-name"><strong>🍽️ Coperto (${coperti} persone)</strong> <span>${euro(covers)}</span></p></li>`
    : nothing;

let isPaying = false;

const payBlock = (due: number) => html`
  <div class="pay">
    <p>Senza fare la fila alla cassa:</p>
    <button id="btn-stripe-fine-pasto" class="main-button" type="button" ?disabled=${isPaying} @click=${() => pagaContoFinePasto(due)}>
      ${isPaying ? '⏳ Avvio pagamento sicuro...' : `💳 PAGA ORA ONLINE (${euro(due)})`}
    </button>
    <p aria-hidden="true">🍎 🤖 🔴 💳</p>
  </div>
`;

/** Pays what is left at the end of the meal. */
export async function pagaContoFinePasto(due: number) {
  const order = page.COMANDA_TAVOLO_ESISTENTE;
  if (!order) return;
  isPaying = true;
  drawBill();
  try {
    await payOnline(order.id, due, 'Saldo');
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
