import {
  arrayUnion,
  type CollectionReference,
  collection,
  doc,
  type Query,
  type QuerySnapshot,
  updateDoc,
} from 'firebase/firestore';
import { isInFuture, storeNow } from '../ground/clock';
import { db } from '../ground/database';
import { followAlways } from '../ground/listeners';
import { setNew } from '../ground/new-records';
import { isAnswer, withId } from '../ground/reading';
import { select } from '../ground/selection';
import { asLine, asMoment, asName, asStory, asTexts, readAs } from '../ground/stored';
import { storeCollection } from '../stores/store-record';

/** Where messages lie: with the whole company, in a room of two people, or else in the store of that name. */
export type Place = 'GLOBAL' | 'PRIVATE' | (string & {});

export const TO_ALL = 'ALL';

export interface ChatMessage {
  /** In a private room the room's identifier. */
  channel: string;
  text: string;
  senderEmail: string;
  senderRole: string;
  isUrgent: boolean;
  /** `ALL`, or the e-mail of the one colleague whom it concerns. */
  taggedUser: string;
  /** Epoch milliseconds, by the clock of the sender's device. */
  timestamp: number;
  targetLocale: Place;
  /** The e-mails of those who have confirmed it. */
  acknowledgedBy: string[];
}

export type SentMessage = ChatMessage & { id: string };

const asMessage = readAs<ChatMessage>((stored) => ({
  channel: asName(stored.channel),
  text: asStory(stored.text) ?? '',
  senderEmail: asName(stored.senderEmail),
  senderRole: asName(stored.senderRole),
  isUrgent: stored.isUrgent === true,
  taggedUser: asLine(stored.taggedUser) || TO_ALL,
  timestamp: asMoment(stored.timestamp) ?? 0,
  targetLocale: asName(stored.targetLocale),
  acknowledgedBy: asTexts(stored.acknowledgedBy),
}));

function messagesOf(place: Place, channel = ''): CollectionReference<ChatMessage> {
  if (place === 'GLOBAL') return collection(db, 'chat_globale').withConverter(asMessage);
  if (place === 'PRIVATE')
    return collection(db, 'chat_private', channel, 'messages').withConverter(asMessage);
  return storeCollection(place, 'chat_messages').withConverter(asMessage);
}

/** So many of a conversation's messages are shown, the latest ones. */
const SHOWN = 100;

/** Follows a conversation, its oldest message first. An empty one is told of once the server has confirmed it. */
export const followConversation = (
  place: Place,
  channel: string,
  show: (messages: SentMessage[]) => void,
  failed: (error: Error) => void,
) =>
  followAlways(
    select({
      from: messagesOf(place, channel),
      // Only the channels of a store share one place.
      where: place === 'GLOBAL' || place === 'PRIVATE' ? [] : [['channel', '==', channel]],
      orderBy: [['timestamp', 'desc']],
      limit: SHOWN,
    }),
    (found) => {
      if (!isAnswer(found)) return;
      const messages = found.docs.map(withId).reverse();
      show(messages.sort((one, other) => writtenAt(one) - writtenAt(other)));
    },
    failed,
  );

/**
 * When messages came that this device did not know, by their identifiers. One that had to wait for a network, here or
 * with its sender, may be older than the last look into its channel: nobody has seen it for that.
 */
const arrivals = new Map<string, number>();

/** What was written while a clock was wrong bears a time to come. It is older than all that is written now. */
const writtenAt = ({ timestamp }: ChatMessage) => (isInFuture(timestamp) ? 0 : timestamp);

/** Since when a message can be read here. */
export const readableSince = (id: string, message: ChatMessage) =>
  Math.max(writtenAt(message), arrivals.get(id) ?? 0);

function followArrivals(messages: Query<ChatMessage>, show: (found: QuerySnapshot<ChatMessage>) => void) {
  let known: Set<string> | undefined;
  return followAlways(messages, (found) => {
    const ids = found.docs.map(({ id }) => id);
    for (const id of ids) if (known && !known.has(id)) arrivals.set(id, +storeNow());
    known = new Set(ids);
    show(found);
  });
}

/** Follows what has been written in a place since a moment, in all of its channels; in a private room, in that one. */
export const followRecent = (
  place: Place,
  room: string | undefined,
  since: number,
  show: (found: QuerySnapshot<ChatMessage>) => void,
) => followArrivals(select({ from: messagesOf(place, room), where: [['timestamp', '>', since]] }), show);

export type RecentMessages = QuerySnapshot<ChatMessage>['docs'];

/**
 * The same in all stores with one listener, for who sees the whole company. It tells what a store's messages are when
 * one of them has come or changed: thousands lie in the others.
 */
export function followRecentOfAll(
  since: number,
  show: (changed: [store: string, messages: RecentMessages][]) => void,
) {
  const known = new Map<string, Map<string, RecentMessages[number]>>();
  return followArrivals(
    select({ everywhere: true, from: messagesOf('any'), where: [['timestamp', '>', since]] }),
    (found) => {
      const changed = new Set<string>();
      for (const { type, doc: message } of found.docChanges()) {
        const store = message.ref.parent.parent!.id;
        const messages = known.get(store) ?? new Map();
        if (type === 'removed') messages.delete(message.id);
        else messages.set(message.id, message);
        known.set(store, messages);
        changed.add(store);
      }
      show([...changed].map((store) => [store, [...known.get(store)!.values()]]));
    },
  );
}

/** Ends once the server has accepted it. Without a network it waits on this device, and arrives once. */
export const postMessage = (message: ChatMessage) =>
  setNew(doc(messagesOf(message.targetLocale, message.channel)), message);

/** Adds a reader to those who have confirmed a message, whoever else does so in the same moment. */
export const confirmMessage = (place: Place, channel: string, message: string, reader: string) =>
  updateDoc(doc(messagesOf(place, channel), message), { acknowledgedBy: arrayUnion(reader) });
