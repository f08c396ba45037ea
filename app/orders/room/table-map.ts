import { html, nothing, render } from 'lit-html';
import { storeNow } from '../../ground/clock';
import { operations } from '../../ground/operations';
import { may } from '../../ground/rights';
import { openStore } from '../../ground/state';
import { accountOf } from '../../ordering/account';
import { isGuestOrder, type OpenOrder, tableKey } from '../../ordering/order';
import { minutesSince } from '../../shell/dates';
import { spoken } from '../../shell/dictionary';
import { LOADING_PLACEHOLDER } from '../../shell/listed';
import { save } from '../../shell/saving';
import { areOptionsRead, CONFIG_COMANDE_PREFS, perCover } from '../options/options-record';
import {
  answerGuest,
  areOrdersRead,
  COMANDE_ATTIVE_MAP,
  collectAll,
  openOrder,
  ordersTrouble,
} from '../order-record';
import { missingOrders } from '../orders-missing';
import { roomsInUse } from './layout';
import { apriLibroPrenotazioni } from './reservation-book';
import { type ListedReservation, reservationsOfToday } from './reservation-record';
import { expectedAtTables, reservedTables } from './reservations';
import { areRoomsRead, CONFIG_SALE } from './rooms-record';
import { senderOf, stateOf, type TableState } from './tile';
import './table-map.css';

/** Draws every dining room with its tables. */
export function renderViewSala(place: HTMLElement) {
  render(
    html`
      <header class="toolbar map-head">
        <h2 class="push">${spoken('Mappa Tavoli', 'Tables')}</h2>
        <button type="button" class="btn btn-quiet" @click=${apriLibroPrenotazioni}>📖 ${spoken('PRENOTAZIONI', 'RESERVATIONS')}</button>
      </header>
      ${missingOrders()}
      ${isMapReady() ? rooms() : ordersTrouble.value ? nothing : LOADING_PLACEHOLDER}
    `,
    place,
  );
}

/**
 * Whether the table map can be drawn. Waits for the service options, too: without the cover charge, bills would be
 * wrong, and could be printed and paid.
 */
const isMapReady = () => areRoomsRead.value && areOrdersRead.value && areOptionsRead.value;

const noRooms = () =>
  may('setUpStore')
    ? spoken(
        html`Nessuna sala configurata.<br />Vai in ⚙️ OPZIONI (in alto a destra) per configurare i tavoli.`,
        html`No dining rooms yet.<br />Set up the tables in ⚙️ OPTIONS (top right).`,
      )
    : spoken(
        html`Nessuna sala configurata.<br />Chiedi a un amministratore di configurare i tavoli.`,
        html`No dining rooms yet.<br />Ask the manager to set up the tables.`,
      );

function rooms() {
  const orders = Object.values(COMANDE_ATTIVE_MAP.value);
  const now = +storeNow();
  const reserved = expectedAtTables(reservationsOfToday(), now);
  const shown = roomsInUse(CONFIG_SALE.value, [...orders, ...reservedTables(reserved.keys())]);
  if (!shown.length) return html`<p class="empty">${noRooms()}</p>`;
  const ordersByTable = new Map<string, OpenOrder[]>();
  for (const order of orders)
    ordersByTable.set(tableKey(order), [...(ordersByTable.get(tableKey(order)) ?? []), order]);
  // A table can have several orders, each with its own tile: none may hide another that is unpaid.
  const tiles = (sala: string, tavolo: string) => {
    const key = tableKey({ sala, tavolo });
    return (ordersByTable.get(key) ?? [undefined]).map((order) =>
      tableTile({ sala, tavolo }, order, reserved.get(key), now),
    );
  };
  const calls = shown.map(({ nome }) => mostUrgentCall(nome, orders, now));
  const callsIn = (from: number, to?: number) => calls.slice(from, to).filter(Boolean).length;
  return shown.map(
    ({ nome, tavoli }, place) => html`
      <h3
        class="room ${nome.length > MAX_ROW_LENGTH ? 'is-long' : ''}"
        data-table=${calls[place] ?? nothing}
        style="--above: ${callsIn(0, place)}; --below: ${callsIn(place + 1)}"
      ><span>${nome}</span></h3>
      <ul class="tables">${tavoli.map((tavolo) => tiles(nome, tavolo))}</ul>
    `,
  );
}

/** The most urgent call for a waiter in a dining room, if any: a guest's call comes before ready dishes. */
function mostUrgentCall(room: string, orders: OpenOrder[], now: number) {
  const states = orders
    .filter(({ sala }) => sala === room)
    .map((order) => stateOf(order, CONFIG_COMANDE_PREFS.value, now));
  return (['conto', 'servizio', 'ritirare'] as const).find((call) => states.includes(call));
}

/** How many characters of a dining room's name fit into one row on a phone. */
const MAX_ROW_LENGTH = 24;

/** Table names longer than this use smaller letters. */
const SHORT_NAME_LENGTH = 4;

interface Table {
  sala: string;
  tavolo: string;
}

function tableTile(
  { sala, tavolo }: Table,
  order: OpenOrder | undefined,
  reservation: ListedReservation | undefined,
  now: number,
) {
  const state = stateOf(order, CONFIG_COMANDE_PREFS.value, now);
  return html`
    <li class="table-tile" data-table=${state}>
      <button type="button" class="table-open" @click=${() => operations.apriTavolo(sala, tavolo, order?.id)}>
        <span class="table-name ${tavolo.length > SHORT_NAME_LENGTH ? 'is-long' : ''}"><span class="table-sign" aria-hidden="true">${order ? '🍷' : '🍽️'}</span> ${tavolo}</span>
        <strong class="table-state">${STATUS[state](order)}</strong>
        ${order && orderInfo(order, now)}
      </button>
      ${order ? paymentBadge(order) : reservation && reservationBadge(reservation)}
      ${order && answerButton(state, order)}
    </li>
  `;
}

const STATUS: Record<TableState, (order?: OpenOrder) => string> = {
  libero: () => spoken('Libero', 'Free'),
  aperto: (order) => `🔓 ${order!.coperti} ${spoken('Cop.', 'Cov.')}`,
  occupato: () => spoken('Occupato', 'Taken'),
  ritirare: () => spoken('🔔 RITIRARE!', '🔔 PICK UP!'),
  conto: () => spoken('💳 CHIEDE CONTO!', '💳 WANTS THE BILL!'),
  servizio: () => spoken('🙋‍♂️ SERVIZIO!', '🙋‍♂️ SERVICE!'),
};

const orderInfo = (order: OpenOrder, now: number) => html`
  <span class="table-info">
    <span title=${order.operatore}>${senderOf(order)}</span>
    <span>⏱️ ${minutesSince(order.timestamp_invio, now)}m</span>
  </span>
`;

const reservationBadge = ({ ora_prenotazione, nome_cliente, note }: ListedReservation) => html`
  <span class="table-reserved">🕒 ${ora_prenotazione} - ${[...nome_cliente].slice(0, 8).join('')}${note && ' ⚠️'}</span>
`;

function paymentBadge(order: OpenOrder) {
  const { isPaid, surplus } = accountOf(order, perCover(order));
  if (!isPaid && order.stato_pagamento !== 'da_pagare' && !isGuestOrder(order)) return nothing;
  const [sign, says, purpose] =
    surplus > 0
      ? [
          '↩️',
          spoken('RESTITUIRE', 'GIVE BACK'),
          spoken('Clicca quando hai restituito il resto', 'Press once you have given the money back'),
        ]
      : isPaid
        ? ['✅', spoken('PAGATO', 'PAID'), spoken('Clicca per segnare Da Pagare', 'Press to mark as unpaid')]
        : [
            '💶',
            spoken('DA PAGARE', 'TO PAY'),
            spoken('Clicca per segnare come Pagato', 'Press to mark as paid'),
          ];
  return html`
    <button
      type="button"
      class="table-payment"
      title=${purpose}
      @click=${() => operations.cambiaStatoPagamento(order.id, isPaid ? 'da_pagare' : 'pagato')}
    >
      <span aria-hidden="true">${sign}</span> ${says}
    </button>
  `;
}

/** The button that ends a table's call for a waiter, or marks its ready dishes as picked up. */
function answerButton(state: TableState, order: OpenOrder) {
  if (state === 'conto' || state === 'servizio')
    return html`
      <button
        type="button"
        class="table-answer"
        title=${spoken('Spegni chiamata', 'Answer the call')}
        @click=${(event: Event) => spegniChiamataCameriere(event, order.id)}
      >👋</button>
    `;
  if (state !== 'ritirare' || CONFIG_COMANDE_PREFS.value.metodo !== 'rapido') return nothing;
  return html`
    <button
      type="button"
      class="table-answer"
      title=${spoken('Segna come ritirato', 'Mark as picked up')}
      @click=${(event: Event) => segnaRitiratoVeloce(event, order.sala, order.tavolo, order.id)}
    >✔️</button>
  `;
}

/** Marks the ready dishes of a table as picked up. `id` selects one of the table's orders. */
export function segnaRitiratoVeloce(event: Event, sala: string, tavolo: string, id?: string) {
  event.stopPropagation();
  const store = openStore();
  const order = openOrder(id) ?? COMANDE_ATTIVE_MAP.value[tableKey({ sala, tavolo })];
  if (store && order) save({ write: () => collectAll(store, order) });
}

/** Ends a guest's call for a waiter. */
export function spegniChiamataCameriere(event: Event, id: string) {
  event.stopPropagation();
  const [store, order] = [openStore(), openOrder(id)];
  if (store && order) answerGuest(store, order).catch(console.warn);
}
