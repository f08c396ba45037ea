import { html, nothing } from 'lit-html';
import { nameOnPaper } from '../../company/name-on-paper';
import { openStore } from '../../ground/state';
import { type Account, accountOf } from '../../ordering/account';
import { type OpenOrder, type OrderLine, TAKEAWAY } from '../../ordering/order';
import type { TicketNote } from '../../printing/print-job';
import { smistaStampaFisica } from '../../printing/print-routing';
import { euro } from '../../shell/prices';
import { customerNote, isDelivered, takeawayTitle } from '../bill/bill';
import { showBill } from '../bill/bill-sheet';
import { address, detail, receipt, row, totals } from '../bill/preview';
import { openOrder } from '../order-record';
import { whenText } from './takeaway-orders';

/** The order whose bill is being loaded. Further taps on its button are ignored. */
let loadingOrder: string | null = null;

/** Shows and prints the bill of a takeaway. */
export async function stampaPreContoVeloce(id: string) {
  const store = openStore();
  const order = openOrder(id);
  if (!store || !order?.carrello.length || loadingOrder === id) return;
  loadingOrder = id;
  const company = await nameOnPaper(store);
  loadingOrder = null;
  if (store !== openStore()) return;
  showBill(preview(order, company));
  await smistaStampaFisica(
    order.carrello,
    order.sala || TAKEAWAY,
    order.tavolo || `${order.cliente_nome ?? ''} - ${order.orario_ritiro ?? ''}`,
    order.operatore || 'Cameriere',
    JSON.stringify(noteOf(order, company)),
    'preconto',
  );
}

/** Whether a customer who has paid at the till still owes something, or gets something back. */
const hasChanged = ({ cassa, due, surplus }: Account) => cassa > 0 && (due > 0 || surplus > 0);

function noteOf(order: OpenOrder, company: string): Partial<TicketNote> {
  const account = accountOf(order, 0);
  const { isPaid, cassa, due, surplus } = account;
  return {
    nomeAzienda: company,
    isAsporto: true,
    titoloAsporto: takeawayTitle(order),
    ...customerNote(order),
    statoPagamento: isPaid ? 'pagato' : 'da_pagare',
    ...(hasChanged(account) && { totaleGiaPagato: cassa, totaleDaSaldare: due, daRestituire: surplus }),
    copertiQuantita: order.coperti || 1,
    copertoCostoUnitario: 0,
  };
}

function preview(order: OpenOrder, company: string) {
  const account = accountOf(order, 0);
  const { isPaid, cassa, due, total } = account;
  const owes = cassa > 0 ? `GIÀ PAGATO: ${euro(cassa)} - DA SALDARE: ${euro(due)}` : 'DA PAGARE';
  const content = html`
    <p class="receipt-title">${takeawayTitle(order)}<b>${whenText(order)}</b></p>
    <p class="receipt-payment" ?data-paid=${isPaid}><b>${isPaid ? 'GIÀ PAGATO' : owes}</b></p>
    <p>Cliente: ${order.cliente_nome}</p>
    ${order.cliente_telefono ? html`<p>Telefono: ${order.cliente_telefono}</p>` : nothing}
    <hr />
    ${order.carrello.map(dish)}
    <hr />
    ${hasChanged(account) ? totals(account) : html`<div class="receipt-totals">${row('TOTALE', euro(total))}</div>`}
    ${isDelivered(order) ? address(order) : nothing}
  `;
  return receipt(company, 'PRE-CONTO NON FISCALE', content, 'Grazie e arrivederci!');
}

function dish({ qty, nome, prezzo, note, extra_aggiunti = [] }: OrderLine) {
  const remarks = note.split(' | ').filter((part) => part && !part.startsWith('+ '));
  return html`
    ${row(`${qty}x ${nome}`, prezzo > 0 ? euro(prezzo * qty) : nothing)}
    ${remarks.length ? detail(`- ${remarks.join(', ')}`) : nothing}
    ${extra_aggiunti.map((extra) =>
      detail(`+ ${extra.nome}`, extra.prezzo > 0 ? `(+${euro(extra.prezzo * qty)})` : nothing),
    )}
  `;
}
