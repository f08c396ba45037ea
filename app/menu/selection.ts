import { categoryAt, type PressedCategory, placeOf } from './changes';
import { CONFIG_MENU } from './menu-record';

/** The category whose dishes the editor shows. It stays chosen wherever it moves. */
export const selection = {
  category: undefined as PressedCategory | undefined,

  /** Where it stands now; `null` when there is none, or a colleague has removed it. */
  get position(): number | null {
    const place = this.category ? placeOf(CONFIG_MENU.value, this.category) : -1;
    return place < 0 ? null : place;
  },

  /** Keeps to the same category, or to none, when one is about to leave the menu. */
  withoutCategory(leaving: number) {
    const { position } = this;
    if (position === null || leaving < 0) return;
    const left = CONFIG_MENU.value.toSpliced(leaving, 1);
    this.category =
      position === leaving ? undefined : categoryAt(left, position - Number(position > leaving));
  },
};
