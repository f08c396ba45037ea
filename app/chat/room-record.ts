import { type CollectionReference, collection, doc } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { db } from '../ground/database';
import { followAlways } from '../ground/listeners';
import { withId } from '../ground/reading';
import { select } from '../ground/selection';
import { asMoment, asTexts, readAs } from '../ground/stored';
import { mergeOnServer } from '../ground/writing';

/** A private chat of two colleagues. */
interface PrivateRoom {
  /** E-mails of the two users. The first is the one who last started the chat. */
  participants: string[];
  /** When the chat was last started, in epoch ms. */
  created_at: number;
}

export type ListedRoom = PrivateRoom & { id: string };

const rooms = (): CollectionReference<PrivateRoom> =>
  collection(db, 'chat_private').withConverter(
    readAs<PrivateRoom>((stored) => ({
      participants: asTexts(stored.participants),
      created_at: asMoment(stored.created_at) ?? 0,
    })),
  );

/** Returns the ID of two users' private chat, which is the same for both. The access rules accept no other ID. */
export const getPrivateRoomId = (one: string, other: string) =>
  [one.toLowerCase(), other.toLowerCase()].sort().join('_');

/** Returns the e-mail of the other user in a private chat. */
export const otherIn = (room: PrivateRoom, email: string) =>
  room.participants.find((participant) => participant !== email) ?? '';

/** Listens to a user's private chats, sorted by ID. */
export const followRooms = (email: string, show: (rooms: ListedRoom[]) => void) =>
  followAlways(select({ from: rooms(), where: [['participants', 'array-contains', email]] }), (found) =>
    show(found.docs.map(withId)),
  );

/**
 * Creates a private chat, or updates the existing one. Needs the network: until the chat is on the server, nobody may
 * read its messages.
 */
export const openRoom = (starter: string, colleague: string) =>
  mergeOnServer(doc(rooms(), getPrivateRoomId(starter, colleague)), {
    participants: [starter, colleague],
    created_at: +storeNow(),
  });
