import { openRegister } from '../frame/screens';
import type { Subsystem } from '../frame/subsystem';
import { loadRegistroBuffet } from './buffet/buffet-register';
import { buffetScreen, keepTimesTrue, loadActiveBuffets, startBuffetExposure } from './buffet/buffet-screen';
import { confirmCloseBuffet, openCloseBuffetModal, withdrawalDialog } from './buffet/withdrawal';
import {
  applyLocalFilters,
  loadedReadings,
  loadRegistro,
  updateMacchinariFilterOptions,
} from './register/reading-list';
import { registerScreen } from './register/register-screen';
import {
  applyCorrectFilter,
  CURRENT_REG_TAB,
  keepDaysTrue,
  setLocalRegPreset,
  switchRegistroView,
} from './register/views';
import { drawSuperAdminChart, initSAGraphs, onSALocaleSelected, setSAGraphPreset } from './trend/group-trend';
import { loadMachineChart, populateGraphSelect, setGraphPreset } from './trend/store-trend';
import { drawn } from './trend/trend-panel';

/** The store's registers with their charts, and the buffet. */
export const registers: Subsystem = {
  screens: [
    {
      mode: 'buffet',
      heading: ['buffet_titolo_reg', 'Registro Esposizione Buffet'],
      content: buffetScreen,
      opened: loadActiveBuffets,
    },
    {
      mode: 'registro',
      heading: ['reg_titolo_archivio', 'Archivio & Registri'],
      content: registerScreen,
      opened: openRegister,
    },
  ],
  sheets: [withdrawalDialog],
  operations: {
    loadActiveBuffets,
    loadRegistro,
    switchRegistroView,
    initSAGraphs,
    startBuffetExposure,
    openCloseBuffetModal,
    confirmCloseBuffet,
    loadRegistroBuffet,
    applyLocalFilters,
    updateMacchinariFilterOptions,
    setLocalRegPreset,
    applyCorrectFilter,
    populateGraphSelect,
    loadMachineChart,
    setGraphPreset,
    onSALocaleSelected,
    drawSuperAdminChart,
    setSAGraphPreset,
    get LOCAL_REGISTRY_DATA() {
      return loadedReadings();
    },
    get CURRENT_REG_TAB() {
      return CURRENT_REG_TAB;
    },
    get myChartInstance() {
      return drawn.graph;
    },
    get saChartInstance() {
      return drawn['sa-graph'];
    },
  },
  ready() {
    setLocalRegPreset('settimana');
    keepTimesTrue();
    keepDaysTrue();
  },
};
