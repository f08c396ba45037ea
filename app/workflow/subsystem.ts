import { STILL_TO_COME, type Subsystem } from '../frame/subsystem';
import { CONFIG_CHECKLISTS, checklistLoaded, loadChecklistConfig } from './checks-record';
import { COMPLETED_TODAY } from './completed-today';
import { CONFIG_PRODUCTS, productConfigLoaded } from './product-checks-record';
import { CONFIG_FASI } from './schedule-record';

/** The day of a store: its phases, their checks, and the home screen that shows how it goes. */
export const workflow = {
  screens: [
    { mode: 'dashboard', heading: ['tab_dashboard', '🏠 Dashboard'] },
    { mode: 'workflow', heading: [null, 'Procedura'] },
  ],
  registerViews: [
    {
      id: 'checklist',
      tab: { id: 'btn-reg-check', icon: '✅', name: 'reg_tab_checklist' },
      content: STILL_TO_COME,
      ofPeriod: true,
      load() {},
    },
  ],
  storeValues: {
    CONFIG_FASI,
    CONFIG_CHECKLISTS,
    checklistLoaded,
    CONFIG_PRODUCTS,
    productConfigLoaded,
    COMPLETED_TODAY,
  },
  operations: { loadChecklistConfig },
  outside: { loadChecklistSafe: loadChecklistConfig },
} satisfies Subsystem;
