import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { calendarDay, longDayText } from '../../shell/dates';
import { spoken } from '../../shell/dictionary';
import { LOADING_PLACEHOLDER } from '../../shell/listed';
import { sellingDay } from '../../workflow/working-day';
import { areOrdersRead, COMANDE_ATTIVE_MAP, ordersTrouble } from '../order-record';
import { missingOrders } from '../orders-missing';
import { aggiornaMappaSeVisibile } from '../orders-screen';
import { generaCardAsporto } from './card';
import { apriNuovoAsporto } from './customer-sheet';
import { historyPane, toggleStoricoAsporto } from './history';
import { panes } from './panes';
import { byDay, byHour, type Group, NO_TIME, takeaways } from './takeaway-orders';
import { apriCestinoAsporto } from './trash';
import './takeaway.css';

/** Draws takeaways and deliveries, sorted by the time when they must be ready. */
export function renderViewAsporto(place: HTMLElement) {
  const orders = takeaways(Object.values(COMANDE_ATTIVE_MAP.value));
  const { PROGRAMMATI_ASPORTO_APERTO: areScheduledOpen, STORICO_ASPORTO_APERTO: isHistoryOpen } = panes;
  const toggle = (isOpen: boolean, sign: string, what: string, english: string, press: () => void) => html`
    <button type="button" class="btn btn-quiet" aria-expanded=${isOpen} @click=${press}>
      ${isOpen ? `❌ ${spoken('Chiudi', 'Hide')}` : `${sign} ${spoken('Apri', 'Show')}`} ${spoken(what, english)}
    </button>
  `;
  render(
    html`
      <header class="toolbar takeaway-head">
        <h2 class="push">🛍️ ${spoken('Ordini da Asporto', 'Takeaway orders')}</h2>
        ${toggle(areScheduledOpen, '📅', 'Programmati', 'later days', toggleProgrammatiAsporto)}
        <button type="button" class="btn" @click=${apriNuovoAsporto}><span class="sign">➕</span> ${spoken('NUOVO ORDINE', 'NEW ORDER')}</button>
      </header>
      ${missingOrders()}
      ${areScheduledOpen && areOrdersRead.value ? scheduled(orders) : nothing}
      ${areOrdersRead.value ? today(orders) : ordersTrouble.value ? nothing : LOADING_PLACEHOLDER}
      <section class="takeaway-past">
        <header class="toolbar">
          <h2 class="push">📜 ${spoken('Storico Asporti (Oggi)', 'Orders closed today')}</h2>
          <button type="button" class="btn btn-quiet" @click=${apriCestinoAsporto}>
            🗑️ ${spoken('Apri Cestino', 'Open the trash')}
          </button>
          ${toggle(isHistoryOpen, '📜', 'Storico', 'the archive', toggleStoricoAsporto)}
        </header>
        ${isHistoryOpen ? historyPane() : nothing}
      </section>
    `,
    place,
  );
}

const today = (orders: Parameters<typeof byHour>[0]) =>
  listOf(
    byHour(orders, calendarDay(), sellingDay()),
    (hour) =>
      `🕒 ${spoken('Fascia Oraria:', 'Time slot:')} ${hour === NO_TIME ? spoken(NO_TIME, 'none') : hour}`,
    spoken('Nessun ordine da asporto per oggi.', 'No takeaway order for today.'),
    false,
  );

const scheduled = (orders: Parameters<typeof byDay>[0]) => html`
  <section class="takeaway-later">
    <h2>📅 ${spoken('Ordini Futuri (Programmati)', 'Orders for later days')}</h2>
    ${listOf(
      byDay(orders, calendarDay(), sellingDay()),
      (day) => `📅 ${longDayText(day, spoken('it', 'en'))}`,
      spoken('Nessun ordine futuro in programma.', 'No order for a later day.'),
      true,
    )}
  </section>
`;

const listOf = (groups: Group[], heading: (key: string) => string, none: string, isLater: boolean) =>
  groups.length
    ? groups.map(
        ({ key, orders }) => html`
          <section>
            <h3 class="takeaway-band">
              ${heading(key)}
              <span class="chip">${orders.length} ${orders.length === 1 ? spoken('ordine', 'order') : spoken('ordini', 'orders')}</span>
            </h3>
            <div class="takeaway-cards">
              ${repeat(
                orders,
                ({ id }) => id,
                (order) => generaCardAsporto(order, isLater ? 'blue' : 'amber', isLater),
              )}
            </div>
          </section>
        `,
      )
    : html`<p class="empty">${none}</p>`;

export function toggleProgrammatiAsporto() {
  panes.PROGRAMMATI_ASPORTO_APERTO = !panes.PROGRAMMATI_ASPORTO_APERTO;
  aggiornaMappaSeVisibile();
}
