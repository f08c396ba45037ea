import type { Subsystem } from '../frame/subsystem';

/** Gas cylinders and used oil. */
export const gasAndOil = {
  screens: [
    { mode: 'gas', heading: ['tab_gas', '💨 Gas & CO2'] },
    { mode: 'smaltimento', heading: ['tab_smaltimento', '🛢️ Smalt. Oli'] },
  ],
} satisfies Subsystem;
