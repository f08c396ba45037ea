import { html } from 'lit-html';
import { markTab } from '../frame/tab-marks';
import { operations } from '../ground/operations';
import { element, isDisplayed, show } from '../ground/page';
import { may } from '../ground/rights';
import { openStore } from '../ground/state';
import { caricaConfigMenu } from '../menu/menu-record';
import { spokenLabel } from '../shell/dictionary';
import { drawWithTapGuard } from '../shell/stray-taps';
import { CURRENT_COMANDA_TAB, type OrdersTab } from './current-tab';
import { loadComandeConfig } from './options/options-record';
import { apriOpzioniComande } from './options/options-sheet';
import { startComandeAttiveListener } from './order-feed';
import { avviaAscoltoPrenotazioni } from './room/reservation-record';
import { followRooms } from './room/rooms-record';
import { renderViewSala } from './room/table-map';
import './orders.css';

/** Each tab has its own element. The open tab is redrawn whenever the orders change, and every ten seconds. */
const TABS: [tab: OrdersTab, sign: string, name: string, draw: (place: HTMLElement) => void][] = [
  ['sala', '🍽️', 'SALA & TAVOLI', renderViewSala],
  ['asporto', '🛍️', 'ASPORTO', (place) => operations.renderViewAsporto(place)],
  ['kds', '🔥', 'KDS (CUCINA)', (place) => operations.renderViewKDS(place)],
];

/** The screen for orders, with tabs for the tables, the takeaway and the kitchen display. */
export const ordersScreen = html`
  <div class="stack">
    <div class="orders-buttons">
      <button
        id="btn-print-mode"
        type="button"
        class="btn btn-quiet"
        title="Impostazioni Stampa Dispositivo"
        data-english-title="Printing on this device"
        @click=${() => operations.apriModaleImpostazioniStampa()}
      >🖨️<sup id="print-mode-tag"></sup></button>
      <button id="btn-comande-opzioni" type="button" class="btn btn-quiet hidden" @click=${apriOpzioniComande}>
        ⚙️ <span>${spokenLabel('OPZIONI', 'OPTIONS')}</span>
      </button>
      <button type="button" class="btn btn-quiet" @click=${initComandeUI}>🔄 <span>Aggiorna</span></button>
    </div>
    <p class="muted small orders-purpose">
      ${spokenLabel('Gestione tavoli, prese comande e monitor cucina.', 'Tables, orders and the kitchen display.')}
    </p>
    <nav class="tabs orders-tabs">
      ${TABS.map(
        ([tab, sign, name]) => html`
          <button id="tab-comande-${tab}" type="button" class="tab" @click=${() => switchComandeTab(tab)}><span>${sign}</span> ${name}</button>
        `,
      )}
    </nav>
    <div id="comande-content-area">
      ${TABS.map(([tab]) => html`<div id="comande-view-${tab}" class="hidden"></div>`)}
    </div>
  </div>
`;

/** Starts the listeners for the orders, and shows the open tab. */
export function initComandeUI() {
  if (!openStore()) return;
  show('btn-comande-opzioni', may('setUpStore'));
  // Load the dining rooms and the orders first: the user waits for the table map.
  followRooms();
  startComandeAttiveListener();
  loadComandeConfig();
  avviaAscoltoPrenotazioni();
  caricaConfigMenu();
  operations.loadPrintersConfig();
  switchComandeTab(CURRENT_COMANDA_TAB.value);
}

export function switchComandeTab(tab: OrdersTab) {
  CURRENT_COMANDA_TAB.value = tab;
  markTab(element(`tab-comande-${tab}`)!);
  for (const [other] of TABS) show(`comande-view-${other}`, other === tab);
  drawTab();
}

function drawTab() {
  const [tab, , , draw] = TABS.find(([tab]) => tab === CURRENT_COMANDA_TAB.value)!;
  const place = element(`comande-view-${tab}`)!;
  drawWithTapGuard(place, () => draw(place));
}

/** Redraws the orders wherever they are visible. */
export function aggiornaMappaSeVisibile() {
  if (isDisplayed('modal-kds-fullscreen')) operations.renderSchermataKDS();
  if (isDisplayed('comande-content-area')) drawTab();
}
