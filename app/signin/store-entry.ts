import { html } from 'lit-html';
import { completePage } from '../frame/deferred-drawing';
import { applyRolePermissions, setMode } from '../frame/screens';
import { clearAllListeners, follow } from '../ground/listeners';
import { operations } from '../ground/operations';
import { hide, show, write } from '../ground/page';
import { readSoon } from '../ground/reading';
import { type ModuleMap, type StoreType, state, stay } from '../ground/state';
import { showCustomAlert, showFailure, showNumberPrompt, whileBusy } from '../shell/dialogs';
import { richText, spoken, text } from '../shell/dictionary';
import {
  beganAt,
  defaultModules,
  openStoreBegan,
  type StoreRecord,
  storeIcon,
  storeRecord,
} from '../stores/store-record';
import { opensWithMasterPin } from './master-pin-record';

/** Opens a store, and listens to its record. Asks for the store's PIN first, if it has one and `skipPin` is not set. */
export async function selectLocale(store: string, skipPin = false) {
  completePage();
  clearAllListeners();
  const mine = stay;
  try {
    const record = (await readSoon(storeRecord(store))).data();
    // The user may have opened another store meanwhile, or returned to the main menu.
    if (mine !== stay) return;
    if (!record) {
      await showCustomAlert(text('js_err_locale_non_trovato'), text('js_errore'), '❌');
      return;
    }
    if (!skipPin && record.security_pin && !(await askForPin(store, record.security_pin))) return;
    if (mine !== stay) return;
    open(store, record);
  } catch (error) {
    console.error(error);
    if (mine !== stay) return;
    await showFailure(text('js_err_accesso_locale'), error, text('js_err_critico'), '❌');
  }
}

async function askForPin(store: string, pin: string): Promise<boolean> {
  const typed = await showNumberPrompt(
    html`${richText('js_locale_protetto')}<strong>${store}</strong>`,
    text('js_inserisci_pin'),
  );
  if (typed === null) return false;
  if (typed === pin) return true;
  const title = text('js_sicurezza');
  try {
    const checking = spoken(html`Verifica del PIN...`, html`Checking the PIN...`);
    if (await whileBusy(opensWithMasterPin(typed), checking, title, '🔒')) return true;
    await showCustomAlert(text('js_pin_errato'), title, '🔒');
  } catch (error) {
    console.warn(error);
    await showCustomAlert(masterPinUnknown(), title, '📵');
  }
  return false;
}

const masterPinUnknown = () =>
  spoken(
    html`Questo non è il PIN del locale, e senza rete il PIN master <b>non si può verificare</b>. Riprova quando la rete è tornata.`,
    html`This is not the PIN of the store, and without a network the master PIN <b>cannot be checked</b>. Try again when the network is back.`,
  );

function open(store: string, record: StoreRecord) {
  state.CURRENT_LOCALE = store;
  const { type, modules } = applyRecord(store, record);
  operations.closeOrderDialogs();
  hide('location-select-card', 'superadmin-menu-card');
  show('app-tabs');
  // Opening a store shows its home screen. In the workspace "full management", the options screen stays open instead.
  if (state.SUPERADMIN_MODE !== 'FULL') setMode('dashboard');
  applyRolePermissions();

  // Load the equipment first: the user may be standing at a machine already.
  if (usesEquipment(type, modules)) operations.loadMacchinariConfig();
  operations.loadTurniConfig();
  operations.loadChecklistConfig();
  operations.loadLocalePin();
  operations.loadAdminLocalesList();

  follow('unsubLocaleFeatures', storeRecord(store), (snapshot) => {
    const changed = snapshot.data();
    if (changed) storeChanged(store, changed);
  });
  // Load the register later: a week of readings would keep the device's database busy, which the home screen needs
  // first.
  const mine = stay;
  setTimeout(() => mine === stay && operations.loadRegistro(), REGISTER_DELAY);
}

const REGISTER_DELAY = 2000;

const usesEquipment = (type: StoreType, modules: ModuleMap) => modules.macchinari || type === 'rooms';

/**
 * Applies the record of the open store: its type and modules, the time of its creation or last reset, and its title.
 */
function applyRecord(store: string, record: StoreRecord) {
  const type = record.type ?? 'fisso';
  const modules = record.features ?? defaultModules(store, type);
  state.CURRENT_LOCALE_TYPE = type;
  state.CURRENT_LOCALE_FEATURES = modules;
  openStoreBegan.value = beganAt(record);
  write('topbar-locale-title', `${storeIcon(type)} ${store}`);
  show('topbar-locale-title', state.SUPERADMIN_MODE !== 'VIEW' && state.SUPERADMIN_MODE !== 'FULL');
  return { type, modules };
}

/** Runs whenever the open store's record changes, and once when the store has been opened. */
function storeChanged(store: string, record: StoreRecord) {
  const { type, modules } = applyRecord(store, record);

  // Load today's records first: the home screen needs them.
  operations.checkDailyStatus();
  if (usesEquipment(type, modules)) {
    operations.loadMacchinariConfig();
    setTimeout(() => state.CURRENT_LOCALE === store && operations.checkOilWarnings(), 1000);
  }
  if (modules.comande) operations.loadPrintersConfig();
  if (modules.prodotti) operations.loadProductConfig();
  if (modules.merci) {
    operations.loadMerciConfig();
    operations.loadMerciToday();
  } else operations.forgetMerciConfig();
  if (modules.hotel_laundry) operations.loadLaundryConfig();
  operations.updateDashboard();
  operations.loadLocaleFeaturesUI(modules);
  if (modules.pulizie) operations.startMcsBadgeListener();
  applyRolePermissions();
}
