import type { Subsystem } from '../frame/subsystem';
import { addUnsavedCheck } from '../shell/unsaved';
import { controlRoom, loadParkDashboard, startRetries } from './controlroom/control-room';
import { loadDashboardScarti } from './controlroom/waste-figures';
import { groupRegisterControls, setSARegPreset } from './register/controls';
import {
  loadGlobalRegister,
  populateLocaleFilter,
  SA_CURRENT_FILTER,
  setGlobalFilter,
} from './register/group-register';
import { isReasonUnsaved, salvaGiustificazioneSA } from './register/justification';
import { GLOBAL_LOGS_CACHE } from './register/listed-records';
import { openLogDetails } from './register/open-detail';

/** The head office's view of all stores: control room and register. */
export const headOffice = {
  screens: [
    {
      mode: 'parco',
      heading: ['tab_liveglobale', '🌐 LiveGlobale'],
      content: controlRoom,
      opened: loadParkDashboard,
    },
  ],
  groupRegister: groupRegisterControls,
  operations: { loadGlobalRegister, loadParkDashboard },
  outside: {
    loadDashboardScarti,
    setGlobalFilter,
    setSARegPreset,
    populateLocaleFilter,
    openLogDetails,
    salvaGiustificazioneSA,
    get SA_CURRENT_FILTER() {
      return SA_CURRENT_FILTER;
    },
    get GLOBAL_LOGS_CACHE() {
      return GLOBAL_LOGS_CACHE;
    },
  },
  ready() {
    addUnsavedCheck(isReasonUnsaved, 'page');
    startRetries();
  },
} satisfies Subsystem;
