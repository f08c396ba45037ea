import { html } from 'lit-html';
import { operations } from '../ground/operations';
import { field, refill, show } from '../ground/page';
import { readSoon } from '../ground/reading';
import { type ModuleMap, openStore, perStore, state, stay } from '../ground/state';
import { showCustomConfirm, showFailure } from '../shell/dialogs';
import { label, spoken, spokenLabel } from '../shell/dictionary';
import { save } from '../shell/saving';
import {
  changedModules,
  DAILY_WORK,
  DOCUMENTS,
  isSwitchedOn,
  moduleCards,
  moduleMapOf,
  type Offer,
} from './modules';
import { changeModules, completeModules, storeRecords } from './store-record';

const switchOf = ([module, id, icon, name]: Offer) => html`
  <label id="row-feat-${module}" class="switch">
    <span>${icon} ${typeof name === 'string' ? label(name) : spokenLabel(...name)}</span>
    <input
      id=${id}
      type="checkbox"
      @change=${module === 'comande' ? ordersSwitched : saveLocaleFeatures}
    />
  </label>
`;

export const modulesCard = html`
  <section class="card stack">
    <header>
      <h3>🧩 ${label('opt_mod_attivi_testo')}</h3>
      <p class="muted small">${label('opt_attiva_funz')}</p>
    </header>
    <div class="fields switches">${DAILY_WORK.map(switchOf)}</div>
    <input id="feat-switch-pos-only" type="checkbox" class="hidden" aria-hidden="true" />
    <h4>📁 ${spokenLabel('Moduli Fascicolo Documenti', 'Documents File Modules')}</h4>
    <div class="fields switches">${DOCUMENTS.map(switchOf)}</div>
  </section>
`;

export const gasHubFields = html`
  <div class="fields gas-hub">
    <label class="field">
      <span>${spokenLabel('Ruolo del magazzino', 'Warehouse role')}</span>
      <select id="loc-gas-hub-mode" @change=${gasHubModeChosen}>
        <option value="MASTER" data-i18n="opt_gas_master"></option>
        <option value="SLAVE" data-i18n="opt_gas_slave"></option>
      </select>
    </label>
    <label id="loc-gas-hub-servente-container" class="field hidden">
      <span>
        ${spokenLabel(
          'Da quale Magazzino Centrale riceve le bombole?',
          'Which central warehouse supplies its cylinders?',
        )}
      </span>
      <select id="loc-gas-hub-servente" @change=${saveLocaleFeatures}></select>
    </label>
  </div>
`;

/** Which modules of the application the open store uses, as last read or saved by the configuration screen. */
export const storedModules = perStore<ModuleMap | undefined>(() => undefined);

/** The stores that can supply the open store with gas. Forgotten whenever a configuration is opened. */
export const suppliers = perStore<string[] | null>(() => null);

/** Sets the switches of the configuration screen to a store's modules, and shows the cards of active ones. */
export function loadLocaleFeaturesUI(modules: ModuleMap) {
  if (!openStore()) return;
  for (const [module, id] of [...DAILY_WORK, ...DOCUMENTS])
    field(id).checked = isSwitchedOn(modules, module, state.CURRENT_LOCALE_TYPE);
  field('feat-switch-pos-only').checked = modules.pos_only === true;
  field('loc-gas-hub-mode').value = modules.gas_hub_mode || 'MASTER';
  toggleGasHubSelect();
  updateAdminConfigVisibility(modules);
}

/** Lists all other stores as possible gas suppliers. */
export async function offerSuppliers(store: string, chosen = '') {
  const mine = stay;
  // If the stored gas supplier is missing from the list, it may be a new store: reload the list.
  if (chosen && !suppliers.value?.includes(chosen)) suppliers.value = null;
  if (!suppliers.value) {
    const stores = await readSoon(storeRecords()).catch(() => null);
    if (mine !== stay || !stores) return;
    const names = new Set(stores.docs.map((found) => found.id));
    // The cached list of stores may be incomplete, so add the gas supplier that is already chosen for this store.
    if (chosen && stores.metadata.fromCache) names.add(chosen);
    names.delete(store);
    suppliers.value = [...names];
  }
  const none = spoken('-- Seleziona Store Centrale --', '-- Central Warehouse --');
  const options = suppliers.value.map((name) => [name, name] as const);
  refill('loc-gas-hub-servente', [['', none], ...options], chosen);
}

/** Shows or hides the configuration cards that depend on modules. */
export function updateAdminConfigVisibility(modules: ModuleMap) {
  for (const [card, shown] of moduleCards(modules, state.CURRENT_LOCALE_TYPE)) show(card, shown);
}

export const toggleGasHubSelect = () =>
  show('loc-gas-hub-servente-container', field('loc-gas-hub-mode').value === 'SLAVE');

function gasHubModeChosen() {
  toggleGasHubSelect();
  saveLocaleFeatures();
}

/** Saves the switches for the open store. The listener for the store's record then updates the screen. */
export async function saveLocaleFeatures() {
  const store = openStore();
  if (!store) return;
  const stored = storedModules.value;
  const switches = moduleMapOf((id) => field(id).checked, {
    gas_hub_mode: field('loc-gas-hub-mode').value as 'MASTER' | 'SLAVE',
    gas_hub_servente: suppliers.value
      ? field('loc-gas-hub-servente').value
      : (state.CURRENT_LOCALE_FEATURES?.gas_hub_servente ?? ''),
  });
  const changes = changedModules(switches, stored, state.CURRENT_LOCALE_TYPE);
  storedModules.value = { ...stored, ...changes };
  const write = changeModules(store, changes);
  write.then(() => completeModules(store)).catch((error) => console.warn('Modules:', error.message));
  if (changes.comande !== undefined) operations.markOrders(store, changes.comande);
  await save({
    write: () => write,
    failed: (error) =>
      showFailure(`${spoken('Errore salvataggio moduli:', 'The modules could not be saved:')} `, error),
  });
}

/** Saves the switch for orders. If it is on, asks whether the store keeps its dashboard, logbook and PDF report. */
async function ordersSwitched() {
  const on = field('feat-switch-comande').checked;
  const tillOnly = field('feat-switch-pos-only');
  if (!on) tillOnly.checked = false;
  saveLocaleFeatures();
  if (!on) return;
  const mine = stay;
  const keepsSelfChecks = await showCustomConfirm(
    spoken(
      html`Hai attivato le Comande.<br />Vuoi MANTENERE visibili Dashboard, Registro e Report PDF nell'unità?<br /><br />
        CONFERMA = Sì, mantienili visibili.<br />ANNULLA = No, nascondili (Modalità Cassa/POS pura).`,
      html`You have switched Orders on.<br />Do you want to KEEP Dashboard, Logbook and PDF Report visible in this store?<br /><br />
        CONFIRM = Yes, keep them visible.<br />CANCEL = No, hide them (till only).`,
    ),
    spoken('Impostazioni Layout', 'Layout settings'),
    '📝',
  );
  if (mine !== stay) return;
  tillOnly.checked = !keepsSelfChecks;
  saveLocaleFeatures();
}
