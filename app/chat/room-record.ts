import { type CollectionReference, collection, doc } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { db } from '../ground/database';
import { followAlways } from '../ground/listeners';
import { withId } from '../ground/reading';
import { select } from '../ground/selection';
import { asMoment, asTexts, readAs } from '../ground/stored';
import { mergeOnServer } from '../ground/writing';

/** A room in which two colleagues talk. */
interface PrivateRoom {
  /** Their e-mails; whoever started the chat last comes first. */
  participants: string[];
  /** Epoch milliseconds of that start. */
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

/** The same room for the same two people, whoever of them asks. The access rules accept no other. */
export const getPrivateRoomId = (one: string, other: string) =>
  [one.toLowerCase(), other.toLowerCase()].sort().join('_');

/** Whom somebody talks to in a room. */
export const otherIn = (room: PrivateRoom, email: string) =>
  room.participants.find((participant) => participant !== email) ?? '';

/** Follows the rooms of somebody, by their identifiers. */
export const followRooms = (email: string, show: (rooms: ListedRoom[]) => void) =>
  followAlways(select({ from: rooms(), where: [['participants', 'array-contains', email]] }), (found) =>
    show(found.docs.map(withId)),
  );

/** Opens a room, or notes that it was opened again: now or not at all, since nobody can read a room that is not there. */
export const openRoom = (starter: string, colleague: string) =>
  mergeOnServer(doc(rooms(), getPrivateRoomId(starter, colleague)), {
    participants: [starter, colleague],
    created_at: +storeNow(),
  });
