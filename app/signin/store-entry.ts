import { html } from 'lit-html';
import { applyRolePermissions, setMode } from '../frame/screens';
import { completePage } from '../frame/whole-page';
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

/** Makes a store the current one: asks for its PIN, shows its home screen and follows its record live. */
export async function selectLocale(store: string, skipPin = false) {
  completePage();
  clearAllListeners();
  const mine = stay;
  try {
    const record = (await readSoon(storeRecord(store))).data();
    // Another store may have been tapped, or the menu, while this one was still being read.
    if (mine !== stay) return;
    if (!record) {
      await showCustomAlert(text('js_err_locale_non_trovato'), text('js_errore'), '❌');
      return;
    }
    if (!skipPin && record.security_pin && !(await isPinGiven(store, record.security_pin))) return;
    if (mine !== stay) return;
    open(store, record);
  } catch (error) {
    console.error(error);
    if (mine !== stay) return;
    await showFailure(text('js_err_accesso_locale'), error, text('js_err_critico'), '❌');
  }
}

async function isPinGiven(store: string, pin: string): Promise<boolean> {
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
  const { type, modules } = takeRecord(store, record);
  operations.closeOrderDialogs();
  hide('location-select-card', 'superadmin-menu-card');
  show('app-tabs');
  // Total management stays where it is, above the store.
  if (state.SUPERADMIN_MODE !== 'FULL') setMode('dashboard');
  applyRolePermissions();

  // Before all that takes longer: somebody may be standing before a machine already.
  if (usesEquipment(type, modules)) operations.loadMacchinariConfig();
  operations.loadTurniConfig();
  operations.loadChecklistConfig();
  operations.loadLocalePin();
  operations.loadAdminLocalesList();

  follow('unsubLocaleFeatures', storeRecord(store), (snapshot) => {
    const changed = snapshot.data();
    if (changed) storeChanged(store, changed);
  });
  // A week of readings keeps the device's database busy, and the home screen waits for its own records.
  const mine = stay;
  setTimeout(() => mine === stay && operations.loadRegistro(), HOME_FIRST);
}

const HOME_FIRST = 2000;

const usesEquipment = (type: StoreType, modules: ModuleMap) => modules.macchinari || type === 'rooms';

/** Notes and shows what kind of store it is, and which modules it uses. */
function takeRecord(store: string, record: StoreRecord) {
  const type = record.type ?? 'fisso';
  const modules = record.features ?? defaultModules(store, type);
  state.CURRENT_LOCALE_TYPE = type;
  state.CURRENT_LOCALE_FEATURES = modules;
  openStoreBegan.value = beganAt(record);
  write('topbar-locale-title', `${storeIcon(type)} ${store}`);
  show('topbar-locale-title', state.SUPERADMIN_MODE !== 'VIEW' && state.SUPERADMIN_MODE !== 'FULL');
  return { type, modules };
}

/** Runs with every change of the open store's record, the first time as soon as the store is open. */
function storeChanged(store: string, record: StoreRecord) {
  const { type, modules } = takeRecord(store, record);

  // The home screen waits for the records of the day, and what is asked first is answered first.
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
