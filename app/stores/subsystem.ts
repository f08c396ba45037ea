import { openOptions } from '../frame/screens';
import type { Subsystem } from '../frame/subsystem';
import { checklists, checklistsRead, followChecklists } from './checklists';
import { configureLocale } from './configuration';
import { addNewLocale } from './creation';
import { deleteLocale } from './deletion';
import { backToLocaliList } from './management-views';
import {
  loadLocaleFeaturesUI,
  saveLocaleFeatures,
  toggleGasHubSelect,
  updateAdminConfigVisibility,
} from './module-switches';
import { optionsScreen } from './options-screen';
import { loadLocalePin, saveLocaleAddress, saveLocalePin } from './pin-and-address';
import { announceStoreList, loadAdminLocalesList } from './store-list';

/** The registry of the stores and their configuration. */
export const stores = {
  screens: [
    {
      mode: 'opzioni',
      heading: ['opt_titolo_gen', '⚙️ Gestione Generale'],
      content: optionsScreen,
      opened: openOptions,
    },
  ],
  storeValues: { CONFIG_CHECKLISTS: checklists, checklistLoaded: checklistsRead },
  operations: {
    configureLocale,
    loadAdminLocalesList,
    loadLocalePin,
    loadLocaleFeaturesUI,
    loadChecklistConfig: followChecklists,
  },
  outside: {
    addNewLocale,
    deleteLocale,
    backToLocaliList,
    saveLocaleFeatures,
    updateAdminConfigVisibility,
    toggleGasHubSelect,
    saveLocalePin,
    saveLocaleAddress,
    loadChecklistSafe: followChecklists,
  },
  ready: announceStoreList,
} satisfies Subsystem;
