import { perStore } from '../ground/state';
import {
  asEntries,
  asEntry,
  asLine,
  asMap,
  asNumber,
  asText,
  asTexts,
  changeableRecord,
} from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { storeConfig } from '../stores/store-record';

/** A product, or a whole category of products, for which staff enter batch number and expiry date in a phase. */
export interface ProductCheck {
  isCategory: boolean;
  /** The code of a single product. Categories have none. */
  code?: string;
  name: string;
  /**
   * Former names of a single product. A minibar that was filled before the renaming still lists its pieces under the
   * old name.
   */
  nomi_precedenti?: string[];
  um1?: string;
  /** Where the product is kept, such as a shelf. */
  loc?: string;
  /** In a hotel room: the number of pieces in a full minibar. */
  qty?: number;
}

/** What one phase asks for: all of its products, or three drawn at random. */
export interface PhaseProducts {
  random: boolean;
  items: ProductCheck[];
}

/** The product checks of each phase, by phase key. A hotel room keeps all of them under `APERTURA`. */
export type ProductChecks = Record<string, PhaseProducts>;

const NONE = (): ProductChecks =>
  Object.fromEntries(['APERTURA', 'TURNO', 'CHIUSURA'].map((phase) => [phase, { random: false, items: [] }]));

/** The open store's product checks. Users cannot change them before `productConfigLoaded`. */
export const CONFIG_PRODUCTS = perStore(NONE);
export const productConfigLoaded = perStore(() => false);

export const productChecksOf = (store: string) => storeConfig<ProductChecks>(store, 'prodotti');

/** Converts stored product checks for the screens, without their invalid parts. */
export const productChecksFrom = (stored: ProductChecks | undefined): ProductChecks => ({
  ...NONE(),
  ...Object.fromEntries(
    Object.entries(stored ?? {}).map(([phase, products]) => [phase, productsFrom(products)]),
  ),
});

const productsFrom = (stored: unknown): PhaseProducts => {
  const { random, items } = phaseFrom(stored);
  return { random: random === true, items: asEntries(items, itemFrom) };
};

/** Some phases are stored as a bare product list. */
const phaseFrom = (stored: unknown): { random?: unknown; items?: unknown } =>
  asMap(stored) ?? { items: stored ?? [] };

function itemFrom(stored: unknown): ProductCheck | undefined {
  const item = asEntry<Partial<ProductCheck>>(stored, KINDS);
  return item?.name == null ? undefined : (item as ProductCheck);
}

const KINDS = {
  name: asLine,
  nomi_precedenti: asTexts,
  code: asText,
  um1: asLine,
  loc: asLine,
  qty: asNumber,
};

/** Changes a store's product checks in a transaction, so that simultaneous changes by two users are kept. */
export const changeProductChecks = (store: string, change: (checks: ProductChecks) => ProductChecks) =>
  changeOnServer(async (transaction) => {
    const record = productChecksOf(store);
    transaction.set(record, changedProducts((await transaction.get(record)).data(), change));
  });

/** Applies a change to stored product checks. The rest stays as stored, even entries that cannot be read. */
export function changedProducts(
  stored: ProductChecks | undefined,
  change: (checks: ProductChecks) => ProductChecks,
) {
  const phases = new Map(
    Object.entries({ ...NONE(), ...stored }).map(([phase, products]) => [
      phase,
      changeableRecord(phaseFrom(products), productsFrom(products), { items: itemFrom }),
    ]),
  );
  const after = change(Object.fromEntries([...phases].map(([phase, { record }]) => [phase, record])));
  return Object.fromEntries(
    Object.entries(after).map(([phase, products]) => [
      phase,
      phases.get(phase)?.storedAs(products) ?? products,
    ]),
  ) as ProductChecks;
}
