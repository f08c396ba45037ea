import {
  type CollectionReference,
  collection,
  deleteDoc,
  doc,
  serverTimestamp,
  type Timestamp,
  updateDoc,
} from 'firebase/firestore';
import { setNew } from '../ground/arrival';
import { db } from '../ground/database';
import { byName, groupList, type Listed } from '../ground/group-list';
import { readOnServer } from '../ground/reading';
import { select } from '../ground/selection';
import { asCost, asLine, readAs } from '../ground/stored';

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

export type ListedProduct = Listed<Product>;

const productRecords = (): CollectionReference<Product> =>
  collection(db, 'global_products').withConverter(
    readAs((stored) => ({
      ...stored,
      code: asLine(stored.code) ?? '',
      name: asLine(stored.name) ?? '',
      class: asLine(stored.class) as ProductClass,
      category: asLine(stored.category)?.trim() ?? '',
      um1: asLine(stored.um1) ?? '',
      um2: asLine(stored.um2) ?? null,
      unit_cost: asCost(stored.unit_cost) ?? 0,
      pos_mag: asLine(stored.pos_mag) ?? null,
      pos_ven: asLine(stored.pos_ven) ?? null,
      supplier: asLine(stored.supplier) ?? null,
      supplier_code: asLine(stored.supplier_code) ?? null,
    })),
  );

export const catalogue = groupList(productRecords, byName);

/** The product with a code. */
export const productOf = (code: string) => catalogue.records.findLast((product) => product.code === code);

/** The categories in use, as they are offered for a choice. */
export const categoriesOf = (products: readonly Product[]) =>
  [...new Set(products.map(({ category }) => category))].filter(Boolean).sort();

/** Whether a code is taken. Only the server knows what somebody else has added a moment ago. */
export const isTaken = async (code: string) =>
  !(await readOnServer(select({ from: productRecords(), where: [['code', '==', code]], limit: 1 }))).empty;

export const addProduct = (product: Product) =>
  setNew(doc(productRecords()), { ...product, timestamp: serverTimestamp() });

export const changeProduct = (id: string, change: Partial<Omit<Product, 'code'>>) =>
  updateDoc(doc(productRecords(), id), { ...change, timestamp_modifica: serverTimestamp() });

export const deleteProduct = (id: string) => deleteDoc(doc(productRecords(), id));
