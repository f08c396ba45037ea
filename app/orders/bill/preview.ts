import { html, nothing, type TemplateResult } from 'lit-html';
import { storeNow } from '../../ground/clock';
import type { Account } from '../../ordering/account';
import { partsOfNote } from '../../ordering/ingredients';
import { isTakeaway, type OpenOrder, type OrderLine } from '../../ordering/order';
import { dateAndTimeText } from '../../shell/dates';
import { euro, tightEuro } from '../../shell/prices';
import { whenText } from '../takeaway/takeaway-orders';
import { type BillData, isCoverPaid, isDelivered, paidLines, seatsOf, takeawayTitle } from './bill';

/* Previews of bills and order slips. Like the printed ones, they are in Italian. */

export const row = (name: unknown, value: unknown = nothing) =>
  html`<p class="receipt-row"><span>${name}</span> <b>${value}</b></p>`;

export const detail = (text: string, price: unknown = nothing) =>
  html`<p class="receipt-row receipt-detail"><span>${text}</span> <span>${price}</span></p>`;

const paidMark = (isPaid: boolean | undefined) => (isPaid ? ' (già pagato)' : '');

const place = ({ sala, tavolo, order, account }: BillData) => html`
  ${row('Sala:', sala)} ${row('Tavolo:', tavolo)} ${row('Coperti:', account.covers.coperti)}
  ${row('Operatore:', order?.operatore || 'Cameriere')} ${row('Data:', dateAndTimeText(+storeNow(), 'it'))}
`;

export const receipt = (company: string, heading: string, content: TemplateResult, farewell: string) => html`
  <header><h3>${company}</h3>${heading}</header>
  ${content}
  <footer>${farewell}</footer>
`;

function dish(line: OrderLine, isPriced: boolean, isPaid = false) {
  const { qty, nome, note, extra_aggiunti = [] } = line;
  const { removed, remarks } = partsOfNote(note);
  return html`
    ${row(`${qty}x ${nome}${paidMark(isPaid)}`, isPriced ? amountOf(line) : nothing)}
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

export function billPreview(bill: BillData) {
  const { order, account, company } = bill;
  const { covers } = account;
  const isAsporto = isTakeaway(bill);
  const content = html`
    ${isAsporto ? customer(account, order) : html`${payment(account, isAsporto)} ${place(bill)}`}
    <hr />
    ${account.seats
      .flatMap(seatsOf)
      .map(({ nome, posti, prezzo, cost, isPaid }) =>
        row(`${posti}x Formula ${nome} (${tightEuro(prezzo)})${paidMark(isPaid)}`, euro(cost)),
      )}
    ${paidLines(bill).map(({ line, isPaid }) => dish(line, true, isPaid))}
    ${
      covers.cost > 0
        ? row(
            `${covers.coperti}x Coperto (${tightEuro(covers.perCover)})${paidMark(isCoverPaid(account))}`,
            euro(covers.cost),
          )
        : nothing
    }
    <hr />
    ${totals(account)} ${isAsporto && order && isDelivered(order) ? address(order) : nothing}
  `;
  return receipt(company, 'PRE-CONTO NON FISCALE', content, 'Grazie e arrivederci!');
}

const customer = (account: Account, order?: OpenOrder) => html`
  <p class="receipt-title">${takeawayTitle(order)}<b>${order && whenText(order)}</b></p>
  ${payment(account, true)}
  <p>Cliente: ${order?.cliente_nome}</p>
  ${order?.cliente_telefono ? html`<p>Telefono: ${order.cliente_telefono}</p>` : nothing}
`;

/** Says what is paid and what is due. "ONLINE" appears only if nothing was paid at the till. */
function payment({ online, cassa, due, isPaid }: Account, isAsporto: boolean) {
  const where = isAsporto || cassa > 0 ? '' : ' ONLINE';
  const paid = online + cassa;
  if (paid > 0 && due > 0)
    return html`<p class="receipt-payment">GIÀ PAGATO${where}: ${euro(paid)}<b>DA SALDARE: ${euro(due)}</b></p>`;
  const label = isPaid ? `✅ TUTTO SALDATO${where}` : `${isAsporto ? '' : '💶 '}DA PAGARE IN CASSA`;
  return html`<p class="receipt-payment"><b>${label}</b></p>`;
}

export const totals = ({ total, online, cassa, due, surplus }: Account) => html`
  <div class="receipt-totals">
    ${
      online + cassa > 0
        ? [
            row('Totale Lordo', euro(total)),
            row('Già Pagato', `- ${euro(online + cassa)}`),
            surplus > 0 ? row('DA RESTITUIRE', euro(surplus)) : row('DA SALDARE', euro(due)),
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

export function copyPreview(bill: BillData) {
  const { order, lines, company, account } = bill;
  const { isPaid, cassa, covers } = account;
  const paid = cassa > 0 ? '✅ GIÀ PAGATO' : '✅ GIÀ PAGATO ONLINE';
  const content = html`
    ${order ? html`<p class="receipt-payment"><b>${isPaid ? paid : '💶 DA PAGARE ALLA CASSA'}</b></p>` : nothing}
    ${place(bill)}
    <hr />
    ${lines.map((line) => dish(line, false))} ${covers.coperti > 0 ? row(`${covers.coperti}x Coperto`) : nothing}
    <hr />
  `;
  return receipt(company, "ECCO COS'HAI ORDINATO", content, 'BUON APPETITO!');
}
