import { html, nothing } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { element, field, hide, isDisplayed, show, write } from '../ground/page';
import { portionsOf } from '../ordering/lines';
import { courseOf, type OrderLine } from '../ordering/order';
import { coverCharge, takesOnlinePayment } from '../ordering/service-options';
import { euro } from '../shell/prices';
import { labelOf } from './allergens';
import { draw, drawWith, redraw } from './drawing';
import { stepper } from './formula-banner';
import { cartCost, getStatoAyceTavolo, tableCovers } from './formulas';
import { isFull, isInStock, stockInMenu, tellDrinksFull, tellRoundFull } from './limits';
import { canOrder, excludedIn, isToAsk } from './offer';
import { page } from './state';

export function aggiornaBarraCarrelloUI() {
  const portions = portionsOf(page.SELF_CART);
  show('md-cart-bar', canOrder() && portions > 0);
  write('md-cart-count', `${portions} ${portions === 1 ? 'piatto selezionato' : 'piatti selezionati'}`);
  write('md-cart-total', euro(cartCost().total));
}

drawWith('cart bar', () => {
  aggiornaBarraCarrelloUI();
  // Redraw the open cart: if another phone is paying the cover charge by now, this cart may no longer include it.
  if (isDisplayed('md-modal-cart')) renderModaleCarrelloCliente();
});

export function apriModaleCarrelloCliente() {
  if (!canOrder()) return;
  renderModaleCarrelloCliente();
  show('md-modal-cart');
  field('cart-modal-body').scrollTop = 0;
  element('cart-title')?.focus();
}

export const chiudiModaleCarrelloCliente = () => hide('md-modal-cart');

export function renderModaleCarrelloCliente() {
  // Call `paymentBox` before `cartCost`: it can change the payment method, and so the cost.
  const payment = paymentBox();
  const { seats, covers, credit, sent, total } = cartCost();
  draw(
    html`
      ${coversBox(coverCharge(page.MD_PREFS))} ${courseChoice()}
      ${keyed(
        // When a line disappears, the next one moves up under the guest's finger. Replace all buttons, so that
        // `ignoreStrayTaps` ignores a second tap.
        page.SELF_CART.length,
        html`<ul class="cart-lines">${page.SELF_CART.map(cartLine)}</ul>`,
      )}
      ${seats.map(({ nome, posti, prezzo, cost }) =>
        sumRow(`♾️ Formula ${nome} (${posti} pers. x ${euro(prezzo)})`, cost),
      )}
      ${
        covers.cost > 0
          ? sumRow(`🍽️ Coperto (${covers.persons} persone x ${euro(covers.perCover)})`, covers.cost)
          : nothing
      }
      ${sent > 0 ? sumRow('✅ Piatti già in cucina', sent) : nothing}
      ${credit > 0 ? sumRow('Già versato dal tavolo', -credit) : nothing}
      ${payment}
      <p class="sum sum-total"><span>Totale Ordine:</span> <strong>${euro(total)}</strong></p>
    `,
    field('cart-modal-body'),
  );
}

const sumRow = (what: string, cost: number) =>
  html`<p class="sum"><span>${what}</span> <strong>${euro(cost)}</strong></p>`;

function coversBox(charge: number) {
  if (page.COMANDA_TAVOLO_ESISTENTE)
    return html`<p class="box box-done">✅ Tavolo attivo (<strong>${tableCovers()} coperti</strong> registrati). I piatti verranno aggiunti al tuo ordine!</p>`;
  if (page.MD_PREFS.richiedi_apertura_tavolo)
    return html`
      <p class="box box-waiting">
        🔒 <strong>Tavolo in attesa di attivazione</strong><br />Chiedi al cameriere di abilitare il tuo tavolo per poter inviare l'ordine direttamente dallo smartphone!
      </p>
    `;
  return html`
    <div class="box covers">
      <p>
        <strong>👥 Quante persone siete al tavolo?</strong>
        ${charge > 0 ? html`<small>Coperto ${euro(charge)} a persona</small>` : nothing}
      </p>
      ${stepper(page.COPERTI_TAVOLO, cambiaCopertiCliente, 'Persone al tavolo')}
    </div>
  `;
}

function courseChoice() {
  const button = (mode: typeof page.MODALITA_PORTATE, title: string, text: string) => html`
    <button type="button" aria-pressed=${page.MODALITA_PORTATE === mode} @click=${() => cambiaModalitaPortateCliente(mode)}>
      <strong>${title}</strong> <small>${text}</small>
    </button>
  `;
  return html`
    <section class="courses">
      <h3>🍽️ Come preferisci ricevere i piatti?</h3>
      <div class="either">
        ${button('unico', '🚀 Ordine Unico', 'Tutto insieme appena pronto')}
        ${button('diviso', '🔢 Dividi in Portate', 'Scegli 1ª, 2ª o 3ª portata')}
      </div>
    </section>
  `;
}

const isOfFormula = (line: OrderLine) => Boolean(line.is_ayce_item || line.is_ayce_drink_inclusa);

/** A line's price, or "Incluso" if the price of a formula includes it. */
export const costText = (line: OrderLine) => {
  const cost = line.prezzo * line.qty;
  return cost > 0 ? euro(cost) : isOfFormula(line) ? 'Incluso' : euro(0);
};

const cartLine = (line: OrderLine, place: number) => html`
  <li class="cart-line">
    <p class="cart-line-name"><strong>${line.nome}</strong> <span>${costText(line)}</span></p>
    ${allergenNote(line)}
    ${line.note ? html`<p class="cart-line-note">⚠️ ${line.note}</p>` : nothing}
    ${
      line.extra_aggiunti?.length
        ? html`<p class="cart-line-note">➕ ${line.extra_aggiunti.map(({ nome }) => nome).join(', ')}</p>`
        : nothing
    }
    <div class="cart-line-foot">
      ${page.MODALITA_PORTATE === 'diviso' ? courseButtons(line, place) : html`<span></span>`}
      ${stepper(line.qty, (change) => modificaQtyItemCliente(place, change), `Quantità di ${line.nome}`)}
    </div>
  </li>
`;

/** Warns of allergens in the cart, too: the guest may set the filter after choosing a dish. */
function allergenNote({ id, extra_aggiunti = [] }: OrderLine) {
  const parts = [id, ...extra_aggiunti.map(({ id_catalogo }) => id_catalogo)];
  const held = new Set(parts.flatMap(excludedIn));
  if (held.size)
    return html`<p class="cart-line-note">🚫 <strong>Contiene (anche in tracce): ${[...held].map(labelOf).join(', ')}</strong></p>`;
  return parts.some(isToAsk)
    ? html`<p class="cart-line-note">⚠️ Allergeni non dichiarati: chiedi al personale</p>`
    : nothing;
}

const courseButtons = (line: OrderLine, place: number) => html`
  <span class="course" role="group" aria-label="Portata di ${line.nome}">
    <span>Portata:</span>
    ${[1, 2, 3].map(
      (course) => html`
        <button type="button" aria-pressed=${courseOf(line) === course}
          @click=${() => impostaUscitaItemCliente(place, course)}>${course}ª</button>
      `,
    )}
  </span>
`;

function paymentBox() {
  const isAtTill = page.MD_PREFS.pay_cassa !== false;
  const isOnline = takesOnlinePayment(page.MD_PREFS);
  // The store may have changed its payment methods meanwhile.
  if (!isOnline) page.METODO_PAGAMENTO_SCELTO = 'cassa';
  else if (!isAtTill) page.METODO_PAGAMENTO_SCELTO = 'stripe';
  const choice = (
    method: typeof page.METODO_PAGAMENTO_SCELTO,
    title: string,
    text: string,
    icons: string,
  ) => html`
    <label class="payment">
      <input type="radio" name="self_pay_method" value=${method} .checked=${page.METODO_PAGAMENTO_SCELTO === method}
        @change=${() => selezionaMetodoPagamento(method)} />
      <span><strong>${title}</strong> <small>${text}</small></span>
      <span aria-hidden="true">${icons}</span>
    </label>
  `;
  return html`
    <fieldset class="payments">
      <legend>💳 Modalità di Pagamento:</legend>
      ${isAtTill ? choice('cassa', 'Paga alla Cassa', 'Ordina ora, paga a fine pasto', '💶') : nothing}
      ${isOnline ? choice('stripe', 'Paga Ora Online', 'Carta, Apple Pay, GPay, Satispay', '💳 🍎 🤖 🔴') : nothing}
    </fieldset>
  `;
}

export const selezionaMetodoPagamento = (method: typeof page.METODO_PAGAMENTO_SCELTO) => {
  page.METODO_PAGAMENTO_SCELTO = method;
  renderModaleCarrelloCliente();
  aggiornaBarraCarrelloUI();
};

export function cambiaCopertiCliente(change: 1 | -1) {
  page.COPERTI_TAVOLO = Math.max(1, page.COPERTI_TAVOLO + change);
  renderModaleCarrelloCliente();
  aggiornaBarraCarrelloUI();
}

export function cambiaModalitaPortateCliente(mode: typeof page.MODALITA_PORTATE) {
  page.MODALITA_PORTATE = mode;
  if (mode === 'unico') page.SELF_CART = page.SELF_CART.map((line) => ({ ...line, uscita: 1 }));
  renderModaleCarrelloCliente();
}

const changeLine = (place: number, change: Partial<OrderLine>) => {
  page.SELF_CART = page.SELF_CART.map((line, position) =>
    position === place ? { ...line, ...change } : line,
  );
};

export function impostaUscitaItemCliente(place: number, course: number) {
  changeLine(place, { uscita: course });
  renderModaleCarrelloCliente();
}

export function modificaQtyItemCliente(place: number, change: 1 | -1) {
  const line = page.SELF_CART[place];
  if (!line || (change > 0 && !canGrow(line))) return;
  changeLine(place, { qty: line.qty + change });
  page.SELF_CART = page.SELF_CART.filter(({ qty }) => qty > 0);
  redraw('cart bar', 'menu');
  if (page.SELF_CART.length) renderModaleCarrelloCliente();
  else {
    chiudiModaleCarrelloCliente();
    redraw('rest of the order');
  }
}

function canGrow(line: OrderLine): boolean {
  if (!isInStock(line.id, stockInMenu(line.id))) return false;
  if (!isOfFormula(line) || !line.ayce_formula) return true;
  const formula = getStatoAyceTavolo().byNome.get(line.ayce_formula);
  if (!formula) return false;
  if (!isFull(formula, line)) return true;
  if (line.is_ayce_drink_inclusa) tellDrinksFull(formula, true);
  else tellRoundFull(formula, 'cart');
  return false;
}
