import type { Subsystem } from '../frame/subsystem';
import { buffetView, loadRegistroBuffet } from './buffet/buffet-register';
import {
  buffetScreen,
  keepBuffetCurrent,
  loadActiveBuffets,
  startBuffetExposure,
} from './buffet/buffet-screen';
import { confirmCloseBuffet, openCloseBuffetModal, withdrawalDialog } from './buffet/withdrawal';
import { CONFIG_MACCHINARI } from './equipment-record';
import {
  applyLocalFilters,
  emptyListWithStore,
  loadedReadings,
  loadRegistro,
  offerMachines,
  updateMacchinariFilterOptions,
} from './register/reading-list';
import { readingsView } from './register/reading-view';
import { drawSuperAdminChart, initSAGraphs, onSALocaleSelected, setSAGraphPreset } from './trend/group-trend';
import { loadMachineChart, populateGraphSelect, setGraphPreset } from './trend/store-trend';
import { drawn } from './trend/trend-panel';

/** Parts of the page: the buffet screen, the register's tabs for readings and buffets, and the charts of readings. */
export const registers = {
  screens: [
    {
      mode: 'buffet',
      heading: ['buffet_titolo_reg', 'Registro Esposizione Buffet'],
      content: buffetScreen,
      opened: loadActiveBuffets,
    },
  ],
  registerViews: [readingsView, buffetView],
  sheets: [withdrawalDialog],
  operations: {
    loadRegistro,
    initSAGraphs,
  },
  outside: {
    loadActiveBuffets,
    startBuffetExposure,
    openCloseBuffetModal,
    confirmCloseBuffet,
    loadRegistroBuffet,
    applyLocalFilters,
    updateMacchinariFilterOptions,
    populateGraphSelect,
    loadMachineChart,
    setGraphPreset,
    onSALocaleSelected,
    drawSuperAdminChart,
    setSAGraphPreset,
    get LOCAL_REGISTRY_DATA() {
      return loadedReadings();
    },
    get myChartInstance() {
      return drawn.graph;
    },
    get saChartInstance() {
      return drawn['sa-graph'];
    },
  },
  ready() {
    keepBuffetCurrent();
    emptyListWithStore();
    CONFIG_MACCHINARI.whenSet(() => offerMachines());
    CONFIG_MACCHINARI.whenSet(populateGraphSelect);
  },
} satisfies Subsystem;
