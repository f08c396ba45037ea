import { html } from 'lit-html';
import { groupFigures, loadSaMcsDashboard } from '../cleaning/group-figures';
import { STILL_TO_COME, type Subsystem } from '../frame/subsystem';
import { groupRegisterControls, setSARegPreset } from './register/controls';
import {
  loadGlobalRegister,
  populateLocaleFilter,
  SA_CURRENT_FILTER,
  setGlobalFilter,
} from './register/group-register';
import { salvaGiustificazioneSA } from './register/justification';
import { GLOBAL_LOGS_CACHE } from './register/listed-records';
import { openLogDetails } from './register/open-detail';

/** What the head office sees of all stores: the control room and the reports. */
export const headOffice = {
  screens: [
    {
      mode: 'parco',
      heading: ['tab_liveglobale', '🌐 LiveGlobale'],
      content: html`${groupFigures} ${STILL_TO_COME}`,
      opened: loadSaMcsDashboard,
    },
    { mode: 'report', heading: ['tab_report', '🖨️ Report PDF'] },
  ],
  groupRegister: groupRegisterControls,
  operations: { loadGlobalRegister },
  outside: {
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
} satisfies Subsystem;
