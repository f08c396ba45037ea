import type { Subsystem } from '../frame/subsystem';
import { backToLocaliList } from './management-views';
import { optionsScreen } from './options-screen';

/** The registry of the stores and their configuration. */
export const stores: Subsystem = {
  screens: [{ mode: 'opzioni', heading: ['opt_titolo_gen', '⚙️ Gestione Generale'], content: optionsScreen }],
  globals: { backToLocaliList },
};
