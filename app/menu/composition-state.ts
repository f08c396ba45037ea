import type { ComposedDish } from '../ordering/composed';
import type { PressedDish } from './changes';

export const composition = {
  /** The composed dish as somebody edits it. The menu gets it when it is saved. */
  _COMP_ADMIN_STATE: null as (ComposedDish & { dish: PressedDish }) | null,
};
