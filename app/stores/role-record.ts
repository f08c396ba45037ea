import {
  type CollectionReference,
  collection,
  type DocumentReference,
  doc,
  type Timestamp,
} from 'firebase/firestore';
import { db } from '../ground/database';
import type { Role } from '../ground/state';

/** What one account may do, kept under its e-mail address in lower case. Every writer merges its own fields. */
export interface RoleRecord {
  role?: Role;
  /** The stores that the user may enter, or the one entry `ALL`. Absent means all. */
  locali_assegnati?: string[];
  chat_globale?: boolean;
  notifiche_attive?: boolean;
  privacyAccepted?: boolean;
  privacyDate?: Timestamp;
  email?: string;
  /** The account itself; the user's personal documents are filed under it. */
  uid?: string;
  creato_il?: Timestamp;
  aggiornato_il?: Timestamp;
  lastLogin?: Timestamp;
}

/** An e-mail as the sign-in service knows it, however it was typed: only under that one is a record found. */
export const accountEmail = (typed: string) => typed.trim().toLowerCase();

export const roleRecords = () => collection(db, 'ruoli_utenti') as CollectionReference<RoleRecord>;

export const roleRecord = (email: string) => doc(db, 'ruoli_utenti', email) as DocumentReference<RoleRecord>;

export const assignedStores = (record: RoleRecord | undefined) => record?.locali_assegnati ?? ['ALL'];

export const mayEnter = (assigned: readonly string[], store: string) =>
  assigned.includes('ALL') || assigned.includes(store);
