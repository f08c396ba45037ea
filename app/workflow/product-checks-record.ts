import { perStore } from '../ground/state';
import { asEntries, asLine, asMap, asNumber, asText, changeable, settle } from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { storeConfig } from '../stores/store-record';

/** A product whose lot and expiry a phase asks for, or a whole category of the catalogue. */
export interface ProductCheck {
  isCategory: boolean;
  /** Of a single product. */
  code?: string;
  name: string;
  um1?: string;
  /** Where it stands. */
  loc?: string;
  /** In a room: how many pieces the full minibar holds. */
  qty?: number;
}

/** What one phase asks for: all of its products, or three drawn at random. */
export interface PhaseProducts {
  random: boolean;
  items: ProductCheck[];
}

/** The product checks of each phase, by phase key. A room keeps all of them under `APERTURA`. */
export type ProductChecks = Record<string, PhaseProducts>;

const NONE = (): ProductChecks =>
  Object.fromEntries(['APERTURA', 'TURNO', 'CHIUSURA'].map((phase) => [phase, { random: false, items: [] }]));

/** The open store's product checks, and whether they have been read: before that nobody may change them. */
export const CONFIG_PRODUCTS = perStore(NONE);
export const productConfigLoaded = perStore(() => false);

export const productChecksOf = (store: string) => storeConfig<ProductChecks>(store, 'prodotti');

/** Stored product checks as the screens use them, whatever is missing or odd in them. */
export const productChecksFrom = (stored: ProductChecks | undefined): ProductChecks => ({
  ...NONE(),
  ...Object.fromEntries(
    Object.entries(stored ?? {}).map(([phase, products]) => [phase, productsFrom(products)]),
  ),
});

const productsFrom = (stored: Partial<PhaseProducts> | null): PhaseProducts => ({
  random: stored?.random === true,
  items: asEntries(stored?.items, itemFrom),
});

function itemFrom(stored: unknown): ProductCheck | undefined {
  const item = asMap(stored) && settle<Partial<ProductCheck>>(stored!, KINDS);
  return item?.name == null ? undefined : (item as ProductCheck);
}

const KINDS = { name: asLine, code: asText, um1: asLine, loc: asLine, qty: asNumber };

/** Changes the product checks of a store as the server has them now, so that what two people do at once is kept. */
export const changeProductChecks = (store: string, change: (checks: ProductChecks) => ProductChecks) =>
  changeOnServer(async (transaction) => {
    const record = productChecksOf(store);
    const stored = (await transaction.get(record)).data();
    const before = productChecksFrom(stored);
    const lists = Object.entries(before).map(([phase, products]) => {
      const { entries, storedAs } = changeable(stored?.[phase]?.items, itemFrom);
      return { phase, products: { ...products, items: entries }, storedAs };
    });
    const after = change(Object.fromEntries(lists.map(({ phase, products }) => [phase, products])));
    const listOf = (phase: string, items: ProductCheck[]) =>
      lists.find((list) => list.phase === phase)?.storedAs(items) ?? items;
    transaction.set(
      record,
      Object.fromEntries(
        Object.entries(after).map(([phase, { random, items }]) => [
          phase,
          { random, items: listOf(phase, items) },
        ]),
      ),
    );
  });
