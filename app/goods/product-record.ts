import { type CollectionReference, collection, type Timestamp } from 'firebase/firestore';
import { db } from '../ground/database';
import { followAlways } from '../ground/listeners';
import { isAnswer } from '../ground/reading';
import { soon } from '../ground/silence';

export type ProductClass = 'Food (Alimentari)' | 'Beverage (Bevande)' | 'Non-Food (Chimica/Pack)';

/** A product of the group's catalogue. Its code never changes. */
export interface Product {
  code: string;
  name: string;
  class: ProductClass;
  category: string;
  /** Unit of measure, and a second one. */
  um1: string;
  um2: string | null;
  /** In euro, for one unit; 0 when it is not known. */
  unit_cost: number;
  /** Where it stands in the warehouse, and where it is sold. */
  pos_mag: string | null;
  pos_ven: string | null;
  supplier: string | null;
  /** The supplier's own code. */
  supplier_code: string | null;
  timestamp?: Timestamp;
  timestamp_modifica?: Timestamp;
}

export interface ListedProduct extends Product {
  id: string;
}

const products = () => collection(db, 'global_products') as CollectionReference<Product>;

/** The catalogue as it was last read, in the order of the names. All stores share it. */
export let GLOBAL_PRODUCTS_CACHE: ListedProduct[] = [];

/** Whether it has been read: before that an empty catalogue says nothing. */
export let isCatalogueRead = false;

/** The product with a code. */
export const productOf = (code: string) => GLOBAL_PRODUCTS_CACHE.findLast((product) => product.code === code);

const readers: (() => void)[] = [];

/** Lets a screen show the catalogue each time it has changed. */
export const whenCatalogueChanges = (show: () => void) => void readers.push(show);

let firstAnswer: Promise<void> | undefined;

/**
 * Reads the catalogue, and keeps it up to date from then on for as long as the page is open. Who waits has it, or what
 * this device knows of it while the server is silent.
 */
export function followCatalogue(): Promise<void> {
  firstAnswer ??= new Promise((arrived, refused) => {
    followAlways(
      products(),
      (found) => {
        GLOBAL_PRODUCTS_CACHE = found.docs
          .map((product) => ({ id: product.id, ...productFrom(product.data()) }))
          .sort(byName);
        isCatalogueRead ||= isAnswer(found);
        for (const show of readers) show();
        arrived();
      },
      (error) => {
        // Signing out ends it; the next user begins anew.
        firstAnswer = undefined;
        refused(error);
      },
    );
  });
  return soon(firstAnswer, async () => {});
}

const productFrom = (stored: Product): Product => ({
  ...stored,
  code: String(stored.code ?? ''),
  name: String(stored.name ?? ''),
  category: String(stored.category ?? ''),
});

const byName = (one: Product, other: Product) => (one.name < other.name ? -1 : Number(one.name > other.name));
