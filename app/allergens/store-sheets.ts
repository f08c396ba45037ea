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

/** How a store's copy stands beside the group's sheet. */
export type Standing = 'current' | 'outdated' | 'withdrawn' | 'gone';

export type StoreSheet = Listed<LinkedSheet> & {
  standing: Standing;
  /** The group's sheet, where the copy is older. */
  newer?: AllergenSheet;
  /** Allergens that the copy does not say: those of the newer sheet, and those that only its ingredients have. */
  alsoHolds?: string[];
  /** What it may hold in traces, by the same sheets. */
  traces?: string;
  /** Whether nobody here knows all that it holds: a file says it, or words that nobody knows. */
  isUnknown?: boolean;
};

/** The open store's copies in the order of their names, each with its standing. `followStoreSheets` keeps them. */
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
 * Whether a sheet was saved after its copy was taken. Several clocks are compared there, and each may be wrong: the copy
 * of another save is older whatever they say. Only a sheet that this device remembers from before may itself be the older
 * one, where a colleague has renewed the copy since.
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

/** What the store has on its menu: its dishes, what can be chosen in them, and what can be added. */
export const soldProducts = perStore<Sold[]>(() => []);
type Sold = Pick<Dish, 'id_catalogo' | 'nome'>;

const soldIn = ({ prodotti, extra = [] }: Category): Sold[] => [
  ...prodotti,
  ...prodotti.flatMap(({ componibile }) =>
    componibile?.attivo ? componibile.gruppi.flatMap(({ opzioni }) => opzioni) : [],
  ),
  // Another dough, or a way to cook it, has no sheet anywhere.
  ...extra.filter((one) => !isVariant(one)),
];

/** What is on the menu and of whose sheet the store has no copy: a search among the copies does not find it. */
export function soldWithoutSheet(): string[] {
  const known = new Set(copies.value?.map(({ id }) => id));
  const without = soldProducts.value.filter(({ id_catalogo }) => !known.has(id_catalogo));
  return [...new Set(without.map(({ nome }) => nome))].sort(new Intl.Collator().compare);
}

/** Before that an empty list says nothing. */
export const areSheetsRead = () => copies.value !== undefined;

/** Follows the copies of a store. */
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

/** Says how each copy stands, as far as the group's sheets are known: without them the staff still have theirs. */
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
