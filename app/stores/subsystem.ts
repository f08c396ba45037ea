import { openOptions } from '../frame/screens';
import type { Subsystem } from '../frame/subsystem';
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
      needsServer: true,
      heading: ['opt_titolo_gen', '⚙️ Gestione Generale'],
      content: optionsScreen,
      opened: openOptions,
    },
  ],
  operations: {
    configureLocale,
    loadAdminLocalesList,
    loadLocalePin,
    loadLocaleFeaturesUI,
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
  },
  ready: announceStoreList,
} satisfies Subsystem;
