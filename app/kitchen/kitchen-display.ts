import { html, nothing, render } from 'lit-html';
import { storeNow } from '../ground/clock';
import { isServerThere } from '../ground/connection';
import { element, field, isDisplayed } from '../ground/page';
import { CONFIG_MENU, isMenuRead } from '../menu/menu-record';
import { nameOfStation } from '../ordering/stations';
import { areOrdersRead, COMANDE_ATTIVE_MAP, ordersTrouble } from '../orders/order-record';
import { missingOrders } from '../orders/orders-missing';
import { spoken } from '../shell/dictionary';
import { drawKeepingFocus } from '../shell/focus';
import { drawLayer } from '../shell/layers';
import { LOADING_PLACEHOLDER } from '../shell/listed';
import { closeSheet, openSheet } from '../shell/sheets';
import { drawWithTapGuard } from '../shell/stray-taps';
import { type BoardTab, display } from './display-state';
import { ticketsFor } from './display-tickets';
import { type StationWork, stationWork } from './station-work';
import { apriModaleEsauritiKDS } from './stock-panel';
import { ticketBoard } from './ticket-card';
import './kitchen.css';

const DISPLAY = 'modal-kds-fullscreen';

/** Draws the full-screen layer of the kitchen display. Dialogs that it opens appear above. */
export const drawKitchenDisplay = () =>
  drawLayer(
    DISPLAY,
    html`<section id="kds" class="kds" role="dialog" aria-modal="true" aria-label="KDS" tabindex="-1"></section>`,
  );

/** The kitchen tab of the orders screen: a button that opens the full-screen kitchen display. */
export const renderViewKDS = (place: HTMLElement) =>
  render(
    html`
      <div class="empty kds-launcher">
        <span aria-hidden="true">📺</span>
        <h2>${spoken('Monitor Cucina', 'Kitchen display')}</h2>
        <p>
          ${spoken(
            'Il KDS si aprirà a tutto schermo per massimizzare la visibilità.',
            'The kitchen display fills the whole screen, to be read from afar.',
          )}
        </p>
        <button type="button" class="btn" @click=${apriModaleKDS}>
          🔥 ${spoken('AVVIA KDS FULLSCREEN', 'OPEN THE KITCHEN DISPLAY')}
        </button>
      </div>
    `,
    place,
  );

export function apriModaleKDS() {
  openSheet(DISPLAY, 'kds');
  renderSchermataKDS();
}

export function chiudiModaleKDS() {
  if (isDisplayed(DISPLAY)) closeSheet(DISPLAY);
}

/** Shows the tickets of a station or, with `null`, the overview of the stations. */
export function impostaPartitaKDS(station: string | null) {
  display.KDS_PARTITA_ATTIVA = station;
  switchKDSView('attivi');
}

export function switchKDSView(tab: BoardTab) {
  display.KDS_VIEW_MODE = tab;
  renderSchermataKDS();
  element('kds-content')?.scrollTo(0, 0);
}

/** Draws the kitchen display: the tickets of the chosen station or, if none is chosen, the overview of the stations. */
export function renderSchermataKDS() {
  const station = display.KDS_PARTITA_ATTIVA;
  // Wait for the menu, too: it says which station makes a dish.
  const isReady = areOrdersRead.value && isMenuRead.value;
  const awaited = ordersTrouble.value ? nothing : LOADING_PLACEHOLDER;
  const content = isReady ? (station ? board(station) : overview()) : awaited;
  const place = field('kds');
  const draw = () =>
    render(html`${header(station)}<div id="kds-content">${missingOrders()} ${content}</div>`, place);
  drawWithTapGuard(place, () => drawKeepingFocus(place, '.kds-ticket', draw));
}

export const refreshDisplay = () => isDisplayed(DISPLAY) && renderSchermataKDS();

export function renderTicketsKDSFullscreen() {
  if (display.KDS_PARTITA_ATTIVA) refreshDisplay();
}

const TABS: [tab: BoardTab, sign: string, italian: string, english: string][] = [
  ['attivi', '⏳', 'DA PREPARARE', 'TO PREPARE'],
  ['futuri', '📅', 'FUTURI', 'LATER'],
  ['completati', '✔️', 'PREPARATI', 'DONE'],
];

const header = (station: string | null) => html`
  <header>
    <h2>${station ? `KDS: ${nameOfStation(station).toUpperCase()}` : '🔥 Dashboard KDS'}</h2>
    ${station ? boardControls() : nothing}
    <button type="button" class="btn" data-cross @click=${chiudiModaleKDS}>❌ ${spoken('ESCI', 'EXIT')}</button>
  </header>
`;

const boardControls = () => html`
  ${!isServerThere() || ordersTrouble.value ? html`<span class="chip bad">🔴 <span>Offline</span></span>` : html`<span class="chip ok">🟢 <span>Live Connect</span></span>`}
  <nav>
    ${TABS.map(
      ([tab, sign, italian, english]) => html`
        <button type="button" aria-pressed=${tab === display.KDS_VIEW_MODE} @click=${() => switchKDSView(tab)}>
          ${sign} ${spoken(italian, english)}
        </button>
      `,
    )}
  </nav>
  <button type="button" class="btn" @click=${apriModaleEsauritiKDS}>🛑 ${spoken('ESAURITI', 'SOLD OUT')}</button>
  <button type="button" class="btn" @click=${() => impostaPartitaKDS(null)}>
    ${spoken('Cambia Postazione', 'Change station')}
  </button>
`;

function board(station: string) {
  const now = +storeNow();
  display.KDS_LAST_SEEN[station] = now;
  const orders = Object.values(COMANDE_ATTIVE_MAP.value);
  return ticketBoard(ticketsFor(station, display.KDS_VIEW_MODE, orders, CONFIG_MENU.value, now), now);
}

function overview() {
  const orders = Object.values(COMANDE_ATTIVE_MAP.value);
  return html`
    <p>
      ${spoken(
        'Postazioni attive nel locale. Gli indicatori si aggiornano in tempo reale.',
        'The stations active in this store. The numbers update live.',
      )}
    </p>
    <div class="kds-stations">
      ${stationWork(CONFIG_MENU.value, orders, display.KDS_LAST_SEEN, +storeNow()).map(stationCard)}
    </div>
  `;
}

const stationCard = ({ station, now, waiting, done, isNew }: StationWork) => html`
  <button type="button" class="kds-station" data-station=${station} ?data-busy=${now > 0} @click=${() => impostaPartitaKDS(station)}>
    <strong>${nameOfStation(station)} ${isNew ? html`<span class="kds-bell">🔔</span>` : nothing}</strong>
    <span>🔥 ${spoken('Da Preparare Ora', 'To prepare now')} <b>${now}</b></span>
    <span>⏳ ${spoken('In Attesa (Coda)', 'Waiting')} <b>${waiting}</b></span>
    <span>✔️ ${spoken('Preparati (Oggi)', 'Done today')} <b>${done}</b></span>
  </button>
`;
