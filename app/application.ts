import { onAuthStateChanged } from 'firebase/auth';
import { waitForPendingWrites } from 'firebase/firestore';
import { allergens } from './allergens/subsystem';
import { teamChat } from './chat/subsystem';
import { cleaning } from './cleaning/subsystem';
import { company } from './company/subsystem';
import { documents } from './documents/subsystem';
import { connectWayBack } from './frame/back-button';
import { drawLater } from './frame/deferred-drawing';
import { setMode } from './frame/screens';
import { connectSidebar } from './frame/sidebar';
import { drawScreen, type StoreCard, type Subsystem } from './frame/subsystem';
import { followTabRows, markTab } from './frame/tab-marks';
import { gasAndOil } from './gasoil/subsystem';
import { catalogues } from './goods/catalogues';
import { goods } from './goods/subsystem';
import { waste } from './goods/waste/subsystem';
import { auth, connectCloud, reloadWhenReachable, storage } from './ground/cloud';
import { watchServer } from './ground/connection';
import { db } from './ground/database';
import { untilCacheIsDeleted } from './ground/deleted-cache';
import { untilDeviceIsFull } from './ground/full-device';
import { expose, exposeStoreValues, exposeValues } from './ground/globals';
import { switchToMemoryClient } from './ground/in-memory';
import { clearAllListeners } from './ground/listeners';
import { type Operations, offer, operations } from './ground/operations';
import { keepFresh } from './ground/page';
import { settingsHaveChanged } from './ground/settings';
import { isInsideOperationalUnit, state } from './ground/state';
import { keepReserve, untilStorageIsLost } from './ground/webkit';
import { headOffice } from './headoffice/subsystem';
import { hotel } from './hotel/subsystem';
import { kitchen } from './kitchen/subsystem';
import { labels } from './labels/subsystem';
import { menu } from './menu/subsystem';
import { bills } from './orders/bill/subsystem';
import { composing } from './orders/composer/subsystem';
import { orderEntry } from './orders/entry/subsystem';
import { orders } from './orders/subsystem';
import { takeawayCounter } from './orders/takeaway/subsystem';
import { printing } from './printing/subsystem';
import { registers } from './readings/registers';
import { readings } from './readings/subsystem';
import { drawRegister } from './register/register-screen';
import { register } from './register/subsystem';
import { reports } from './reports/subsystem';
import { showBadgeIfSilent, watchConnection } from './shell/connection-badge';
import {
  _getSysEls,
  _resetSysModal,
  showCustomAlert,
  showCustomConfirm,
  showCustomPrompt,
} from './shell/dialogs';
import { linguaAttuale, loadAllTables, traduzioni } from './shell/dictionary';
import { keyboard } from './shell/keyboard';
import { keypad } from './shell/keypad';
import { applicaTraduzioni, fillMarkers } from './shell/language';
import { compressImageFile } from './shell/pictures';
import { getLabelHTML, getLegalLocaleStr, getPrintText, translateDBValue } from './shell/print-texts';
import { drawPrivacyText } from './shell/privacy-text';
import { untilReloadIsSafe, untilServerWorkIsDone } from './shell/safe-reload';
import { saveLinkedFiles } from './shell/save-file';
import { service } from './shell/service';
import { drawSheet } from './shell/sheets';
import { initSystemControl } from './shell/system-status';
import { completeYears, focusNextOnTouchDevices, selectNumbersOnFocus } from './shell/typing';
import { watchTyping } from './shell/unsaved';
import { accountChanged } from './signin/account';
import { navigation } from './signin/subsystem';
import { backToStoreChoice, backToSuperadminMenu } from './signin/workspaces';
import { staff } from './staff/subsystem';
import { drawStoreCards } from './stores/configuration-cards';
import { drawManagementViews } from './stores/management-views';
import { stores } from './stores/subsystem';
import { techconsole } from './techconsole/subsystem';
import { tickets } from './tickets/subsystem';
import { signing } from './workflow/signing/subsystem';
import { workflow } from './workflow/subsystem';

/** All subsystems, in the order in which the page is put together. */
const parts = [
  stores,
  staff,
  company,
  workflow,
  signing,
  readings,
  registers,
  register,
  goods,
  catalogues,
  waste,
  cleaning,
  hotel,
  gasAndOil,
  documents,
  allergens,
  orders,
  menu,
  labels,
  kitchen,
  orderEntry,
  composing,
  bills,
  takeawayCounter,
  printing,
  headOffice,
  reports,
  tickets,
  techconsole,
  teamChat,
  navigation,
  keypad,
  keyboard,
  service,
] as const;
const subsystems: readonly Subsystem[] = parts;

type OfferedBy<Part> = Part extends { operations: infer Offered } ? keyof Offered : never;

/** The compiler reports an error here unless the subsystems offer all `Operations`. */
const _missing: Record<Exclude<keyof Operations, OfferedBy<(typeof parts)[number]>>, never> = {};

type FilledBy<Part> = Part extends { storeCards: infer Cards } ? keyof Cards : never;

/** The compiler reports an error here if a card of a store's configuration gets no content from any subsystem. */
const _empty: Record<Exclude<StoreCard, FilledBy<(typeof parts)[number]>>, never> = {};

/** Combines the subsystems, and shows the first screen once a user is signed in. */
export function startApplication() {
  connectCloud();
  // Start this early, so that a lock screen appears as soon as possible.
  initSystemControl();
  watchServer(showBadgeIfSilent);
  watchConnection();
  // Before the sign-in, the page can reload at once: nobody is entering records.
  const isSignedIn = () => auth.currentUser !== null;
  settingsHaveChanged.then(() => untilReloadIsSafe(isSignedIn)).then(() => location.reload());
  Promise.race([untilStorageIsLost(), untilCacheIsDeleted])
    .then(untilServerWorkIsDone)
    .then(reloadWhenReachable);
  // Reserve storage only after the database has started, since the database needs some itself.
  waitForPendingWrites(db).then(keepReserve, console.info);
  untilDeviceIsFull.then(switchToMemoryClient);

  for (const subsystem of subsystems) offer(subsystem.operations ?? {});
  exposeValues(state);
  expose({ auth, db, storage });
  expose(operations);
  expose({ setMode, syncRegTabsUI: markTab, clearAllListeners, isInsideOperationalUnit });
  expose({ showCustomAlert, showCustomConfirm, showCustomPrompt, _getSysEls, _resetSysModal });
  expose({ getPrintText, getLabelHTML, getLegalLocaleStr, translateDBValue, applicaTraduzioni, traduzioni });
  expose({ compressImageFile });
  expose({
    get linguaAttuale() {
      return linguaAttuale;
    },
  });
  for (const { outside, storeValues } of subsystems) {
    expose(outside ?? {});
    exposeStoreValues(storeValues ?? {});
  }
  expose({ dashboardTimer: keepFresh('dash-clock', () => operations.updateDashboard(), 30_000) });

  // Connect the back button before the first screen appears, so that this screen becomes the first step in the history.
  connectWayBack({
    'superadmin-menu-card': backToSuperadminMenu,
    'location-select-card': backToStoreChoice,
  });
  drawLater(everything());
  onAuthStateChanged(auth, accountChanged);
}

/** Returns functions that complete the page later. The sign-in card and the choice of stores do not need them. */
function everything(): (() => void)[] {
  const workArea = document.querySelector<HTMLElement>('.app-workspace')!;
  return [
    ...subsystems.flatMap(({ screens = [] }) => screens.map((screen) => () => drawScreen(screen, workArea))),
    () => drawManagementViews(subsystems.flatMap(({ managementViews = [] }) => managementViews)),
    () => drawStoreCards(Object.assign({}, ...subsystems.map(({ storeCards }) => storeCards))),
    () =>
      drawRegister(
        subsystems.flatMap(({ registerViews = [] }) => registerViews),
        headOffice.groupRegister,
      ),
    () => fillMarkers(workArea),
    ...subsystems.flatMap(({ sheets = [] }) => sheets.map((sheet) => () => drawSheet(sheet))),
    drawPrivacyText,
    connectSidebar,
    followTabRows,
    watchTyping,
    completeYears,
    selectNumbersOnFocus,
    focusNextOnTouchDevices,
    saveLinkedFiles,
    ...subsystems.flatMap(({ ready }) => ready ?? []),
    // Printed documents may be in another language than the page.
    loadAllTables,
  ];
}
