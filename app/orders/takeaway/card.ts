import { html, nothing } from 'lit-html';
import { CONFIG_MENU } from '../../menu/menu-record';
import { accountOf } from '../../ordering/account';
import { isReadyForPickUp, type OpenOrder } from '../../ordering/order';
import { whileAtWork } from '../../shell/busy-button';
import { dayAndMonthText } from '../../shell/dates';
import { spoken } from '../../shell/dictionary';
import { euro } from '../../shell/prices';
import { cambiaStatoPagamento } from '../bill/payment';
import { archiviaAsportoVeloce } from './archiving';
import { apriModificaDatiAsporto } from './customer-sheet';
import { chiamaAsportoVeloce } from './kitchen-call';
import { riapriAsporto } from './opening';
import { stampaPreContoVeloce } from './quick-bill';
import { isAllCollected } from './takeaway-orders';
import { eliminaComandaAsporto } from './trash';

/** An order with its buttons. `isScheduled`: for a later day, so the kitchen does not prepare it yet. */
export function generaCardAsporto(order: OpenOrder, colour: 'amber' | 'blue', isScheduled = false) {
  const isReady = !isScheduled && isReadyForPickUp(order);
  const isComplete = !isScheduled && isAllCollected(order, CONFIG_MENU.value);
  return html`
    <article class="takeaway-card" data-colour=${colour} ?data-ready=${isReady}>
      <header>
        <strong class="takeaway-time">
          ⏱️ ${isScheduled ? `${dayAndMonthText(order.data_ritiro!, 'it')} - ` : nothing}${order.orario_ritiro || '--:--'}
        </strong>
        <b>${euro(accountOf(order, 0).total)}</b>
      </header>
      <div class="takeaway-customer">
        <h4>
          ${order.cliente_nome}
          ${isComplete ? html`<span class="chip ok">✅ ${spoken('PRESO TUTTO', 'READY TO GO')}</span>` : nothing}
        </h4>
        <p>${destination(order)}</p>
        ${order.cliente_telefono ? html`<p>📞 ${order.cliente_telefono}</p>` : nothing}
      </div>
      ${paymentBadge(order)}
      <footer>
        ${button('🗑️', '', spoken('Elimina Ordine', 'Delete the order'), () => eliminaComandaAsporto(order.id))}
        ${button('📝', spoken('Dati', 'Customer'), spoken('Modifica Dati Cliente', 'Edit the customer'), () => apriModificaDatiAsporto(order.id))}
        ${isScheduled ? nothing : kitchenCall(order)}
        ${button('🖨️', spoken('Stampa', 'Print'), spoken('Stampa scontrino pre-conto', 'Print the bill'), () => stampaPreContoVeloce(order.id))}
        ${button('✔️', spoken('Archivia', 'Hand over'), spoken("Consegna e archivia l'ordine", 'Hand over and close the order'), () => archiviaAsportoVeloce(order.id))}
        <button
          type="button"
          class="btn"
          title=${spoken("Modifica l'ordine in cassa", 'Change the order at the till')}
          @click=${() => riapriAsporto(order.id)}
        >✏️ ${isReady ? spoken('RITIRA', 'PICK UP') : spoken('Apri', 'Open')}</button>
      </footer>
    </article>
  `;
}

const destination = ({ metodo_consegna, indirizzo_via }: OpenOrder) =>
  metodo_consegna === 'consegna'
    ? `🛵 ${indirizzo_via || spoken('Indirizzo non specificato', 'No address')}`
    : `🛍️ ${spoken('Ritiro al Banco', 'Collection')}`;

const button = (sign: string, name: string, purpose: string, press: () => unknown) => html`
  <button type="button" class="btn btn-quiet" title=${purpose} aria-label=${[name, purpose].filter(Boolean).join(': ')} @click=${(event: Event) => whileAtWork(event, press())}>${sign} ${name}</button>
`;

function paymentBadge(order: OpenOrder) {
  const { id } = order;
  const { isPaid, surplus, due, total } = accountOf(order, 0);
  // After a part payment, show what is due: the total must not be charged again.
  const rest = due < total ? ` ${euro(due)}` : '';
  const [says, purpose] =
    surplus > 0
      ? [
          `↩️ ${spoken('RESTITUIRE', 'GIVE BACK')} ${euro(surplus)}`,
          spoken('Clicca quando hai restituito il resto', 'Press once you have given the money back'),
        ]
      : isPaid
        ? [`✅ ${spoken('PAGATO', 'PAID')}`, spoken('Clicca per annullare', 'Press to undo')]
        : [
            `❌ ${spoken('DA PAGARE', 'TO PAY')}${rest}`,
            spoken('Clicca per segnare come pagato', 'Press to mark as paid'),
          ];
  return html`
    <button
      type="button"
      class="takeaway-payment"
      ?data-paid=${isPaid && surplus <= 0}
      title=${purpose}
      @click=${(event: Event) => whileAtWork(event, cambiaStatoPagamento(id, isPaid ? 'da_pagare' : 'pagato'))}
    >${says}</button>
  `;
}

function kitchenCall({ id, forza_chiamata_asporto }: OpenOrder) {
  if (!forza_chiamata_asporto)
    return button('🔔', '', spoken('Avvisa la cucina', 'Tell the kitchen'), () => chiamaAsportoVeloce(id));
  const known = spoken(
    'La cucina sa che il cliente è arrivato',
    'The kitchen knows that the customer is here',
  );
  return html`<button type="button" class="btn" disabled title=${known} aria-label=${known}>✅</button>`;
}
