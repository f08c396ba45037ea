import { perStore } from '../ground/state';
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
  items: Array.isArray(stored?.items) ? stored.items.filter((item) => typeof item?.name === 'string') : [],
});

/** Changes the product checks of a store as the server has them now, so that what two people do at once is kept. */
export const changeProductChecks = (store: string, change: (checks: ProductChecks) => ProductChecks) =>
  changeOnServer(async (transaction) => {
    const record = productChecksOf(store);
    const stored = await transaction.get(record);
    transaction.set(record, change(productChecksFrom(stored.data())));
  });
