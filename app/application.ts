import { onAuthStateChanged } from 'firebase/auth';
import { allergens } from './allergens/subsystem';
import { cleaning } from './cleaning/subsystem';
import { company } from './company/subsystem';
import { setMode } from './frame/screens';
import { connectSidebar } from './frame/sidebar';
import { drawScreens, type Subsystem } from './frame/subsystem';
import { followTabRows, markTab } from './frame/tab-marks';
import { gasAndOil } from './gasoil/subsystem';
import { goods } from './goods/subsystem';
import { auth, connectCloud, settings, storage } from './ground/cloud';
import { watchServer } from './ground/connection';
import { db } from './ground/database';
import { addNames, expose, exposeStoreValues, exposeValues } from './ground/globals';
import { clearAllListeners } from './ground/listeners';
import { operations } from './ground/operations';
import { keepFresh } from './ground/page';
import { isInsideOperationalUnit, state } from './ground/state';
import { headOffice } from './headoffice/subsystem';
import { hotel } from './hotel/subsystem';
import { kitchen } from './kitchen/subsystem';
import { drawRegisterParts } from './readings/register/register-screen';
import { registers } from './readings/registers';
import { readings } from './readings/subsystem';
import { watchConnection } from './shell/connection-badge';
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
import { service } from './shell/service';
import { drawSheet } from './shell/sheets';
import { accountChanged } from './signin/account';
import { navigation } from './signin/subsystem';
import { staff } from './staff/subsystem';
import { drawStoreCards } from './stores/configuration-cards';
import { drawManagementViews } from './stores/management-views';
import { stores } from './stores/subsystem';
import { techconsole } from './techconsole/subsystem';
import { tickets } from './tickets/subsystem';
import { workflow } from './workflow/subsystem';

/** All that the page consists of, in the order in which it is put together. */
const subsystems: Subsystem[] = [
  stores,
  staff,
  company,
  workflow,
  readings,
  registers,
  goods,
  cleaning,
  hotel,
  gasAndOil,
  allergens,
  kitchen,
  headOffice,
  tickets,
  techconsole,
  navigation,
  keypad,
  keyboard,
  service,
];

/** Puts the subsystems together, and then lets the signed-in account find its place. */
export function startApplication() {
  connectCloud();
  if (settings.own) watchServer();
  watchConnection();

  for (const subsystem of subsystems) addNames(operations, subsystem.operations);
  const workArea = document.querySelector<HTMLElement>('.app-workspace')!;
  drawScreens(
    subsystems.flatMap((subsystem) => subsystem.screens ?? []),
    workArea,
  );
  drawManagementViews(subsystems.flatMap((subsystem) => subsystem.managementViews ?? []));
  drawStoreCards(Object.assign({}, ...subsystems.map((subsystem) => subsystem.storeCards)));
  drawRegisterParts(Object.assign({}, ...subsystems.map((subsystem) => subsystem.registerParts)));
  fillMarkers(workArea);
  for (const sheet of subsystems.flatMap((subsystem) => subsystem.sheets ?? [])) drawSheet(sheet);
  drawPrivacyText();
  connectSidebar();
  followTabRows();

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
  for (const subsystem of subsystems) {
    exposeStoreValues(subsystem.storeValues ?? {});
    subsystem.ready?.();
  }
  expose({ dashboardTimer: keepFresh('dash-clock', () => operations.updateDashboard?.(), 30_000) });
  onAuthStateChanged(auth, accountChanged);
  // Printed documents may speak another language than the screen.
  loadAllTables();
}
