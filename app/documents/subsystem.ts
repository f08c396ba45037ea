/*
 * Gathers the screens, dialogs and functions for a store's documents into one object that the
 * frame can use. `satisfies` checks it against `Subsystem` but keeps its own more exact type. Most
 * entries under `outside` are plain functions, while the variables that change are offered through
 * getters.
 */
import { dragWithMouse } from '../frame/drag-rows';
import type { Subsystem } from '../frame/subsystem';
import './documents.css';
import {
  currentSdsOldPath,
  currentSdsUploadId,
  deleteSDSProduct,
  saveSDSProduct,
  triggerSDSUpload,
} from './chemical-changes';
import { renderSDSLine } from './chemical-line';
import { toggleSDSInLocale } from './chemicals-in-use';
import {
  applySdsFilter,
  currentSdsFilter,
  loadSDSData,
  populateMasterDropdown,
  renderSDSCatalog,
  renderSDSSelection,
  saveSDSConfig,
  updateSDSModeUI,
} from './chemicals-tab';
import {
  groupPapersView,
  loadGlobalSicurezzaDocsAdmin,
  openGlobalDocsManagement,
  saveGlobalSicurezzaDoc,
} from './group-papers-view';
import {
  closeDocumentiHub,
  closeHubWithStore,
  currentDocTab,
  hubScreen,
  loadDocumentiData,
  openDocumentiHub,
  printDocumentiPDF,
  switchDocTab,
} from './hub';
import { closePestMapModal, deletePestMap, openPestMapModal, savePestMap, trapMapDialog } from './pest-map';
import { deletePestIntervento, savePestControl, savePestIntervento } from './pest-tab';
import { GHS_ICONS, getBase64ImageFromUrl } from './pictograms';
import { deleteSicurezzaDoc } from './safety-deletion';
import { saveSicurezzaDPI } from './safety-deliveries';
import { saveSicurezzaPresidio } from './safety-items';
import { saveSicurezzaDoc } from './safety-papers';
import { currentSicurezzaTab, initSicurezzaUI, loadSicurezzaDati, switchSicurezzaTab } from './safety-tab';
import { deleteMezzoDoc, loadMezzoDocsList, uploadMezzoDocument } from './vehicle-view';

/** The documents that inspectors ask a store for. */
export const documents = {
  screens: [hubScreen],
  sheets: [trapMapDialog],
  managementViews: [groupPapersView],
  operations: { openDocumentiHub },
  outside: {
    // A getter reads the imported variable at each access, and an import follows later changes in
    // its module. A plain property would copy the value once, when this object is built. There is
    // no setter, so the tab has to be changed through `switchDocTab`.
    get currentDocTab() {
      return currentDocTab;
    },
    // For example, this starts as `presidi`, and after `switchSicurezzaTab('docs')` it gives
    // `docs`. A copied property would still say `presidi`.
    get currentSicurezzaTab() {
      return currentSicurezzaTab;
    },
    get currentSdsFilter() {
      return currentSdsFilter;
    },
    // This and `currentSdsOldPath` are variables of the chemical changes module, so they need the
    // same live reading.
    get currentSdsUploadId() {
      return currentSdsUploadId;
    },
    get currentSdsOldPath() {
      return currentSdsOldPath;
    },
    GHS_ICONS,
    closeDocumentiHub,
    printDocumentiPDF,
    loadSDSData,
    populateMasterDropdown,
    renderSDSCatalog,
    renderSDSSelection,
    renderSDSLine,
    applySdsFilter,
    updateSDSModeUI,
    saveSDSConfig,
    saveSDSProduct,
    toggleSDSInLocale,
    deleteSDSProduct,
    triggerSDSUpload,
    getBase64ImageFromUrl,
    openPestMapModal,
    closePestMapModal,
    savePestMap,
    deletePestMap,
    savePestControl,
    savePestIntervento,
    deletePestIntervento,
    switchDocTab,
    loadDocumentiData,
    loadMezzoDocsList,
    uploadMezzoDocument,
    deleteMezzoDoc,
    initSicurezzaUI,
    switchSicurezzaTab,
    loadSicurezzaDati,
    saveSicurezzaPresidio,
    saveSicurezzaDPI,
    saveSicurezzaDoc,
    deleteSicurezzaDoc,
    openGlobalDocsManagement,
    loadGlobalSicurezzaDocsAdmin,
    saveGlobalSicurezzaDoc,
  },
  // Keeps these two calls out of module loading: they happen when `ready` is called, not on
  // import.
  ready() {
    closeHubWithStore();
    dragWithMouse('doc-tabs-container');
  },
} satisfies Subsystem;
