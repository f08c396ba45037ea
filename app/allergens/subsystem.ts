import type { Subsystem } from '../frame/subsystem';
import { sheets } from './catalogue';
import { EU_ALLERGENS } from './eu-allergens';
import { compareWithCatalogue, LOCAL_ALLERGENI_DATA } from './store-sheets';

/** Allergen sheets. */
export const allergens = {
  screens: [{ mode: 'allergeni', heading: ['tab_allergeni', '🌾 Menù & Allergeni'] }],
  storeValues: { LOCAL_ALLERGENI_DATA },
  outside: { EU_ALLERGENS },
  ready() {
    sheets.whenChanged(compareWithCatalogue);
  },
} satisfies Subsystem;
