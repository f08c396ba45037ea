import { type DocumentReference, doc, serverTimestamp, type Timestamp } from 'firebase/firestore';
import { db } from '../ground/database';
import { asText, settled } from '../ground/stored';
import { mergeOnServer } from '../ground/writing';

/** What the platform technician sends to everybody who is signed in. */
interface Broadcast {
  broadcastMessage?: string;
  broadcastDate?: Timestamp;
  /** A new tag makes every page start again. */
  appVersion?: string;
}

export const broadcast = (): DocumentReference<Broadcast> =>
  doc(db, 'sys_config', 'global').withConverter(
    settled<Broadcast>({ broadcastMessage: asText, appVersion: asText }),
  );

/** Sends a message; an empty one takes the last one back. */
export const sendMessage = (broadcastMessage: string) =>
  mergeOnServer(broadcast(), { broadcastMessage, broadcastDate: serverTimestamp() });

export const callForNewStart = (appVersion: string) => mergeOnServer(broadcast(), { appVersion });
