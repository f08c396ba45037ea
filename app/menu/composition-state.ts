import type { ComposedDish } from '../ordering/composed';
import type { PressedDish } from './changes';

export const composition = {
  /** The composed dish in the editor. Saving writes it to the menu. */
  _COMP_ADMIN_STATE: null as (ComposedDish & { dish: PressedDish }) | null,
};
