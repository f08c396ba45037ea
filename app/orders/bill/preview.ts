import { html, nothing, type TemplateResult } from 'lit-html';
import { partsOfNote } from '../../ordering/ingredients';
import type { OpenOrder, OrderLine } from '../../ordering/order';
import { dateAndTimeText } from '../../shell/dates';
import { euro, tightEuro } from '../../shell/prices';
import { whenText } from '../takeaway/takeaway-orders';
import { type Bill, billOf, isDelivered, type Served, takeawayTitle } from './bill';

/*
 * What is about to be printed, as it will lie on the table: in Italian, as all paper that guests get.
 */

export const row = (name: unknown, value: unknown = nothing) =>
  html`<p class="receipt-row"><span>${name}</span> <b>${value}</b></p>`;

export const detail = (text: string, price: unknown = nothing) =>
  html`<p class="receipt-row receipt-detail"><span>${text}</span> <span>${price}</span></p>`;

const paidMark = (isPaid: boolean | undefined) => (isPaid ? ' (già pagato)' : '');

const place = ({ sala, tavolo, order }: Served, covers: number) => html`
  ${row('Sala:', sala)} ${row('Tavolo:', tavolo)} ${row('Coperti:', covers)}
  ${row('Operatore:', order?.operatore || 'Cameriere')} ${row('Data:', dateAndTimeText(Date.now(), 'it'))}
`;

export const receipt = (company: string, heading: string, content: TemplateResult, farewell: string) => html`
  <header><h3>${company}</h3>${heading}</header>
  ${content}
  <footer>${farewell}</footer>
`;

function dish(line: OrderLine, isPriced: boolean) {
  const { qty, nome, note, extra_aggiunti = [], pagato_online } = line;
  const { removed, remarks } = partsOfNote(note);
  return html`
    ${row(`${qty}x ${nome}${isPriced ? paidMark(pagato_online) : ''}`, isPriced ? amountOf(line) : nothing)}
    ${removed.length ? detail(`- ${removed.join(', ')}`) : nothing}
    ${extra_aggiunti.map((extra) =>
      detail(`+ ${extra.nome}`, isPriced && extra.prezzo > 0 ? `(+${euro(extra.prezzo * qty)})` : nothing),
    )}
    ${remarks.length ? detail(`* ${remarks.join(', ')}`) : nothing}
  `;
}

function amountOf({ prezzo, qty, is_ayce_item, is_ayce_drink_inclusa }: OrderLine) {
  if (prezzo > 0) return euro(prezzo * qty);
  return is_ayce_item || is_ayce_drink_inclusa ? 'Incluso' : nothing;
}

export function billPreview(served: Served) {
  const bill = billOf(served);
  const { order, lines, company } = served;
  const content = html`
    ${bill.isAsporto ? customer(bill, order) : html`${payment(bill)} ${place(served, bill.coperti)}`}
    <hr />
    ${bill.seats.map(({ nome, posti, prezzo, cost, isPaid }) =>
      row(`${posti}x Formula ${nome} (${tightEuro(prezzo)})${paidMark(isPaid)}`, euro(cost)),
    )}
    ${lines.map((line) => dish(line, true))}
    ${
      bill.coverCharge > 0
        ? row(
            `${bill.coperti}x Coperto (${tightEuro(bill.perCover)})${paidMark(bill.isCoverPaid)}`,
            euro(bill.coverCharge),
          )
        : nothing
    }
    <hr />
    ${totals(bill)} ${bill.isAsporto && order && isDelivered(order) ? address(order) : nothing}
  `;
  return receipt(company, 'PRE-CONTO NON FISCALE', content, 'Grazie e arrivederci!');
}

const customer = (bill: Bill, order?: OpenOrder) => html`
  <p class="receipt-title">${takeawayTitle(order)}<b>${order && whenText(order)}</b></p>
  ${payment(bill)}
  <p>Cliente: ${order?.cliente_nome}</p>
  ${order?.cliente_telefono ? html`<p>Telefono: ${order.cliente_telefono}</p>` : nothing}
`;

function payment({ isAsporto, isSettled, paid, due }: Bill) {
  const online = isAsporto ? '' : ' ONLINE';
  if (paid > 0 && due > 0)
    return html`<p class="receipt-payment">GIÀ PAGATO${online}: ${euro(paid)}<b>DA SALDARE: ${euro(due)}</b></p>`;
  const says =
    paid > 0 || isSettled ? `✅ TUTTO SALDATO${online}` : `${isAsporto ? '' : '💶 '}DA PAGARE IN CASSA`;
  return html`<p class="receipt-payment"><b>${says}</b></p>`;
}

const totals = ({ total, paid, due }: Bill) => html`
  <div class="receipt-totals">
    ${
      paid > 0
        ? [
            row('Totale Lordo', euro(total)),
            row('Già Pagato', `- ${euro(paid)}`),
            row('DA SALDARE', euro(due)),
          ]
        : row('TOTALE', euro(total))
    }
  </div>
`;

export function address({ indirizzo_via, indirizzo_citofono, indirizzo_piano, indirizzo_note }: OpenOrder) {
  const given = (name: string, text?: string) => (text ? html`<p>${name}: ${text}</p>` : nothing);
  return html`
    <hr />
    <p class="receipt-title">DATI DI CONSEGNA</p>
    <p>Indirizzo: ${indirizzo_via}</p>
    ${given('Citofono', indirizzo_citofono)} ${given('Piano', indirizzo_piano)} ${given('Note', indirizzo_note)}
  `;
}

export function copyPreview(served: Served) {
  const { order, lines, company } = served;
  const { coperti } = billOf(served);
  const payment = order?.stato_pagamento === 'pagato' ? '✅ GIÀ PAGATO ONLINE' : '💶 DA PAGARE ALLA CASSA';
  const content = html`
    ${order?.stato_pagamento ? html`<p class="receipt-payment"><b>${payment}</b></p>` : nothing}
    ${place(served, coperti)}
    <hr />
    ${lines.map((line) => dish(line, false))} ${coperti > 0 ? row(`${coperti}x Coperto`) : nothing}
    <hr />
  `;
  return receipt(company, "ECCO COS'HAI ORDINATO", content, 'BUON APPETITO!');
}
