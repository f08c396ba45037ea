import { html } from 'lit-html';
import { showManagementView } from '../frame/screens';
import { clearAllListeners, follow, stopOf } from '../ground/listeners';
import { operations } from '../ground/operations';
import { hide, show, write } from '../ground/page';
import { type ModuleMap, type StoreType, state } from '../ground/state';
import { text } from '../shell/dictionary';
import { refreshUnfolded, storeCards } from './configuration-cards';
import { backButton } from './management-views';
import {
  loadLocaleFeaturesUI,
  modulesCard,
  offerSuppliers,
  storedModules,
  suppliers,
} from './module-switches';
import { addressCard, followAddress, loadLocalePin, pinCard, showAddress } from './pin-and-address';
import { adaptToType } from './store-kinds';
import { defaultModules, storeIcon, storeRecord } from './store-record';

export const configurationView = html`
  <section id="admin-view-config-locale" class="stack hidden">
    <header class="toolbar">
      ${backButton('btn-back-locali-list')}
      <h2 id="config-locale-title"></h2>
    </header>
    <p id="config-locale-state" class="empty" role="status"></p>
    <div id="config-locale-cards" class="stack hidden">
      ${addressCard} ${modulesCard} ${pinCard} ${storeCards}
    </div>
  </section>
`;

/** Opens the configuration of a store, without asking for its PIN. The store becomes the current one. */
export function configureLocale(store: string) {
  // If the user works in this store, keep its listeners: its home screen needs them.
  const worksThere = state.CURRENT_LOCALE === store && stopOf('unsubLocaleFeatures');
  if (!worksThere) clearAllListeners();
  state.CURRENT_LOCALE = store;
  showManagementView('admin-view-config-locale');
  showMessage(store, text('js_caricamento'));
  followAddress();
  suppliers.value = null;

  let open = false;
  follow('unsubStoreConfiguration', storeRecord(store), (snapshot) => {
    const record = snapshot.data();
    if (!record) {
      open = false;
      return showMessage(store, text('js_err_locale_non_trovato'));
    }
    const type = record.type ?? 'fisso';
    if (!open) fitScreen(store, type);
    showAddress(record.indirizzo);
    storedModules.value = record.features;
    takeModules(store, record.features ?? defaultModules(store, type));
    if (open) operations.updatePhaseDropdowns();
    else startLoaders();
    open = true;
  });
}

/** Shows a message in place of the configuration, which may still be that of another store. */
function showMessage(store: string, words: string) {
  write('config-locale-title', `${text('js_cfg_titolo')} ${store}`);
  write('config-locale-state', words);
  show('config-locale-state');
  hide('config-locale-cards');
}

function fitScreen(store: string, type: StoreType) {
  state.CURRENT_LOCALE_TYPE = type;
  write('config-locale-title', `${storeIcon(type)} ${text('js_cfg_titolo')} ${store}`);
  adaptToType(type);
  hide('config-locale-state');
  show('config-locale-cards');
}

function takeModules(store: string, modules: ModuleMap) {
  state.CURRENT_LOCALE_FEATURES = modules;
  loadLocaleFeaturesUI(modules);
  if (modules.gas) offerSuppliers(store, modules.gas_hub_servente);
}

function startLoaders() {
  loadLocalePin();
  operations.loadTurniConfig();
  operations.loadMacchinariConfig();
  operations.loadMerciConfig();
  operations.loadLocalLaundryAdminConfig();
  operations.loadGasImpiantiAdmin();
  operations.loadOlioConfigAdmin();
  operations.loadMcsAdminConfig();
  if (state.CURRENT_LOCALE_FEATURES?.pulizie) operations.startMcsBadgeListener();
  operations.loadChecklistConfig();
  operations.loadProductSafe();
  operations.loadGlobalProductsForDropdown();
  operations.loadGlobalSuppliers();
  operations.toggleMachineTypeUI();
  refreshUnfolded();
}
