import type { ComposedDish } from '../ordering/composed';
import type { PressedDish } from './changes';

export const composition = {
  /** The composed dish in the editor. Saving takes its groups from here, and its other values from the form. */
  _COMP_ADMIN_STATE: null as (ComposedDish & { dish: PressedDish }) | null,
};
