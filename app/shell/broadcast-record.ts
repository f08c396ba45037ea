import { type DocumentReference, doc, serverTimestamp, type Timestamp } from 'firebase/firestore';
import { db } from '../ground/database';
import { asText, settled } from '../ground/stored';
import { mergeOnServer } from '../ground/writing';

/** The message and the reload request that the platform technician sends to all signed-in users. */
interface Broadcast {
  broadcastMessage?: string;
  broadcastDate?: Timestamp;
  /**
   * The technician's request to reload. Whenever this value changes, the open pages of all signed-in users reload. Any
   * new text will do: it need not be the version of a release.
   */
  appVersion?: string;
}

export const broadcast = (): DocumentReference<Broadcast> =>
  doc(db, 'sys_config', 'global').withConverter(
    settled<Broadcast>({ broadcastMessage: asText, appVersion: asText }),
  );

/** Sends a message to all signed-in users. An empty text removes the last message. */
export const sendMessage = (broadcastMessage: string) =>
  mergeOnServer(broadcast(), { broadcastMessage, broadcastDate: serverTimestamp() });

export const requestReload = (appVersion: string) => mergeOnServer(broadcast(), { appVersion });
