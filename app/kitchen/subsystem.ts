import type { Subsystem } from '../frame/subsystem';
import { suonaNotifica } from './notification-sounds';

/** Orders on their way: the live feed, the kitchen display and the tickets. */
export const kitchen = {
  screens: [{ mode: 'comande', heading: [null, '📝 Comande & KDS'] }],
  outside: {
    suonaNotifica,
  },
} satisfies Subsystem;
