import type { Caller } from '../../caller';
import { asRefusal, Refusal } from '../../refusal';
import { nextTurn } from '../../turns';
import type { Channel, Stream } from '../channel/session';
import { charge, chargeQuery } from '../charge';
import type { Documents, Filter, Guard, Lookup, Micros, Query, StoredDocument } from '../model';
import { requirePermission } from '../permission';
import { matches, requiredFilters, shapeOf } from '../queries/matching';
import { parseQuery } from '../queries/parse-query';
import { documentPathOf } from '../values/names';
import { asObject } from '../values/parse-value';
import { microsOf, readTime } from '../values/times';
import * as say from './listen-messages';
import type { LiveTargets, News, Page, Target } from './targets';
import { documentTopic, queryTopic, type Topic } from './topics';

const MAX_TARGETS = 1_000;
/**
 * Maximum number of listeners of a page whose user has no role, enough for the guests' page: each listener takes memory
 * and time.
 */
const MAX_STRANGER_TARGETS = 20;
const MAX_STRANGER_QUERY_LENGTH = 20_000;
/**
 * How many comparisons a query may have if a user without a role listens to it. The guests' page finds the orders of
 * one table by the names of the dining room and the table.
 */
const MAX_STRANGER_COMPARISONS = 3;
/**
 * Limits for the missed changes that a page receives one by one after a disconnect: their number, and their size in
 * characters.
 */
const MAX_MISSED = 1_000;
const MAX_MISSED_SIZE = 5_000_000;
/**
 * The server sends its current time to each page with listeners at least this often, in ms. After a disconnect, the
 * page only asks for changes since that time.
 */
const HEARTBEAT_INTERVAL = 5 * 60_000;

/** Handles the listeners of one page. */
export function openListenStream(
  channel: Channel,
  caller: Caller | null,
  { documents, guard, live }: { documents: Documents; guard: Guard; live: LiveTargets },
): Stream {
  const targets = new Map<number, Target>();
  let isConsistentPending = false;
  let closed = false;

  const page: Page = {
    tell(news, time) {
      for (const item of news) tellNews(item, time);
      tellConsistent();
    },
    dismiss(id, reason) {
      targets.delete(id);
      channel.send(say.removed(id, reason));
    },
  };

  function tellNews({ path, document, within, left }: News, time: Micros) {
    if (document === null) channel.send(say.documentDeleted(path, left, time));
    else if (document && (within.length > 0 || mayRead(path, document))) {
      charge(path, 1);
      channel.send(say.documentIs(document, within, left));
    } else channel.send(say.documentLeft(path, left, time));
  }

  const mayRead = (path: string, document: StoredDocument | undefined) =>
    guard.read(caller, path, document, documents.find).allowed;

  function tellConsistent() {
    isConsistentPending = false;
    channel.send(say.consistent(documents.timeOfAnswer()));
  }

  /**
   * Sends one `consistent` message for all listeners added at the same moment: a page that has just loaded adds many,
   * and shows their results together.
   */
  function tellConsistentSoon() {
    if (!isConsistentPending) setImmediate(() => isConsistentPending && tellConsistent());
    isConsistentPending = true;
  }

  const heartbeat = setInterval(() => {
    if (targets.size > 0) tellConsistent();
  }, HEARTBEAT_INTERVAL).unref();

  async function addTarget(input: Record<string, unknown>) {
    const id = numberOf(input.targetId);
    removeTarget(id);
    try {
      if (targets.size >= (caller?.hasRole ? MAX_TARGETS : MAX_STRANGER_TARGETS)) throw tooMany();
      if (input.documents) followDocument(id, input.documents);
      else await followQuery(id, input.query, input);
      channel.send(say.current(id, documents.timeOfAnswer()));
      tellConsistentSoon();
    } catch (error) {
      removeTarget(id);
      channel.send(say.removed(id, asRefusal(error)));
    }
  }

  function removeTarget(id: number) {
    const target = targets.get(id);
    if (target) live.remove(target);
    targets.delete(id);
  }

  function follow(id: number, topic: Topic, judge: Target['judge']) {
    const keys = [...targets.values()].map((one) => one.topic.key);
    const length = keys.reduce((sum, key) => sum + key.length, topic.key.length);
    if (!caller?.hasRole && (length > MAX_STRANGER_QUERY_LENGTH || keys.includes(topic.key))) throw tooMany();
    const target = { id, page, topic, judge };
    live.add(target);
    targets.set(id, target);
    channel.send(say.added(id));
  }

  function followDocument(id: number, input: unknown) {
    const { documents: names } = asObject(input);
    if (!Array.isArray(names) || names.length !== 1) {
      throw new Refusal('INVALID_ARGUMENT', 'A listener follows one document or one query.');
    }
    const path = documentPathOf(names[0]);
    follow(id, documentTopic(path), (find) => {
      const verdict = guard.read(caller, path, find(path), find);
      return { ...verdict, lookedUp: [...verdict.lookedUp, path] };
    });
    const document = documents.find(path);
    charge(path, 1);
    channel.send(document ? say.documentIs(document, [id]) : say.documentDeleted(path, [id], documents.time));
  }

  async function followQuery(id: number, input: unknown, asked: Record<string, unknown>): Promise<void> {
    const { parent, structuredQuery } = asObject(input);
    const query = parseQuery(parent, structuredQuery, !caller?.hasRole);
    const shape = shapeOf(query);
    const judge = (find: Lookup) => guard.query(caller, shape, find);
    requirePermission(judge(documents.find));
    if (!caller?.hasRole) {
      if (!isCheapToMatch(query))
        throw new Refusal('INVALID_ARGUMENT', 'Only the staff follow such a query.');
      await nextTurn(true);
    }

    // The page already knows the results up to this time, from an earlier listener or a bulk read. Read everything else
    // before the first message is sent: all messages must describe the same moment.
    const since =
      say.timeOfToken(asked.resumeToken) ?? (asked.readTime ? microsOf(readTime(asked.readTime)) : undefined);
    const canResume = query.limit === undefined && missedSince(since, query) !== undefined;
    const isWanted = () => !closed;
    const count = canResume ? await documents.count(query, isWanted) : 0;
    const results = canResume ? [] : await documents.run(query, isWanted);
    const missed = missedSince(since, query);
    if (closed) return;
    if (canResume && !missed) return followQuery(id, input, asked);

    follow(id, queryTopic(query, results, documents), judge);
    // If the page has missed too many changes, send only the new results and the total number. If the page then counts
    // a different number, it requests all results.
    const getsOnlyNew = !canResume && !missed && query.limit === undefined && isPast(since);
    const news = getsOnlyNew ? results.filter(({ updateTime }) => updateTime > since!) : results;
    if (!canResume && !getsOnlyNew && (asked.resumeToken || asked.readTime)) channel.send(say.reset(id));
    let sent = news.length;
    for (const { path, document } of missed ?? []) {
      if (document && matches(query, document)) {
        if (!canResume) continue;
        sent++;
        channel.send(say.documentIs(document, [id]));
      } else if (mayRead(path, document)) {
        tellNews({ path, document: document ?? null, within: [], left: [id] }, documents.time);
      }
    }
    for (const document of news) channel.send(say.documentIs(document, [id]));
    // Tell the page the number of results. If it still has documents that it may no longer read, it notices the
    // difference.
    if (canResume || getsOnlyNew) channel.send(say.resultCount(id, canResume ? count : results.length));
    chargeQuery(query, sent);
  }

  /**
   * Whether the database's logical clock has reached this time. After a backup is restored, pages may know later times.
   */
  const isPast = (time: Micros | undefined): time is Micros => time !== undefined && time <= documents.time;

  /**
   * Returns the changes in the query's collections that the page has missed since `time`. Undefined if they are
   * unknown, too many or too large.
   */
  function missedSince(
    time: Micros | undefined,
    query: Query,
  ): { path: string; document?: StoredDocument }[] | undefined {
    if (!isPast(time)) return undefined;
    const missed: { path: string; document?: StoredDocument }[] = [];
    let size = 0;
    for (const document of documents.changedSince(query, time)) {
      size += document.text?.length ?? 0;
      if (missed.push({ path: document.path, document }) > MAX_MISSED || size > MAX_MISSED_SIZE)
        return undefined;
    }
    for (const path of documents.deletedSince(query, time)) {
      if (missed.push({ path }) > MAX_MISSED) return undefined;
    }
    return missed;
  }

  return {
    receive(message) {
      const { addTarget: wanted, removeTarget: unwanted } = asObject(message);
      if (wanted) return addTarget(asObject(wanted));
      const id = numberOf(unwanted);
      removeTarget(id);
      channel.send(say.removed(id));
    },
    close() {
      closed = true;
      clearInterval(heartbeat);
      for (const target of targets.values()) live.remove(target);
      targets.clear();
    },
  };
}

/**
 * Whether a query is simple enough for visitors to listen to. The server compares each change with all queries of its
 * collection, and one visitor can open thousands of listeners.
 */
const isCheapToMatch = ({ filter, orderBy, startAt, endAt, limit }: Query): boolean =>
  limit === undefined &&
  !startAt &&
  !endAt &&
  orderBy.length === 1 &&
  hasOnlyEqual(filter) &&
  requiredFilters(filter).length <= MAX_STRANGER_COMPARISONS;

const hasOnlyEqual = (filter: Filter | undefined): boolean =>
  !filter ||
  ('all' in filter ? filter.all.every(hasOnlyEqual) : 'field' in filter && filter.operator === 'EQUAL');

const tooMany = () => new Refusal('RESOURCE_EXHAUSTED', 'Too many listeners.');

function numberOf(target: unknown): number {
  if (typeof target === 'number') return target;
  throw new Refusal('INVALID_ARGUMENT', 'A listener has a number.');
}
