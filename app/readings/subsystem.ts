import type { Subsystem } from '../frame/subsystem';

/** Readings of equipment, the store's registers, and the buffet. */
export const readings: Subsystem = {
  screens: [
    { mode: 'rilevazione', heading: ['tab_rilevazione', '🌡️ Rilevazione'] },
    { mode: 'buffet', heading: ['tab_buffet', '🥐 Buffet & Expo'] },
    { mode: 'registro', heading: ['tab_registro', '📄 Registro'] },
  ],
};
