import { html } from 'lit-html';
import { markTab } from '../frame/tab-marks';
import { latestOnly } from '../ground/latest';
import { release } from '../ground/listeners';
import { element, show } from '../ground/page';
import { readSoon } from '../ground/reading';
import { openStore, state, stay, workingStore } from '../ground/state';
import { label } from '../shell/dictionary';
import { storeRecord } from '../stores/store-record';
import { CURRENT_DOC_FEATURES, type GasStore, gasStore, gasStoreFrom, LOCAL_GAS_STOCK } from './gas-store';
import { GAS_HISTORY_DATA, lineHistory } from './line-history';
import { followOperations } from './line-record';
import { maintenance, showMaintenance } from './maintenance';
import { followMaintenance } from './maintenance-record';
import { followNames } from './name-list-record';
import {
  connectedCylinders,
  dispensingPoints,
  renderGasSostituzioniUI,
  replacementForm,
} from './replacement';
import { screenHead, showLoading } from './screen-head';
import { type Stock, visibleStock } from './stock';
import { followConnected, followStock } from './stock-record';
import { renderGasMagazzino, warehouse } from './warehouse';
import './gasoil.css';

type GasTab = 'magazzino' | 'sostituzioni' | 'manutenzioni';

/** The open tab. It stays selected when the user leaves the screen or the store. */
export let currentGasTab: GasTab = 'magazzino';

const TABS: [tab: GasTab, name: unknown, content: unknown][] = [
  ['magazzino', html`📊 ${label('gas_tab_magazzino_testo')}`, warehouse],
  [
    'sostituzioni',
    html`🔄 ${label('gas_tab_sostituzioni_testo')}`,
    html`<div class="gas-line">${replacementForm} ${lineHistory}</div>`,
  ],
  ['manutenzioni', html`🛠️ ${label('gas_tab_manutenzioni_testo')}`, maintenance],
];

/** The gases of a store: its stock, the connected cylinders, and the maintenance of the plant. */
export const gasScreen = html`
  ${screenHead(label('gas_sottotitolo'), label('gas_aggiorna_testo'), initGasUI)}
  <div class="stack">
    <nav class="tabs">
      ${TABS.map(
        ([tab, name]) => html`
          <button id="gas-tab-${tab}" type="button" class="tab" @click=${() => switchGasTab(tab)}>${name}</button>
        `,
      )}
    </nav>
    ${TABS.map(([tab, , content]) => html`<section id="gas-view-${tab}" class="hidden">${content}</section>`)}
  </div>
`;

/** Reloads the open tab. */
export function initGasUI() {
  showTab();
  return loadGasDati();
}

export function switchGasTab(tab: GasTab) {
  currentGasTab = tab;
  showTab();
  return loadGasDati();
}

function showTab() {
  markTab(element(`gas-tab-${currentGasTab}`)!);
  for (const [tab] of TABS) show(`gas-view-${tab}`, tab === currentGasTab);
}

const SLOTS = [
  'unsubGasLocal',
  'unsubGasMaster',
  'unsubGasImpianti',
  'unsubGasInUso',
  'unsubGasHistory',
  'unsubGasManutenzioni',
];

const nextLoad = latestOnly();

/** Listens to the gas stock, and to the other data of the open tab. */
export async function loadGasDati() {
  const name = workingStore();
  if (!name) return;
  const [isLatest, here] = [nextLoad(), stay];
  if (gasStore.value?.name !== name) clearOtherStore(name);
  try {
    const record = await readSoon(storeRecord(name));
    if (!isLatest() || here !== stay) return;
    CURRENT_DOC_FEATURES.value = record.data()?.features ?? {};
  } catch (error) {
    return console.warn('Errore caricamento base gas:', error);
  }
  const store = gasStoreFrom(name, CURRENT_DOC_FEATURES.value);
  gasStore.value = store;
  for (const slot of SLOTS) release(slot);
  followStocks(store);
  if (currentGasTab === 'sostituzioni') followLine(store);
  if (currentGasTab === 'manutenzioni') followMaintenance(name, showMaintenance);
}

/** The previous store's data must not be shown or changed while this one is loading. */
function clearOtherStore(name: string) {
  gasStore.value = null;
  LOCAL_GAS_STOCK.value = {};
  GAS_HISTORY_DATA.value = [];
  dispensingPoints.value = null;
  connectedCylinders.value = {};
  showLoading('gas-maintenance', 'gas_caricamento_archivio');
  // If the store is open, the page already knows its modules. Use them until the store's record is read, so that the
  // buttons work at once.
  const modules = name === openStore() ? state.CURRENT_LOCALE_FEATURES : null;
  if (modules) gasStore.value = gasStoreFrom(name, modules);
}

function followStocks(store: GasStore) {
  if (!store.isServed || store.source === store.name)
    return followStock('unsubGasLocal', store.name, (stock) => {
      LOCAL_GAS_STOCK.value = stock;
    });
  // The gas stocks of this store and of its hub load separately. Until one has loaded, keep showing its previous data.
  let [own, serving]: Stock[] = [LOCAL_GAS_STOCK.value, LOCAL_GAS_STOCK.value];
  const merge = () => {
    LOCAL_GAS_STOCK.value = visibleStock(own!, serving!);
  };
  followStock('unsubGasLocal', store.name, (stock) => {
    own = stock;
    merge();
  });
  followStock('unsubGasMaster', store.source, (stock) => {
    serving = stock;
    merge();
  });
}

function followLine({ name }: GasStore) {
  followNames('unsubGasImpianti', name, 'gas_config/impianti', (names) => {
    dispensingPoints.value = names;
  });
  followConnected(name, (connected) => {
    connectedCylinders.value = connected;
  });
  if (!GAS_HISTORY_DATA.value.length) showLoading('gas-history', 'gas_caricamento_registro');
  followOperations(name, (operations) => {
    GAS_HISTORY_DATA.value = operations;
  });
}

/** Redraws the stock in the open tab. */
export function showStock() {
  if (currentGasTab === 'magazzino') renderGasMagazzino();
  if (currentGasTab === 'sostituzioni') renderGasSostituzioniUI();
}
