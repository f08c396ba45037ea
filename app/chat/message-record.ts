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

/** Where a message is stored: for the whole company, in a private chat, or in a store, given by its name. */
export type Place = 'GLOBAL' | 'PRIVATE' | (string & {});

export const TO_ALL = 'ALL';

export interface ChatMessage {
  /** The ID of the channel or of the private chat. */
  channel: string;
  text: string;
  senderEmail: string;
  senderRole: string;
  isUrgent: boolean;
  /** `ALL`, or the e-mail of the colleague whom the message is for. */
  taggedUser: string;
  /** When the message was written, in epoch ms. The sender's device may have had a wrong clock. */
  timestamp: number;
  targetLocale: Place;
  /** E-mail addresses of the users who have confirmed the message. */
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

/** How many messages of a conversation are displayed: the latest ones. */
const MAX_MESSAGES = 100;

/** Listens to a conversation, oldest message first. Ignores an empty answer from the cache. */
export const followConversation = (
  place: Place,
  channel: string,
  show: (messages: SentMessage[]) => void,
  failed: (error: Error) => void,
) =>
  followAlways(
    select({
      from: messagesOf(place, channel),
      // A store has one collection for all its channels. The company's channel and each private chat have their own.
      where: place === 'GLOBAL' || place === 'PRIVATE' ? [] : [['channel', '==', channel]],
      orderBy: [['timestamp', 'desc']],
      limit: MAX_MESSAGES,
    }),
    (found) => {
      if (!isAnswer(found)) return;
      const messages = found.docs.map(withId).reverse();
      show(messages.sort((one, other) => writtenAt(one) - writtenAt(other)));
    },
    failed,
  );

/** When new messages reached this page, by ID. Without this, a message that arrives late could count as read. */
const arrivals = new Map<string, number>();

/** When a message was written. A future time comes from a wrong clock: such messages count as the oldest. */
const writtenAt = ({ timestamp }: ChatMessage) => (isInFuture(timestamp) ? 0 : timestamp);

/** Returns when a message was written or when it reached this page, whichever is later. */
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

/** Listens to messages written after `since`: those of the company, of one store or of one private chat. */
export const followRecent = (
  place: Place,
  room: string | undefined,
  since: number,
  show: (found: QuerySnapshot<ChatMessage>) => void,
) => followArrivals(select({ from: messagesOf(place, room), where: [['timestamp', '>', since]] }), show);

export type RecentMessages = QuerySnapshot<ChatMessage>['docs'];

/**
 * Listens to messages written after `since` in any store. Calls `show` with the stores whose messages have changed, and
 * with all such messages of each.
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

/** Sends a message, or queues it without a network. Resolves once the server has accepted it. */
export const postMessage = (message: ChatMessage) =>
  setNew(doc(messagesOf(message.targetLocale, message.channel)), message);

/** Adds a user to those who have confirmed a message. Others can confirm it at the same time. */
export const confirmMessage = (place: Place, channel: string, message: string, reader: string) =>
  updateDoc(doc(messagesOf(place, channel), message), { acknowledgedBy: arrayUnion(reader) });
