import { type DocumentReference, doc, serverTimestamp, type Timestamp } from 'firebase/firestore';
import { db } from '../ground/database';
import { asText, settled } from '../ground/stored';
import { mergeOnServer } from '../ground/writing';

/** The mode of the service. If none is stored, it is `active`. */
export type ServiceMode = 'active' | 'warning' | 'locked';

/** The settings of the service. The platform technician sets them for all pages, whether a user is signed in or not. */
export interface SystemControl {
  status?: ServiceMode;
  adminMessage?: string;
  updatedAt?: Timestamp;
  /** The versions that pages and Android packages must run. */
  appVersion?: string;
  apk_version?: string;
  apk_download_link?: string;
}

export const systemControl = (): DocumentReference<SystemControl> =>
  doc(db, 'system_control', 'config').withConverter(
    settled<SystemControl>({
      status: (stored) => asText(stored) as ServiceMode,
      adminMessage: asText,
      appVersion: asText,
      apk_version: asText,
      apk_download_link: asText,
    }),
  );

export const changeSystemControl = (change: SystemControl) => mergeOnServer(systemControl(), change);

export const changeServiceMode = (status: ServiceMode, adminMessage: string) =>
  mergeOnServer(systemControl(), { status, adminMessage, updatedAt: serverTimestamp() });
