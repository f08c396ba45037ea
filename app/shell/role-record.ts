import type { User } from 'firebase/auth';
import {
  arrayUnion,
  type CollectionReference,
  collection,
  type DocumentReference,
  doc,
  type PartialWithFieldValue,
  serverTimestamp,
  setDoc,
  type Timestamp,
  updateDoc,
} from 'firebase/firestore';
import { db } from '../ground/database';
import type { Role } from '../ground/state';
import { asText, asTexts, settled } from '../ground/stored';
import { changeOnServer } from '../ground/writing';

/**
 * The role, rights and settings of one user. The record's ID is the e-mail address in lower case. Several people change
 * the record, so save only the fields that have changed.
 */
export interface RoleRecord {
  role?: Role;
  /** The stores that the user may enter, or the one entry `ALL`. Absent means all. */
  locali_assegnati?: string[];
  chat_globale?: boolean;
  notifiche_attive?: boolean;
  privacyAccepted?: boolean;
  privacyDate?: Timestamp;
  email?: string;
  /** The ID of the account, under which the user's personal documents are stored. */
  uid?: string;
  creato_il?: Timestamp;
  aggiornato_il?: Timestamp;
  lastLogin?: Timestamp;
  /** Tokens for push messages. The next two fields tell whether a browser or a tablet allows such messages. */
  fcmTokens?: string[];
  notificationsEnabled?: boolean;
  nativeNotificationsEnabled?: boolean;
}

/** Converts an e-mail address to the form that the sign-in service uses, which is also the ID of the role record. */
export const accountEmail = (typed: string) => typed.trim().toLowerCase();

export const roleRecords = (): CollectionReference<RoleRecord> =>
  collection(db, 'ruoli_utenti').withConverter(
    settled<RoleRecord>({ role: (stored) => asText(stored) as Role, locali_assegnati: asTexts, uid: asText }),
  );

export const roleRecord = (email: string) => doc(roleRecords(), email);

export const assignedStores = (record: RoleRecord | undefined) => record?.locali_assegnati ?? ['ALL'];

export const mayEnter = (assigned: readonly string[], store: string) =>
  assigned.includes('ALL') || assigned.includes(store);

const merge = (email: string, fields: PartialWithFieldValue<RoleRecord>) =>
  setDoc(roleRecord(email), fields, { merge: true });

/** The fields of a user's role record that the head office sets. */
export type Rights = Required<
  Pick<RoleRecord, 'email' | 'role' | 'locali_assegnati' | 'notifiche_attive' | 'chat_globale'>
>;

/** The account ID of a user who has lost all rights: if they return, their certificates are still under it. */
const formerAccount = (email: string) => doc(db, 'users', email) as DocumentReference<{ uid: string }>;

/**
 * Sets a user's rights. Fails without a network, since queued rights would only take effect later. `uid` may be
 * unknown, and `created` is true for a new account.
 */
export const grantRights = (rights: Rights, account: { created: boolean; uid?: string }) =>
  changeOnServer(async (transaction) => {
    const record = roleRecord(rights.email);
    const known = async (place: DocumentReference<{ uid?: string }>) =>
      (await transaction.get(place)).data()?.uid;
    const uid = account.uid ?? (await known(record)) ?? (await known(formerAccount(rights.email)));
    transaction.set(
      record,
      {
        ...rights,
        aggiornato_il: serverTimestamp(),
        ...(account.created && { creato_il: serverTimestamp() }),
        ...(uid && { uid }),
      },
      { merge: true },
    );
  });

/** Changes the rights of an existing user. Returns `false` if a colleague has removed them meanwhile. */
export const changeRights = (email: string, change: Partial<Rights>) =>
  changeOnServer(async (transaction) => {
    const record = roleRecord(email);
    if (!(await transaction.get(record)).exists()) return false;
    transaction.set(record, { ...change, aggiornato_il: serverTimestamp() }, { merge: true });
    return true;
  });

export const revokeRights = (email: string) =>
  changeOnServer(async (transaction) => {
    const uid = (await transaction.get(roleRecord(email))).data()?.uid;
    transaction.delete(roleRecord(email));
    if (uid) transaction.set(formerAccount(email), { uid });
  });

export const acceptPrivacyText = (email: string) =>
  updateDoc(roleRecord(email), { privacyAccepted: true, privacyDate: serverTimestamp() });

/** Saves the technician's role each time the technician's page opens, since the staff form cannot assign it. */
export const saveTechnicianRecord = ({ email, uid }: User) =>
  merge(email!, { email: email!, role: 'tech', privacyAccepted: true, uid, lastLogin: serverTimestamp() });

/** The fields that tell whether a browser, or a tablet with the Android shell, allows push messages. */
type PushSwitch = 'notificationsEnabled' | 'nativeNotificationsEnabled';

export const addPushDevice = (email: string, token: string, way: PushSwitch) =>
  merge(email, { fcmTokens: arrayUnion(token), [way]: true });

export const savePushRefusal = (email: string) => merge(email, { notificationsEnabled: false });
