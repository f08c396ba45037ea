import type { Subsystem } from '../frame/subsystem';
import { suonaNotifica } from './notification-sounds';

/** What the kitchen sees and hears of the orders. */
export const kitchen = {
  outside: {
    suonaNotifica,
  },
} satisfies Subsystem;
