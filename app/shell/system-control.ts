import { type DocumentReference, doc, type Timestamp } from 'firebase/firestore';
import { db } from '../ground/database';

/** How the service runs; anything else that is stored counts as `active`. */
export type ServiceMode = 'active' | 'warning' | 'locked';

/** What the platform technician sets for every page, signed in or not. */
export interface SystemControl {
  status?: ServiceMode;
  adminMessage?: string;
  updatedAt?: Timestamp;
  /** The versions that pages and Android packages must run. */
  appVersion?: string;
  apk_version?: string;
  apk_download_link?: string;
}

/** What the platform technician sends to everybody who is signed in. */
export interface Broadcast {
  broadcastMessage?: string;
  broadcastDate?: Timestamp;
  /** A new tag makes every page start again. */
  appVersion?: string;
}

export const systemControl = () => doc(db, 'system_control', 'config') as DocumentReference<SystemControl>;
export const broadcast = () => doc(db, 'sys_config', 'global') as DocumentReference<Broadcast>;
