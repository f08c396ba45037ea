import {
  arrayUnion,
  type CollectionReference,
  collection,
  deleteDoc,
  doc,
  serverTimestamp,
  type Timestamp,
  updateDoc,
} from 'firebase/firestore';
import { db } from '../ground/database';
import { byName, groupList } from '../ground/group-list';
import { setNew } from '../ground/new-records';
import { type Listed, readOnServer } from '../ground/reading';
import { select } from '../ground/selection';
import { asCost, asLine, asName, asTexts, readAs } from '../ground/stored';

export type ProductClass = 'Food (Alimentari)' | 'Beverage (Bevande)' | 'Non-Food (Chimica/Pack)';

/** A product of the group's catalogue. Its code never changes. */
export interface Product {
  code: string;
  name: string;
  /** The product's earlier names. Minibars that were filled before a renaming store their lots under the old name. */
  nomi_precedenti?: string[];
  class: ProductClass;
  category: string;
  /** Earlier names of the product's category: the checks of a store may still use them. */
  categorie_precedenti?: string[];
  /** The unit in which the product is counted, and an optional second unit. */
  um1: string;
  um2: string | null;
  /** Cost of one unit, in euro; 0 if none is stored, `NaN` if it is unreadable. */
  unit_cost: number;
  /** The product's shelves in the warehouse and in the shop. */
  pos_mag: string | null;
  pos_ven: string | null;
  supplier: string | null;
  /** The supplier's code for this product. */
  supplier_code: string | null;
  timestamp?: Timestamp;
  timestamp_modifica?: Timestamp;
}

export type ListedProduct = Listed<Product>;

const productRecords = (): CollectionReference<Product> =>
  collection(db, 'global_products').withConverter(
    readAs((stored) => ({
      ...stored,
      code: asName(stored.code),
      name: asName(stored.name),
      nomi_precedenti: asTexts(stored.nomi_precedenti),
      class: asLine(stored.class) as ProductClass,
      category: asLine(stored.category)?.trim() ?? '',
      categorie_precedenti: asTexts(stored.categorie_precedenti),
      um1: asName(stored.um1),
      um2: asLine(stored.um2) ?? null,
      unit_cost: asCost(stored.unit_cost) ?? 0,
      pos_mag: asLine(stored.pos_mag) ?? null,
      pos_ven: asLine(stored.pos_ven) ?? null,
      supplier: asLine(stored.supplier) ?? null,
      supplier_code: asLine(stored.supplier_code) ?? null,
    })),
  );

export const catalogue = groupList(productRecords, byName);

export const productOf = (code: string) => catalogue.records.findLast((product) => product.code === code);

/** The categories in use, sorted by character code. */
export const categoriesOf = (products: readonly Categorised[]) =>
  [...new Set(products.map(({ category }) => category))].filter(Boolean).sort();

type Categorised = Pick<Product, 'category' | 'categorie_precedenti'>;

/** Returns the products of a category, even if the category was renamed. */
export function productsIn<T extends Categorised>(category: string, products: readonly T[]): T[] {
  const of = (wanted: string[]) => products.filter((product) => wanted.includes(product.category));
  const now = of([category]);
  if (now.length) return now;
  return of(categoriesOf(products).filter((name) => earlierNamesOf(name, products).includes(category)));
}

/** Returns the former names of a category. A name counts only if all products of the category have had it. */
export function earlierNamesOf(category: string, products: readonly Categorised[]): string[] {
  const [first, ...others] = products.filter((product) => product.category === category);
  return (first?.categorie_precedenti ?? []).filter((name) =>
    others.every(({ categorie_precedenti }) => categorie_precedenti?.includes(name)),
  );
}

/** Whether another product has this code. Asks the server: a colleague may just have added one. */
export const isTaken = async (code: string) =>
  !(await readOnServer(select({ from: productRecords(), where: [['code', '==', code]], limit: 1 }))).empty;

export const addProduct = (product: Product) =>
  setNew(doc(productRecords()), {
    ...product,
    categorie_precedenti: earlierNamesOf(product.category, catalogue.records),
    timestamp: serverTimestamp(),
  });

export const changeProduct = (
  before: ListedProduct,
  { category, ...change }: Partial<Omit<Product, 'code'>>,
) =>
  updateDoc(doc(productRecords(), before.id), {
    ...change,
    ...(change.name && { nomi_precedenti: arrayUnion(before.name) }),
    ...(category && {
      category,
      categorie_precedenti: arrayUnion(before.category, ...earlierNamesOf(category, catalogue.records)),
    }),
    timestamp_modifica: serverTimestamp(),
  });

export const deleteProduct = (id: string) => deleteDoc(doc(productRecords(), id));
