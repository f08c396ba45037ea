import { type DocumentReference, doc, onSnapshot, type Timestamp } from 'firebase/firestore';
import { db } from '../ground/cloud';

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

/**
 * Follows a document as the server has it, for as long as the page lives. What this device remembers from
 * earlier or has yet to send does not count: a page that starts again on its word, without a network, is lost.
 */
export function followServer<T>(source: DocumentReference<T>, show: (record: T) => void) {
  // Without the metadata, the server's word would go unheard wherever it confirms what the device remembers.
  onSnapshot(
    source,
    { includeMetadataChanges: true },
    (snapshot) => {
      const record = snapshot.data();
      const { fromCache, hasPendingWrites } = snapshot.metadata;
      if (record && !fromCache && !hasPendingWrites) show(record);
    },
    (error) => console.info(`${source.path}: ${error.message}`),
  );
}
