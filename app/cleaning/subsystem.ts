import type { Subsystem } from '../frame/subsystem';

/** The cleaning plan and the laboratory's swabs. */
export const cleaning: Subsystem = {
  screens: [
    { mode: 'pulizie', heading: ['tab_pulizie', '🧹 Pulizie'] },
    { mode: 'tamponi', heading: ['tab_tamponi', '🔬 Tamponi & Analisi'] },
  ],
};
