import type { Subsystem } from '../frame/subsystem';

/** Orders on their way: the live feed, the kitchen display and the tickets. */
export const kitchen: Subsystem = {
  screens: [{ mode: 'comande', heading: [null, '📝 Comande & KDS'] }],
};
