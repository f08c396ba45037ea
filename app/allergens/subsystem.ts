import type { Subsystem } from '../frame/subsystem';

/** Allergen sheets and expiry labels. */
export const allergens = {
  screens: [
    { mode: 'allergeni', heading: ['tab_allergeni', '🌾 Menù & Allergeni'] },
    { mode: 'labels', heading: ['tab_etichette', '🏷️ Etichette Scadenze'] },
  ],
} satisfies Subsystem;
