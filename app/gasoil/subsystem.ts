import type { Subsystem } from '../frame/subsystem';
import { whenStoreIsLeft } from '../ground/state';
import { showGasCarichiHistory, showGasResiHistory } from './delivery-history';
import { currentGasTab, gasScreen, initGasUI, loadGasDati, showStock, switchGasTab } from './gas-screen';
import { CURRENT_DOC_FEATURES, LOCAL_GAS_STOCK } from './gas-store';
import {
  annullaGasSostituzione,
  applyGasFilters,
  GAS_HISTORY_DATA,
  renderGasStoricoList,
  showOperations,
} from './line-history';
import { deliveryDay, saveGasCarico } from './load-form';
import { deleteGasDoc, saveGasManutenzione } from './maintenance';
import {
  addOlioFustoAdmin,
  firmList,
  LOCAL_OLIO_FUSTI,
  loadOlioConfigAdmin,
  oilCard,
  removeOlioFustoAdmin,
  renderOlioFustiAdmin,
} from './oil-card';
import { applyOlioFilters, LOCAL_OLIO_LOGS_DATA } from './oil-movements';
import {
  initSmaltimentoUI,
  OPERATOR_OLIO_FUSTI,
  oilScreen,
  renderOlioTanks,
  saveOlioRitiro,
  saveOlioTravaso,
  updateRitiroMaxLitri,
} from './oil-screen';
import { dispensingPointList, pointsCard } from './points-card';
import {
  connectedCylinders,
  dispensingPoints,
  renderGasSostituzioniUI,
  saveGasSostituzione,
  showDispensingPoints,
} from './replacement';
import { resoGasVuoti } from './return';
import { emptyForms } from './screen-head';
import { checkIsBulk } from './stock';
import { openGasAnagraficaModal, removeGasGiacenzaType, removeGasLotManually } from './stock-corrections';
import { rifornimentoBulk, scaricaBulk } from './tank';
import { renderGasMagazzino } from './warehouse';

/** Gas cylinders and used oil. */
export const gasAndOil = {
  screens: [
    {
      mode: 'gas',
      needsServer: true,
      heading: ['gas_titolo_testo', 'Gestione Gas & CO2'],
      content: gasScreen,
      opened: initGasUI,
    },
    {
      mode: 'smaltimento',
      needsServer: true,
      heading: ['smaltimento_titolo_testo', 'Smaltimento Oli Esausti'],
      content: oilScreen,
      opened: initSmaltimentoUI,
    },
  ],
  storeCards: { 'loc-config-gas-card': pointsCard, 'loc-config-olio-card': oilCard },
  sheets: [deliveryDay],
  storeValues: {
    LOCAL_GAS_STOCK,
    CURRENT_DOC_FEATURES,
    GAS_HISTORY_DATA,
    LOCAL_GAS_IMPIANTI_ADMIN: dispensingPointList.names,
    LOCAL_OLIO_FUSTI,
    LOCAL_OLIO_DITTE: firmList.names,
    OPERATOR_OLIO_FUSTI,
    LOCAL_OLIO_LOGS_DATA,
  },
  operations: { loadGasImpiantiAdmin: dispensingPointList.load, loadOlioConfigAdmin },
  outside: {
    get currentGasTab() {
      return currentGasTab;
    },
    initGasUI,
    switchGasTab,
    loadGasDati,
    checkIsBulk,
    renderGasMagazzino,
    openGasAnagraficaModal,
    saveGasCarico,
    removeGasLotManually,
    removeGasGiacenzaType,
    showGasCarichiHistory,
    resoGasVuoti,
    showGasResiHistory,
    renderGasImpiantiAdmin: dispensingPointList.show,
    addGasImpiantoAdmin: dispensingPointList.add,
    removeGasImpiantoAdmin: dispensingPointList.remove,
    renderGasSostituzioniUI,
    saveGasSostituzione,
    annullaGasSostituzione,
    rifornimentoBulk,
    scaricaBulk,
    saveGasManutenzione,
    deleteGasDoc,
    applyGasFilters,
    renderGasStoricoList,
    renderOlioFustiAdmin,
    addOlioFustoAdmin,
    removeOlioFustoAdmin,
    renderOlioDitteAdmin: firmList.show,
    addOlioDittaAdmin: firmList.add,
    removeOlioDittaAdmin: firmList.remove,
    initSmaltimentoUI,
    renderOlioTanks,
    saveOlioTravaso,
    updateRitiroMaxLitri,
    saveOlioRitiro,
    applyOlioFilters,
  },
  ready() {
    LOCAL_GAS_STOCK.whenSet(showStock);
    dispensingPoints.whenSet(showDispensingPoints);
    connectedCylinders.whenSet(showDispensingPoints);
    GAS_HISTORY_DATA.whenSet(showOperations);
    LOCAL_OLIO_LOGS_DATA.whenSet(applyOlioFilters);
    whenStoreIsLeft(emptyForms);
  },
} satisfies Subsystem;
