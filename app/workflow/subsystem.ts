import type { Subsystem } from '../frame/subsystem';

/** The day of a store: its phases, their checks, and the home screen that shows how it goes. */
export const workflow: Subsystem = {
  screens: [
    { mode: 'dashboard', heading: ['tab_dashboard', '🏠 Dashboard'] },
    { mode: 'workflow', heading: [null, 'Procedura'] },
  ],
};
