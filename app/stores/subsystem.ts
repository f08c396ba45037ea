import type { Subsystem } from '../frame/subsystem';

/** The registry of the stores, their configuration, the staff and the company. */
export const stores: Subsystem = {
  screens: [{ mode: 'opzioni', heading: ['tab_opzioni', '⚙️ Opzioni'] }],
};
