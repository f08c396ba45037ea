/*
 * Tests the listeners of a page against a real in-memory database, with a fake page in place of
 * the browser. A test commits writes, lets the page follow targets, and compares what the page
 * holds or has heard with what the database answers. The database, the live targets and the guard
 * are made anew for each test and shared by its pages. The page keeps its results and resume
 * tokens when it disconnects, so that following the same target number again tests how it catches
 * up.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { Caller } from '../../caller';
import { openDatabase } from '../../database';
import type { Stream } from '../channel/session';
import type { Documents, Guard } from '../model';
import { parseQuery } from '../queries/parse-query';
import { and, by, fields, openToAll, or, verdict, where } from '../samples';
import { openDocuments } from '../store';
import { nameOf, pathOf } from '../values/names';
import { timeText } from '../values/times';
import { openListenStream } from './listen-stream';
import { LiveTargets } from './targets';

/**
 * Drops the last character, so that `/bars/one` and the like can be appended to form a parent.
 */
const ROOT = nameOf('').slice(0, -1);

let documents: Documents;
let live: LiveTargets;
let guard: Guard;

beforeEach(() => {
  // A copy, because tests replace its functions and must not change `openToAll` for the others.
  // The stream looks up `guard.read` at each call, so a replacement also works for listeners that
  // are already open.
  guard = { ...openToAll };
  documents = openDocuments({
    database: openDatabase(':memory:'),
    indexes: { indexes: [], fieldOverrides: [] },
    guard,
  });
  live = new LiveTargets(documents);
});

const set = (path: string, n: number) => ({ update: { name: nameOf(path), fields: fields({ n }) } });
const remove = (path: string) => ({ delete: nameOf(path) });
const commit = (...writes: object[]) => documents.commit('server', writes);

interface Message {
  targetChange?: {
    targetChangeType?: string;
    targetIds?: number[];
    resumeToken?: string;
    readTime?: string;
    cause?: { code: number };
  };
  documentChange?: {
    document: { name: string; updateTime: string };
    targetIds: number[];
    removedTargetIds: number[];
  };
  documentDelete?: { document: string; removedTargetIds: number[] };
  documentRemove?: { document: string; removedTargetIds: number[] };
  filter?: { targetId: number; count: number };
}

const STAFF: Caller = { uid: 'anna', email: 'anna@example.com', claims: {}, hasRole: true };

/** A fake page. It updates the results of its listeners from the server's messages, as the client package does. */
class Page {
  /** Paths and versions of the documents that the page has, by listener (target). */
  holds = new Map<number, Map<string, string>>();
  /** The server's messages since the test last emptied this list. */
  heard: Message[] = [];
  /** Resume tokens by listener (target). */
  #tokens = new Map<number, string>();
  /**
   * Targets added since the page last connected. Only these may take the token of a `consistent`
   * message.
   */
  #active = new Set<number>();
  #stream: Stream | undefined;

  /**
   * Without an argument the page belongs to the staff. Null, unlike undefined, does not trigger
   * the default and makes the user a guest.
   */
  connect(caller: Caller | null = STAFF) {
    this.#stream = openListenStream(
      { send: (text) => this.#hear(JSON.parse(text)), end: () => {}, trust: () => {} },
      caller,
      { documents, guard, live },
    );
  }

  /**
   * Keeps `holds` and the tokens for the next connection. The active targets must be cleared:
   * otherwise, a `consistent` message on the new connection would give a newer token to a target
   * not yet followed again, and that target would then skip the changes it has missed.
   */
  disconnect() {
    this.#stream!.close();
    this.#active.clear();
  }

  async follow(targetId: number, target: object) {
    if (!this.holds.has(targetId)) this.holds.set(targetId, new Map());
    await this.#stream!.receive({
      addTarget: { targetId, ...target, resumeToken: this.#tokens.get(targetId) },
    });
    // The stream sends its `consistent` message in a `setImmediate` that it has queued before this
    // one. Waiting here ensures that the page has its new token when `follow` returns.
    await new Promise(setImmediate);
  }

  #hear(message: Message) {
    this.heard.push(message);
    const { targetChange, documentChange, documentDelete, documentRemove, filter } = message;
    if (targetChange?.targetChangeType === 'ADD') this.#active.add(targetChange.targetIds![0]!);
    if (targetChange?.targetChangeType === 'RESET') this.#in(targetChange.targetIds![0]!).clear();
    // A change without target numbers is the `consistent` message. Its token holds for all active
    // targets, since the page is now complete up to that time.
    if (targetChange && !targetChange.targetIds) {
      for (const id of this.#active) this.#tokens.set(id, targetChange.resumeToken!);
    }
    if (documentChange) {
      const { document, targetIds, removedTargetIds } = documentChange;
      for (const id of targetIds) this.#in(id).set(pathOf(document.name), document.updateTime);
      for (const id of removedTargetIds) this.#in(id).delete(pathOf(document.name));
    }
    // Both messages take the document out of the results. They differ in whether the document is
    // gone or just no longer belongs to these listeners.
    const gone = documentDelete ?? documentRemove;
    for (const id of gone?.removedTargetIds ?? []) this.#in(id).delete(pathOf(gone!.document));
    // The server sends the count after the changes that it covers, so the page must hold exactly
    // that many documents by now.
    if (filter) expect(this.#in(filter.targetId).size).toBe(filter.count);
  }

  #in = (target: number) => this.holds.get(target)!;
}

/**
 * The given query is spread last, so that it can replace `from`, as the target with
 * `allDescendants` does.
 */
const queryOf = (collectionId: string, structuredQuery: object = {}, parent = `${ROOT}/bars/one`) => ({
  query: { parent, structuredQuery: { from: [{ collectionId }], ...structuredQuery } },
});

type Asked = ReturnType<typeof queryOf> | { documents: { documents: [string] } };

/**
 * The index of each target serves as its number. The targets with a limit cannot resume from a
 * token: after a reconnect they get a reset and all results again. The others can receive just the
 * missed changes.
 */
const TARGETS: Asked[] = [
  queryOf('sales'),
  queryOf('sales', { where: where('n', 'GREATER_THAN', 4), orderBy: [by('n')] }),
  queryOf('sales', { orderBy: [by('n')], limit: 3 }),
  queryOf('sales', { orderBy: [by('n', 'DESCENDING')], limit: 3 }),
  queryOf('sales', { where: where('n', 'LESS_THAN', 7), limit: 2 }),
  queryOf('sales', { from: [{ collectionId: 'sales', allDescendants: true }] }, ROOT),
  { documents: { documents: [nameOf('bars/one/sales/s1')] } },
];

/** The documents that the page must now have for a listener (target), with their versions. */
async function answer(target: Asked): Promise<Map<string, string>> {
  // Asks the database afresh, without the listeners, so that the result is independent of what the
  // page was told. A missing document gives an empty map.
  const results =
    'query' in target
      ? await documents.run(parseQuery(target.query.parent, target.query.structuredQuery))
      : [documents.find(pathOf(target.documents.documents[0]))].filter((one) => !!one);
  // Versions are written as the same text that the messages carry in `updateTime`, so that the
  // maps can be compared directly.
  return new Map(results.map(({ path, updateTime }) => [path, timeText(updateTime)]));
}

test('a page has the right results after each change, and each time it reconnects', async () => {
  // The same pseudo-random numbers at each run, to make failures reproducible.
  let seed = 7;
  const random = (below: number) => {
    // The product stays below about 1.04e14, so it is exact as a JavaScript number. The first call
    // gives 7 * 48_271 = 337_897, and 337_897 % 4 = 1 chooses `one` for the first path.
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  const change = () => {
    // Three of four changes go to `bars/one`, which most targets follow. With only nine names,
    // changes often hit documents that exist, and removals also hit some that don't.
    const path = `bars/${random(4) ? 'one' : 'two'}/sales/s${random(9)}`;
    return random(3) ? set(path, random(10)) : remove(path);
  };
  const page = new Page();

  for (let visit = 0; visit < 30; visit++) {
    page.connect();
    for (const [id, target] of TARGETS.entries()) await page.follow(id, target);
    for (let round = 0; round < 10; round++) {
      for (const [id, target] of TARGETS.entries()) {
        // Wait for the results: on a busy machine, the page may receive a change a moment after the commit.
        await vi.waitFor(
          async () =>
            expect(page.holds.get(id), `target ${id}, round ${visit}.${round}`).toEqual(await answer(target)),
          { interval: 1 },
        );
      }
      // Two commits start together, one of them with two writes, which may even concern the same
      // document. After the last round nothing waits for their messages, so the page may leave
      // before it has heard of them.
      await Promise.all([commit(change(), change()), commit(change())]);
    }
    page.disconnect();
    // Between zero and three commits pass while the page is away, so it also reconnects with
    // nothing missed.
    for (let missed = random(4); missed > 0; missed--) await commit(change());
  }
});

test('each answer gets a later time than all earlier answers, even those to other pages', async () => {
  await commit(set('bars/one/sales/s1', 1), set('bars/two/sales/s1', 1));
  const times: string[] = [];
  const pages = [new Page(), new Page()];
  for (const page of pages) page.connect();
  for (const target of [1, 2, 3]) {
    for (const page of pages) {
      page.heard = [];
      await page.follow(target, queryOf('sales', {}, `${ROOT}/bars/${target}`));
      times.push(...page.heard.flatMap(({ targetChange }) => targetChange?.readTime ?? []));
    }
  }
  // Three targets on two pages, each with a time in its `current` and its `consistent` message: 3
  // * 2 * 2 = 12.
  expect(times).toHaveLength(12);
  // The set removes equal times and the sort puts the rest in order, so this only holds if each
  // time is later than the one before.
  expect(times).toEqual([...new Set(times)].sort());
});

describe('a page that reconnects catches up without reading everything again', () => {
  test('a page that reconnects receives only what it has missed', async () => {
    for (let n = 0; n < 20; n++) await commit(set(`bars/one/sales/s${n}`, n));
    const page = new Page();
    page.connect();
    await page.follow(1, queryOf('sales'));
    page.disconnect();
    await commit(set('bars/one/sales/s3', 33), remove('bars/one/sales/s4'));
    page.heard = [];
    page.connect();
    await page.follow(1, queryOf('sales'));
    // Changed documents come before deleted ones, and the count comes last. Of the 20 documents,
    // one was deleted, which leaves 19.
    expect(page.heard.filter((message) => !message.targetChange)).toEqual([
      { documentChange: expect.objectContaining({ targetIds: [1] }) },
      { documentDelete: expect.objectContaining({ removedTargetIds: [1] }) },
      { filter: { targetId: 1, count: 19 } },
    ]);
  });

  test('after reading a list in one request, a page only receives the changes since then', async () => {
    await commit(set('bars/one/sales/s1', 1), set('bars/one/sales/s2', 1), set('bars/one/sales/s3', 1));
    const readTime = timeText(documents.time);
    await commit(set('bars/one/sales/s2', 2), remove('bars/one/sales/s3'), set('bars/one/sales/s4', 1));
    const page = new Page();
    const paths = ['s1', 's2', 's3'].map((name) => `bars/one/sales/${name}`);
    // Imitates a page that has read the list in bulk: it has results but no resume token, so the
    // server must go by `readTime`.
    page.holds.set(1, new Map(paths.map((path) => [path, readTime])));
    page.connect();
    await page.follow(1, { ...queryOf('sales'), readTime });
    const heard = page.heard.flatMap(({ documentChange }) =>
      documentChange ? pathOf(documentChange.document.name).slice(-2) : [],
    );
    // `s1` has not changed and is not sent again. The deletion of `s3` comes in another kind of
    // message, so it only shows in what the page holds.
    expect(heard.sort()).toEqual(['s2', 's4']);
    expect([...page.holds.get(1)!.keys()].map((path) => path.slice(-2)).sort()).toEqual(['s1', 's2', 's4']);
  });

  test('a page that reconnects does not learn the names of documents that it may not read', async () => {
    await commit(set('bars/one/sales/hers', 1), set('bars/one/sales/his', 2));
    const page = new Page();
    page.connect();
    await page.follow(1, queryOf('sales', { where: where('n', 'EQUAL', 1) }));
    page.disconnect();
    // Only reading single documents is refused from now on. The query itself stays allowed, so the
    // listener can resume.
    guard.read = () => verdict(false);
    // Neither document matches the query, before or after. The server would normally tell the page
    // to remove them, but that would reveal their names, so it must leave them out.
    await commit(set('bars/one/sales/his', 3), set('bars/one/sales/theirs', 4));
    await commit(remove('bars/one/sales/theirs'));
    page.heard = [];
    page.connect();
    await page.follow(1, queryOf('sales', { where: where('n', 'EQUAL', 1) }));
    expect(page.heard.filter((message) => !message.targetChange)).toEqual([
      { filter: { targetId: 1, count: 1 } },
    ]);
  });

  test('after missing 1,200 changes, a page receives only its new results and the total count', async () => {
    // The five documents written first have 0 and match. Each of the four later commits adds one
    // more match, its document with index 0, which makes nine.
    const first = queryOf('sales', { where: where('n', 'LESS_THAN', 1), orderBy: [by('n')] });
    for (let n = 0; n < 5; n++) await commit(set(`bars/one/sales/before${n}`, 0));
    const page = new Page();
    page.connect();
    await page.follow(1, first);
    page.disconnect();
    for (let n = 0; n < 4; n++) {
      // Four commits of 300 writes make 1,200 changes, above the limit of 1,000 for sending them
      // one by one. The server then runs the query again and sends only results newer than the
      // token.
      await commit(...Array.from({ length: 300 }, (_, index) => set(`bars/one/sales/s${n}-${index}`, index)));
    }
    page.heard = [];
    page.connect();
    await page.follow(1, first);
    expect(page.holds.get(1)!.size).toBe(9);
    expect(page.heard.filter(({ documentChange }) => documentChange)).toHaveLength(4);
    expect(page.heard).toContainEqual({ filter: { targetId: 1, count: 9 } });
  });
});

describe('a page receives only what its user may read', () => {
  // `lookedUp` names the documents that the decision rests on. A change to one of them must lead
  // to a new decision.
  const judged = (allowed: boolean, lookedUp: string[] = []) => verdict(allowed, { lookedUp });

  test('the right to read is checked again after a change to a document that the rules looked up', async () => {
    // The query is allowed as long as `roles/anna` exists, while a single document may be read
    // only if its `n` is 1. So `bars/one` starts out readable and `bars/two` does not.
    guard.query = () => judged(!!documents.find('roles/anna'), ['roles/anna']);
    guard.read = (_caller, _path, document) =>
      judged(JSON.stringify(document?.fields) === JSON.stringify(fields({ n: 1 })));
    await commit(set('roles/anna', 1), set('bars/one', 1), set('bars/two', 2));
    const page = new Page();
    page.connect();
    await page.follow(1, queryOf('sales'));
    await page.follow(2, { documents: { documents: [nameOf('bars/one')] } });
    await page.follow(3, { documents: { documents: [nameOf('bars/two')] } });
    const refused = () =>
      page.heard
        .filter(({ targetChange }) => targetChange?.cause?.code === 7)
        .map((one) => one.targetChange!.targetIds);
    expect(refused()).toEqual([[3]]);
    // The rules name no looked-up document here, but a listener for one document also depends on
    // that document itself. With `n` at 2 it may no longer be read.
    await commit(set('bars/one', 2));
    expect(refused()).toEqual([[3], [2]]);
    // Takes away the right and adds a matching document in the same commit. The listener must end
    // without receiving the new document, so the page still holds nothing.
    await commit(remove('roles/anna'), set('bars/one/sales/s1', 1));
    expect(refused()).toEqual([[3], [2], [1]]);
    expect(page.holds.get(1)).toEqual(new Map());
  });

  test('a page that may not read a changed document is only told to remove it', async () => {
    guard.read = () => judged(false);
    await commit(set('bars/one/sales/s1', 1));
    const page = new Page();
    page.connect();
    await page.follow(1, queryOf('sales', { where: where('n', 'EQUAL', 1) }));
    // The document leaves the results, and the user may not read its new content. The message
    // therefore carries only the name.
    await commit(set('bars/one/sales/s1', 2));
    expect(page.heard).toContainEqual({ documentRemove: expect.objectContaining({ removedTargetIds: [1] }) });
  });
});

test('the server refuses guests expensive queries, and a second listener for the same data', async () => {
  const page = new Page();
  page.connect(null);
  const equal = (...names: string[]) => ({ where: and(...names.map((name) => where(name, 'EQUAL', 1))) });
  // The order matters: the second listener for `bars/one` and the second for `sala` and `tavolo`
  // are refused because the first ones are still open. The remaining queries exceed what a guest
  // may ask: at most three comparisons, all of them EQUAL, and no order or limit.
  const asked: [isAllowed: boolean, target: Asked][] = [
    [true, queryOf('sales')],
    [true, queryOf('sales', equal('sala', 'tavolo'))],
    [true, { documents: { documents: [nameOf('bars/one')] } }],
    [false, { documents: { documents: [nameOf('bars/one')] } }],
    [false, queryOf('sales', equal('sala', 'tavolo'))],
    [false, queryOf('sales', equal('a', 'b', 'c', 'd'))],
    [false, queryOf('sales', { where: or(where('a', 'EQUAL', 1), where('b', 'EQUAL', 1)) })],
    [false, queryOf('sales', { where: where('a', 'IN', [1, 2]) })],
    [false, queryOf('sales', { where: where('a', 'GREATER_THAN', 1) })],
    [false, queryOf('sales', { orderBy: [by('a')] })],
    [false, queryOf('sales', { limit: 1 })],
  ];
  // Each target gets its own number. Using a number again would first remove the earlier listener,
  // and then the repeated targets would no longer count as duplicates.
  for (const [id, [isAllowed, target]] of asked.entries()) {
    page.heard = [];
    await page.follow(id, target);
    const isRefused = page.heard.some(({ targetChange }) => targetChange?.cause);
    expect(isRefused, JSON.stringify(target)).toBe(!isAllowed);
  }
});
