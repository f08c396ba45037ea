import { html, nothing } from 'lit-html';
import { storeNow } from '../../ground/clock';
import { openStore, perStore } from '../../ground/state';
import { accountOf } from '../../ordering/account';
import { timeText } from '../../shell/dates';
import { spoken } from '../../shell/dictionary';
import { euro } from '../../shell/prices';
import { type ArchivedOrder, showClosedTakeaways } from '../archive-record';
import { aggiornaMappaSeVisibile } from '../orders-screen';
import { panes } from './panes';

const DAY = 24 * 3_600_000;

/** Takeaway orders closed in the last 24 hours, as of the last refresh. */
const closed = perStore<ArchivedOrder[] | 'awaited' | 'failed'>(() => 'awaited');

export function toggleStoricoAsporto() {
  panes.STORICO_ASPORTO_APERTO = !panes.STORICO_ASPORTO_APERTO;
  if (panes.STORICO_ASPORTO_APERTO) return loadStoricoAsporto();
  aggiornaMappaSeVisibile();
}

export async function loadStoricoAsporto(filter = panes.FILTRO_STORICO_ASPORTO) {
  panes.FILTRO_STORICO_ASPORTO = filter;
  const store = openStore();
  if (!store || !panes.STORICO_ASPORTO_APERTO) return;
  const show = (found: typeof closed.value) => {
    if (store !== openStore()) return;
    closed.value = found;
    aggiornaMappaSeVisibile();
  };
  show('awaited');
  try {
    await showClosedTakeaways(store, +storeNow() - DAY, show);
  } catch (error) {
    console.warn(error);
    show('failed');
  }
}

const FILTERS: [
  filter: typeof panes.FILTRO_STORICO_ASPORTO,
  sign: string,
  italian: string,
  english: string,
][] = [
  ['tutti', '', 'Tutti', 'All'],
  ['ritiro', '🛍️ ', 'Ritiro al Banco', 'Collection'],
  ['consegna', '🛵 ', 'Consegna', 'Delivery'],
];

const methodOf = ({ metodo_consegna }: ArchivedOrder) => metodo_consegna || 'ritiro';

export function historyPane() {
  const orders = closed.value;
  const filter = panes.FILTRO_STORICO_ASPORTO;
  if (orders === 'awaited')
    return html`<p class="empty">${spoken('Caricamento storico in corso...', 'Loading...')}</p>`;
  if (orders === 'failed')
    return html`<p class="empty">${spoken('Errore caricamento storico.', 'The archive could not be read.')}</p>`;
  const shown = orders.filter((order) => filter === 'tutti' || methodOf(order) === filter);
  return html`
    <div class="toolbar">
      <span>${spoken('Filtra (24h):', 'Last 24 hours:')}</span>
      <div class="tabs">
        ${FILTERS.map(
          ([one, sign, italian, english]) => html`
            <button type="button" class="tab ${one === filter ? 'active' : ''}" aria-pressed=${one === filter} @click=${() => loadStoricoAsporto(one)}>
              ${sign}${spoken(italian, english)}
            </button>
          `,
        )}
      </div>
    </div>
    ${shown.length ? html`<ul class="list takeaway-closed">${shown.map(closedOrder)}</ul>` : html`<p class="empty">${none(orders)}</p>`}
  `;
}

const none = (orders: ArchivedOrder[]) =>
  orders.length
    ? spoken(
        'Nessun ordine trovato per il filtro selezionato nelle ultime 24h.',
        'No such order in the last 24 hours.',
      )
    : spoken(
        'Nessun asporto chiuso nelle ultime 24 ore.',
        'No takeaway order was closed in the last 24 hours.',
      );

function closedOrder(order: ArchivedOrder) {
  const isDelivered = methodOf(order) === 'consegna';
  return html`
    <li>
      <div class="push">
        <strong>${order.cliente_nome}</strong>
        <span class="chip">${isDelivered ? `🛵 ${spoken('Consegna', 'Delivery')}` : `🛍️ ${spoken('Ritiro', 'Collection')}`}</span>
        ${isDelivered && order.indirizzo_via ? html`<p class="small">📍 ${order.indirizzo_via}</p>` : nothing}
        <p class="small muted">
          ${spoken('Previsto:', 'Due:')} ${order.orario_ritiro || '--:--'} | ${spoken('Chiuso:', 'Closed:')}
          ${timeText(order.timestamp_chiusura, 'it')}
        </p>
      </div>
      <div class="takeaway-paid">
        <b>${euro(accountOf(order, 0).total)}</b>
        <span>${accountOf(order, 0).isPaid ? `✅ ${spoken('Pagato', 'Paid')}` : `❌ ${spoken('Da Pagare', 'To pay')}`}</span>
      </div>
      <div class="takeaway-dishes small">
        <b>${spoken('Dettaglio Ordine:', 'Dishes:')}</b>
        ${order.carrello.map(({ qty, nome, note }) => html`<p>${qty}x ${nome} ${note ? `(${note})` : nothing}</p>`)}
      </div>
    </li>
  `;
}
