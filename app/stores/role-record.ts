import { type DocumentReference, doc, type Timestamp } from 'firebase/firestore';
import { db } from '../ground/cloud';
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
  uid?: string;
  lastLogin?: Timestamp;
}

export const roleRecord = (email: string) => doc(db, 'ruoli_utenti', email) as DocumentReference<RoleRecord>;

export const assignedStores = (record: RoleRecord | undefined) => record?.locali_assegnati ?? ['ALL'];

export const mayEnter = (assigned: readonly string[], store: string) =>
  assigned.includes('ALL') || assigned.includes(store);
