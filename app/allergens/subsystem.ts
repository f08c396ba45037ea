import type { Subsystem } from '../frame/subsystem';
import { sheets } from './catalogue';
import { EU_ALLERGENS } from './eu-allergens';
import { compareWithCatalogue, LOCAL_ALLERGENI_DATA } from './store-sheets';

/** Allergen sheets and expiry labels. */
export const allergens = {
  screens: [
    { mode: 'allergeni', heading: ['tab_allergeni', '🌾 Menù & Allergeni'] },
    { mode: 'labels', heading: ['tab_etichette', '🏷️ Etichette Scadenze'] },
  ],
  storeValues: { LOCAL_ALLERGENI_DATA },
  outside: { EU_ALLERGENS },
  ready() {
    sheets.whenChanged(compareWithCatalogue);
  },
} satisfies Subsystem;
