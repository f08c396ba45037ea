import type { Subsystem } from '../frame/subsystem';

/** Rooms, laundry, lost property and the legionella register. */
export const hotel = {
  screens: [
    { mode: 'laundry', heading: ['tab_lavanderia', '🧺 Lavanderia'] },
    { mode: 'legionella', heading: ['tab_legionella', '💧 Legionella'] },
  ],
} satisfies Subsystem;
