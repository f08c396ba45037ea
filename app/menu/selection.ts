import { categoryAt, type PressedCategory, placeOf } from './changes';
import { CONFIG_MENU } from './menu-record';

/** The category whose dishes the editor shows. It stays chosen wherever it moves. */
export const selection = {
  category: undefined as PressedCategory | undefined,
  /** Counts the choices: what is typed beside the dishes of one category is not meant for the next. */
  choice: 0,

  choose(category: PressedCategory | undefined) {
    this.category = category;
    this.choice++;
  },

  /** Keeps to the category while others change it, one step after the other. */
  follow() {
    const { position } = this;
    if (position !== null) this.category = categoryAt(CONFIG_MENU.value, position);
  },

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
