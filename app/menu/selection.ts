import { categoryAt, type PressedCategory, placeOf } from './changes';
import { CONFIG_MENU } from './menu-record';

/** The category whose dishes the editor shows. A category that is moved stays selected. */
export const selection = {
  category: undefined as PressedCategory | undefined,
  /**
   * Counts how often a category was chosen. After each choice, the form for the formula's price is drawn anew, without
   * earlier input.
   */
  choice: 0,

  choose(category: PressedCategory | undefined) {
    this.category = category;
    this.choice++;
  },

  /** Finds the selected category again after the menu has changed. Call this after each change. */
  follow() {
    const { position } = this;
    if (position !== null) this.category = categoryAt(CONFIG_MENU.value, position);
  },

  /** The category's current position, or `null` if none is selected or it can no longer be found. */
  get position(): number | null {
    const place = this.category ? placeOf(CONFIG_MENU.value, this.category) : -1;
    return place < 0 ? null : place;
  },

  /**
   * Call this before a category is removed: the selected category then stays selected, unless it is the removed one.
   */
  withoutCategory(leaving: number) {
    const { position } = this;
    if (position === null || leaving < 0) return;
    const left = CONFIG_MENU.value.toSpliced(leaving, 1);
    this.category =
      position === leaving ? undefined : categoryAt(left, position - Number(position > leaving));
  },
};
