import { sheets } from '../allergens/catalogue';
import type { Subsystem } from '../frame/subsystem';
import './labels.css';
import { whenStoreIsLeft } from '../ground/state';
import { backToLocaliList } from '../stores/management-views';
import {
  currentAlgPrintJob,
  executeAlgPrintJob,
  printAllergenLabel,
  processCanvasToTSPL,
} from './allergen-print';
import {
  cancelEditMasterLabel,
  createMasterLabel,
  editingLabelCode,
  linkAllergeneToLabel,
  loadAllergeniForLabels,
  offerNames,
  prepareEditMasterLabel,
} from './catalogue-form';
import {
  currentGlobalFilter,
  deleteMasterLabel,
  filterGlobalLabels,
  labelView,
  loadMasterLabelsList,
  openLabelsManagement,
  searchAdminLabels,
} from './catalogue-view';
import { formatLabelDate } from './label-date';
import { masterLabels } from './label-record';
import {
  ascoltaIPStampanteEtichette,
  forgetTypedAddress,
  salvaIPStampanteEtichette,
  showPrinterAddress,
} from './printer-card';
import { LABEL_PRINTER_IP, usedLabels } from './store-label-record';
import { saveLocalLabelOverride, toggleLocalLabel } from './store-labels';
import {
  currentOperativeFilter,
  filterOperativeLabels,
  labelScreen,
  loadLocalLabelsConfig,
  searchOperativeLabels,
  showLabels,
  toggleLabelsConfig,
} from './store-screen';
import { currentPrintJob, executePrintJob, showLabelQuantityStep, startLabelWizard } from './wizard';
import { changeLabelQty, closeWizard, wizardSheet } from './wizard-sheet';

/** Labels with expiry dates or allergens. */
export const labels = {
  screens: [
    {
      mode: 'labels',
      heading: ['labels_titolo', '🏷️ Stampa Etichette'],
      content: labelScreen,
      opened: loadLocalLabelsConfig,
    },
  ],
  managementViews: [labelView],
  sheets: [wizardSheet],
  storeValues: { LABEL_PRINTER_IP },
  operations: { searchOperativeLabels, printAllergenLabel },
  outside: {
    openLabelsManagement,
    backToLocaliListFromLabels: backToLocaliList,
    createMasterLabel,
    prepareEditMasterLabel,
    cancelEditMasterLabel,
    loadMasterLabelsList,
    filterGlobalLabels,
    searchAdminLabels,
    deleteMasterLabel,
    loadAllergeniForLabels,
    linkAllergeneToLabel,
    get editingLabelCode() {
      return editingLabelCode();
    },
    get currentGlobalFilter() {
      return currentGlobalFilter();
    },
    loadLocalLabelsConfig,
    toggleLabelsConfig,
    filterOperativeLabels,
    toggleLocalLabel,
    saveLocalLabelOverride,
    ascoltaIPStampanteEtichette,
    salvaIPStampanteEtichette,
    get currentOperativeFilter() {
      return currentOperativeFilter();
    },
    startLabelWizard,
    showLabelQuantityStep,
    changeLabelQty,
    formatLabelDate,
    executePrintJob,
    get currentPrintJob() {
      return currentPrintJob();
    },
    executeAlgPrintJob,
    processCanvasToTSPL,
    get currentAlgPrintJob() {
      return currentAlgPrintJob();
    },
  },
  ready() {
    for (const forget of [closeWizard, forgetTypedAddress]) whenStoreIsLeft(forget);
    masterLabels.whenChanged(searchAdminLabels);
    masterLabels.whenChanged(showLabels);
    sheets.whenChanged(offerNames);
    usedLabels.whenSet(showLabels);
    LABEL_PRINTER_IP.whenSet(showPrinterAddress);
  },
} satisfies Subsystem;
