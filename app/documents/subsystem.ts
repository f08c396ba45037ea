import type { Subsystem } from '../frame/subsystem';
import './documents.css';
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
  switchDocTab,
} from './hub';
import { deleteSicurezzaDoc } from './safety-deletion';
import { saveSicurezzaDPI } from './safety-deliveries';
import { saveSicurezzaPresidio } from './safety-items';
import { saveSicurezzaDoc } from './safety-papers';
import { currentSicurezzaTab, initSicurezzaUI, loadSicurezzaDati, switchSicurezzaTab } from './safety-tab';
import { deleteMezzoDoc, loadMezzoDocsList, uploadMezzoDocument } from './vehicle-view';

/** The papers that an inspector asks for, store by store. */
export const documents = {
  screens: [hubScreen],
  managementViews: [groupPapersView],
  operations: { openDocumentiHub },
  outside: {
    get currentDocTab() {
      return currentDocTab;
    },
    get currentSicurezzaTab() {
      return currentSicurezzaTab;
    },
    closeDocumentiHub,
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
  ready: closeHubWithStore,
} satisfies Subsystem;
