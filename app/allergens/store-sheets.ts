import { follow } from '../ground/listeners';
import type { Listed } from '../ground/reading';
import { perStore } from '../ground/state';
import { menuOf } from '../menu/menu-record';
import { isVariant } from '../ordering/lines';
import { type Category, type Dish, menuFrom } from '../ordering/menu';
import { byNome, sheets, sheetsById } from './catalogue';
import { hasUnknownWords } from './eu-allergens';
import { followLinkedSheets, type LinkedSheet } from './linked-sheet-record';
import { undeclared } from './recipe';
import type { AllergenSheet } from './sheet-record';

/** State of a store's copy of a sheet. `gone`: the group's sheet no longer exists. */
export type Standing = 'current' | 'outdated' | 'withdrawn' | 'gone';

export type StoreSheet = Listed<LinkedSheet> & {
  standing: Standing;
  /** The group's current sheet, if the store's copy of it is outdated. */
  newer?: AllergenSheet;
  /**
   * Allergens that the store's copy may lack: those of the newer sheet, and those that only its ingredients declare.
   */
  alsoHolds?: string[];
  /** Possible traces, also those of the ingredients. */
  traces?: string;
  /** Whether some allergens are unknown, due to a file, a missing sheet or unrecognised words. */
  isUnknown?: boolean;
};

/** The open store's copies of allergen sheets, sorted by name. Updated by `followStoreSheets`. */
export const LOCAL_ALLERGENI_DATA = perStore<StoreSheet[]>(() => []);

export function standingOf(
  copy: LinkedSheet,
  sheet: AllergenSheet | undefined,
  isLatest = sheets.isCurrent,
): Standing {
  if (!sheet) return 'gone';
  if (sheet.deleted === true) return 'withdrawn';
  return isOlder(copy, sheet, isLatest) ? 'outdated' : 'current';
}

/**
 * Whether the group's allergen sheet has changed since a store's copy was made. Any difference between their dates
 * counts, since device clocks may be wrong. But a group's sheet from the cache may be older than the copy: then only a
 * later date counts.
 */
export function isOlder(
  { aggiunto_il: taken, timestamp_modifica: copied }: LinkedSheet,
  { timestamp_modifica: saved }: AllergenSheet,
  isLatest = sheets.isCurrent,
) {
  if (saved === undefined || taken === undefined) return false;
  return isLatest ? saved > taken || saved !== (copied ?? saved) : saved > (copied ?? taken);
}

const copies = perStore<Listed<LinkedSheet>[] | undefined>(() => undefined);

/** The dishes, choices and extras on the store's menu, without variants of a dish such as another dough. */
export const soldProducts = perStore<Sold[]>(() => []);
type Sold = Pick<Dish, 'id_catalogo' | 'nome'>;

const soldIn = ({ prodotti, extra = [] }: Category): Sold[] => [
  ...prodotti,
  ...prodotti.flatMap(({ componibile }) =>
    componibile?.attivo ? componibile.gruppi.flatMap(({ opzioni }) => opzioni) : [],
  ),
  // Variants of a dish, such as another dough, never have an allergen sheet.
  ...extra.filter((one) => !isVariant(one)),
];

/** Returns the names of menu items that no search for allergens finds, since the store has no sheet for them. */
export function soldWithoutSheet(): string[] {
  const copiedIds = new Set(copies.value?.map(({ id }) => id));
  const without = soldProducts.value.filter(({ id_catalogo }) => !copiedIds.has(id_catalogo));
  return [...new Set(without.map(({ nome }) => nome))].sort(new Intl.Collator().compare);
}

/** Whether the store's copies have loaded. Until then, an empty list does not mean that the store has no sheets. */
export const areSheetsRead = () => copies.value !== undefined;

export function followStoreSheets(store: string) {
  copies.value = undefined;
  LOCAL_ALLERGENI_DATA.value = [];
  followLinkedSheets(store, (found) => {
    copies.value = found;
    compareWithCatalogue();
  });
  follow('unsubAllergeniMenu', menuOf(store), (stored) => {
    soldProducts.value = menuFrom(stored.data()?.menu).flatMap(soldIn);
  });
  sheets.follow().catch(console.warn);
}

/** Compares the store's copies with the group's sheets. Until these have loaded, all copies count as current. */
export function compareWithCatalogue() {
  if (!copies.value) return;
  const byId = sheetsById();
  LOCAL_ALLERGENI_DATA.value = copies.value
    .map((copy): StoreSheet => {
      const sheet = byId.get(copy.id);
      const standing = sheets.isRead ? standingOf(copy, sheet) : 'current';
      const newer = sheet && isOlder(copy, sheet) ? sheet : undefined;
      const { allergens, traces, files, unclear } = undeclared(newer ?? copy, byId);
      const allTraces = [copy.tracce, newer?.tracce, ...traces].filter(Boolean).join(', ');
      return {
        ...copy,
        standing,
        alsoHolds: [
          ...(newer?.allergeni_list ?? []),
          ...allergens.map(({ icon, name }) => `${icon} ${name}`),
        ],
        traces: allTraces,
        isUnknown:
          !(newer ?? copy).is_digital ||
          files.length + unclear.length > 0 ||
          hasUnknownWords([...((newer ?? copy).allergeni_list ?? []), allTraces]),
        ...(newer && { newer }),
      };
    })
    .sort(byNome);
}
