import {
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
import { asLine, asName, readAs } from '../ground/stored';

/** A supplier of the group. Products, settings and deliveries refer to it by its name. */
export interface Supplier {
  name: string;
  /** The supplier's VAT number, or its code for electronic invoices. */
  piva: string | null;
  email: string | null;
  phone: string | null;
  /** An inactive supplier stays in the list, but cannot be added to stores or products. */
  active: boolean;
  timestamp?: Timestamp;
  timestamp_modifica?: Timestamp;
}

const supplierRecords = (): CollectionReference<Supplier> =>
  collection(db, 'global_suppliers').withConverter(
    readAs((stored) => ({
      ...stored,
      name: asName(stored.name),
      piva: asLine(stored.piva) ?? null,
      email: asLine(stored.email) ?? null,
      phone: asLine(stored.phone) ?? null,
      active: stored.active !== false,
    })),
  );

export const suppliers = groupList(supplierRecords, byName);

/** The names of active suppliers, in alphabetical order. */
export const activeSuppliers = () =>
  suppliers.records
    .filter(({ name, active }) => name && active)
    .map(({ name }) => name)
    .sort((one, other) => one.localeCompare(other));

export const addSupplier = (supplier: Supplier) =>
  setNew(doc(supplierRecords()), { ...supplier, timestamp: serverTimestamp() });

export const changeSupplier = (id: string, change: Partial<Supplier>) =>
  updateDoc(doc(supplierRecords(), id), { ...change, timestamp_modifica: serverTimestamp() });

export const deleteSupplier = (id: string) => deleteDoc(doc(supplierRecords(), id));
