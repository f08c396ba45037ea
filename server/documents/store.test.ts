/*
 * Tests the document store through the methods that its callers use, on a real database file in a
 * new folder for each test. Small helpers build writes in the JSON form of Firestore, send them as
 * a guest and read the result back. The guard is one object for all tests and allows everything,
 * so a test that replaces its `write` puts the open one back before it ends. Some tests close the
 * database and open it again on the same file, to see what survives a restart. Others replace the
 * clock, so that limits and pauses don't depend on the speed of the machine.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { CODES, encoded } from '../../app/ordering/tickets';
import { type Database, openDatabase } from '../database';
import type { Commit, Documents } from './model';
import type { IndexDefinitions } from './queries/indexes';
import { matches, positionOf } from './queries/matching';
import { parseQuery } from './queries/parse-query';
import { and, by, fields, openToAll, reference, value, verdict, where } from './samples';
import { openDocuments } from './store';
import { nameOf } from './values/names';
import { timeText } from './values/times';

/**
 * These are the definitions in the project's own file, so the expected results below depend on
 * them. The path is relative: the tests must be started in the folder that contains the file.
 */
const indexes: IndexDefinitions = JSON.parse(readFileSync('firestore.indexes.json', 'utf8'));
const guard = { ...openToAll, write: vi.fn(openToAll.write) };

let folder: string;
let database: Database;
let documents: Documents;

/**
 * Can be called again within a test to simulate a restart, because the folder stays the same. The
 * test has to close the old database first, since its variable is overwritten here.
 */
function open(definitions = indexes): void {
  database = openDatabase(join(folder, 'server.sqlite'));
  documents = openDocuments({ database, indexes: definitions, guard });
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'documents-'));
  open();
});

// The clock and other spies are restored first, so that they can't affect the next test. The
// database is closed before its folder is removed, because some systems refuse to delete a file in
// use.
afterEach(() => {
  vi.restoreAllMocks();
  database.close();
  rmSync(folder, { recursive: true });
});

type Plain = Parameters<typeof fields>[0];
/**
 * What is in `more` lands beside `update`, not within the fields: a mask, transforms or a
 * precondition. Without a mask, the write replaces the whole document.
 */
const set = (path: string, plain: Plain, more: object = {}) => ({
  update: { name: nameOf(path), fields: fields(plain) },
  ...more,
});
const remove = (path: string) => ({ delete: nameOf(path) });
/**
 * Commits as a guest, since the caller is null. Tests that first need more data than a guest may
 * write call `documents.commit` with 'server' instead.
 */
const write = (...writes: object[]) => documents.commit(null, writes);
const read = (path: string) => documents.find(path)?.fields;
const refused = (kind: string) => expect.objectContaining({ kind });

/**
 * Returns the last parts of the paths as one string, in the order of the results: 'cdb' means c,
 * then d, then b. This is only readable with short IDs. The name of the root ends with a slash,
 * which a query's parent must not have.
 */
async function ids(collectionId: string, query: object = {}, parent = ''): Promise<string> {
  const parsed = parseQuery(nameOf(parent).replace(/\/$/, ''), { from: [{ collectionId }], ...query });
  return (await documents.run(parsed)).map(({ path }) => path.split('/').at(-1)).join('');
}

describe('a valid write changes its document, and an invalid one is refused', () => {
  test('a write replaces a document, or only the fields of its mask', async () => {
    await write(set('a/1', { x: 1, map: { y: 2, z: 3 }, 'odd.name': 4 }));
    // `map.y` becomes 5 while `map.z` stays 3. `x` and `odd.name` are in the mask but not in the
    // write, so they are deleted. `ignored` is in the write but not in the mask, so it is not
    // stored. The backquotes make `odd.name` one name instead of a path through a map.
    const updateMask = { fieldPaths: ['map.y', 'x', 'new.deep', '`odd.name`'] };
    await write(set('a/1', { map: { y: 5 }, new: { deep: 6 }, ignored: 7 }, { updateMask }));
    expect(read('a/1')).toEqual(fields({ map: { y: 5, z: 3 }, new: { deep: 6 } }));

    await write(set('a/1', { only: true }));
    expect(read('a/1')).toEqual(fields({ only: true }));
  });

  test('transforms run one after the other, each on the result of the one before', async () => {
    await write(set('a/1', { n: 1, half: 1, text: 'x', list: [1, 2], low: 5, high: 5 }));
    const transform = (fieldPath: string, kind: string, operand: unknown) => ({ fieldPath, [kind]: operand });
    // The empty mask keeps the stored fields; without it, the empty update would remove them
    // before the transforms run. `n` goes from 1 to 3 and then to 6. `text` is no number, so the
    // increment replaces it with 1. The list grows to 1, 2, 3, as the repeated 3 is added once,
    // and then loses its integer 1, because the double 1 equals it.
    const { time, writeResults } = await write(
      set(
        'a/1',
        {},
        {
          updateMask: {},
          updateTransforms: [
            transform('n', 'increment', value(2)),
            transform('n', 'increment', value(3)),
            transform('half', 'increment', value(0.5)),
            transform('text', 'increment', value(1)),
            transform('list', 'appendMissingElements', { values: [value(2), value(3), value(3)] }),
            transform('list', 'removeAllFromArray', { values: [{ doubleValue: 1 }] }),
            transform('low', 'minimum', value(4)),
            transform('high', 'maximum', value(4)),
            transform('at.time', 'setToServerValue', 'REQUEST_TIME'),
          ],
        },
      ),
    );
    // The first 23 characters reach up to the milliseconds, and zeros fill the rest. The field is
    // thus less precise than the commit's time, which counts microseconds.
    const now = { timestampValue: `${timeText(time).slice(0, 23)}000Z` };
    expect(read('a/1')).toEqual({
      ...fields({ n: 6, half: 1.5, text: 1, list: [2, 3], low: 4, high: 5 }),
      at: { mapValue: { fields: { time: now } } },
    });
    // There is one result for each transform, in their order, so `n` appears with both 3 and 6.
    // Transforms of lists return null.
    expect(writeResults[0]?.transformResults).toEqual([...[3, 6, 1.5, 1, null, null, 4, 5].map(value), now]);
  });

  test('a write is refused if its precondition is not met', async () => {
    const { time } = await write(set('a/1', { n: 1 }));
    const expecting = (path: string, currentDocument: object) => write(set(path, {}, { currentDocument }));
    // The same time with nine decimals instead of six. The precondition must therefore compare
    // times and not their texts.
    const updateTime = `${timeText(time).slice(0, -1)}000Z`;
    await expect(expecting('a/1', { exists: false })).rejects.toEqual(refused('ALREADY_EXISTS'));
    await expect(expecting('a/2', { exists: true })).rejects.toEqual(refused('NOT_FOUND'));
    await expect(expecting('a/2', { updateTime })).rejects.toEqual(refused('FAILED_PRECONDITION'));
    await expecting('a/1', { updateTime });
    // The write just before has changed the document and so its version, which makes the old
    // `updateTime` outdated. The failed check also stops the deletion in the same commit: the
    // document is still there afterwards, with the empty fields of that write.
    await expect(
      write({ verify: nameOf('a/1'), currentDocument: { updateTime } }, remove('a/1')),
    ).rejects.toEqual(refused('FAILED_PRECONDITION'));
    // The first write removes the document that the second requires, so this commit could never
    // succeed. That makes it invalid, whereas a document that is simply missing gives NOT_FOUND.
    await expect(write(remove('a/1'), set('a/1', {}, { currentDocument: { exists: true } }))).rejects.toEqual(
      refused('INVALID_ARGUMENT'),
    );
    expect(read('a/1')).toEqual({});

    // Whoever may not read the document gets the refusal of the rules, because ALREADY_EXISTS
    // would tell that it exists. The replaced verdict applies to a single call.
    vi.spyOn(guard, 'read').mockReturnValueOnce(verdict(false));
    await expect(expecting('a/1', { exists: false })).rejects.toEqual(refused('PERMISSION_DENIED'));
  });

  test('after a write that changes nothing, the version is the same, and no listener fires', async () => {
    const { writeResults: first } = await write(set('a/1', { n: 1, list: ['x'] }));
    const told = vi.fn();
    documents.follow(told);
    const append = { fieldPath: 'list', appendMissingElements: { values: [value('x')] } };
    // Three ways to change nothing: the same fields in another order, a mask with a field that is
    // neither stored nor sent, and an element that the list already has. The listener was added
    // after the first write, so any call to it would come from one of these.
    for (const again of [
      set('a/1', { list: ['x'], n: 1 }),
      set('a/1', { n: 1 }, { updateMask: { fieldPaths: ['n', 'missing'] } }),
      set('a/1', {}, { updateMask: {}, updateTransforms: [append] }),
    ])
      expect((await write(again)).writeResults[0]?.updateTime).toBe(first[0]?.updateTime);
    expect(told).not.toHaveBeenCalled();
  });

  // Wraps the number 1 in as many maps as `depth` says; with 0, it is the bare number.
  const nested = (depth: number): object =>
    depth ? { mapValue: { fields: { a: nested(depth - 1) } } } : value(1);
  // Each input is sent as the only write of a commit. Some need a closer look. `JSON.parse`
  // creates a real field `__proto__`, while an object literal would set the prototype.
  // 9223372036854775808 is 2 to the power of 63, one more than a signed 64-bit integer can hold.
  // The first midnight of year 1 at +01:00 is 23:00 UTC on the day before, which lies in year 0.
  // The text of 1,048,576 characters fills 1 MiB alone, before the names are added.
  test.each([
    ['no write', 1],
    ['a write without a kind', {}],
    ['a collection for a document', remove('a')],
    ['another database', { delete: 'projects/x/databases/(default)/documents/a/1' }],
    [
      'a reserved field',
      { update: { name: nameOf('a/1'), fields: JSON.parse('{"__proto__":{"nullValue":null}}') } },
    ],
    [
      'a value of two types',
      { update: { name: nameOf('a/1'), fields: { a: { ...value(1), ...value('x') } } } },
    ],
    [
      'a number too large',
      { update: { name: nameOf('a/1'), fields: { a: { integerValue: '9223372036854775808' } } } },
    ],
    ['a time that is none', { update: { name: nameOf('a/1'), fields: { a: { timestampValue: 'now' } } } }],
    [
      'a time that becomes one before the first year',
      { update: { name: nameOf('a/1'), fields: { a: { timestampValue: '0001-01-01T00:00:00+01:00' } } } },
    ],
    ['a list within a list', set('a/1', { a: [[1]] })],
    ['deep nesting', { update: { name: nameOf('a/1'), fields: { a: nested(21) } } }],
    ['too many values', set('a/1', { a: Array(40_000).fill({}) })],
    ['more than 1 MiB', set('a/1', { a: 'x'.repeat(1024 * 1024) })],
  ])('an invalid write is refused: %s', async (_, input) => {
    await expect(documents.commit(null, [input])).rejects.toEqual(refused('INVALID_ARGUMENT'));
  });
});

describe("a commit is saved completely or not at all, and guests' commits are limited", () => {
  test('a commit applies all its writes or none, and each write sees those before it', async () => {
    const add = { fieldPath: 'n', increment: value(1) };
    const increment = set('a/1', {}, { updateMask: {}, updateTransforms: [add] });
    // The increments must build on each other within the commit: 1, then 2, then 3. If each saw
    // only the saved state, the result would be wrong, as `a/1` doesn't even exist yet.
    await write(set('a/1', { n: 1 }), increment, increment);
    expect(read('a/1')).toEqual(fields({ n: 3 }));

    // The third write fails after the first two were already applied to the commit's own view.
    // Neither may remain: `a/2` must not appear, and `a/1` must still be there.
    await expect(
      write(set('a/2', {}), remove('a/1'), set('a/3', {}, { currentDocument: { exists: true } })),
    ).rejects.toEqual(refused('NOT_FOUND'));
    expect([read('a/1'), read('a/2')]).toEqual([fields({ n: 3 }), undefined]);
  });

  test('commits of staff are handled before waiting commits of guests and former staff', async () => {
    const served: string[] = [];
    const send = async (who: string, caller: Parameters<Documents['commit']>[0]) => {
      await documents.commit(caller, [set(`a/${who}`, {})]);
      served.push(who);
    };
    const anna = { uid: 'anna', email: 'anna@example.com', claims: {}, hasRole: true };
    // All three are sent before any is handled, with the staff member last. The former cook is
    // signed in too, but `hasRole` is what counts, so that commit stays behind the guest's, in the
    // order of arrival.
    await Promise.all([
      send('guest', null),
      send('former cook', { ...anna, hasRole: false }),
      send('anna', anna),
    ]);
    expect(served).toEqual(['anna', 'guest', 'former cook']);
  });

  test('guests cannot change a large document several times in one commit', async () => {
    const long = set('a/1', { list: Array.from({ length: 30_000 }, (_, index) => index) });
    const small = set('a/1', { n: 1 }, { updateMask: { fieldPaths: ['n'] } });
    const append = { fieldPath: 'list', appendMissingElements: { values: [value(1)] } };
    await documents.commit('server', [long]);
    // Five writes to the large document are refused, and so is one write with five transforms. The
    // server may do both. The mask leaves the long list in place, so the document is still large
    // in the second round and for the guest's single write at the end, which is accepted.
    for (const writes of [Array(5).fill(small), [{ ...small, updateTransforms: Array(5).fill(append) }]]) {
      await expect(write(...writes)).rejects.toEqual(refused('INVALID_ARGUMENT'));
      await documents.commit('server', writes);
    }
    await write(small);
  });

  test('guests cannot write large documents, but can lower the stock in a large menu', async () => {
    const text = (length: number) => ({ text: 'x'.repeat(length) });
    await write(set('orders/1', text(65_000)));
    await expect(write(set('orders/1', text(66_000)))).rejects.toEqual(refused('INVALID_ARGUMENT'));
    await documents.commit('server', [set('menus/1', text(500_000))]);
    // The guest may write this much because the menu already has that text. The next write is
    // refused for one more character, although it drops two fields and is smaller as a whole. So
    // the total size alone does not decide.
    await write(set('menus/1', { ...text(500_000), esaurito: true, scorta_limite: 0 }));
    await expect(write(set('menus/1', text(500_001)))).rejects.toEqual(refused('INVALID_ARGUMENT'));
  });

  const bar = 'anagrafica_locali/Bar';
  const full = refused('PERMISSION_DENIED');
  const tooOften = refused('RESOURCE_EXHAUSTED');
  // Stops the clock at its present time plus these milliseconds. With `wait(0)` it just stands
  // still, so no allowance can recover while a test uses it up. A later call counts from the
  // stopped time.
  const wait = (milliseconds: number) =>
    vi.spyOn(performance, 'now').mockReturnValue(performance.now() + milliseconds);

  test('with 500 open orders in a store, guests can change these but open no more', async () => {
    const order = (id: number, n = 1) => set(`${bar}/comande_attive/${id}`, { n });
    await documents.commit(
      'server',
      Array.from({ length: 499 }, (_, id) => order(id)),
    );
    // The store has orders 0 to 498, which are 499. Two more would make 501, so the whole commit
    // is refused, though the first of them would still fit. Alone it is accepted as number 500.
    await expect(write(order(499), order(500))).rejects.toEqual(full);
    await write(order(499));
    await expect(write(order(500))).rejects.toEqual(full);
    await write(order(499, 2));
    await write(set('anagrafica_locali/Other/comande_attive/1', {}));
    // The server adds one order and deletes another, so there are still 500 and guests can open
    // none. After the next deletion there are 499, and order 501 fits. The order in the other
    // store above didn't count here.
    await documents.commit('server', [order(500), remove(`${bar}/comande_attive/1`)]);
    await expect(write(order(501))).rejects.toEqual(full);
    await documents.commit('server', [remove(`${bar}/comande_attive/2`)]);
    await write(order(501));
  });

  test('the server limits how fast guests can change orders, but accepts 300 orders at once', async () => {
    const call = (order: number, n: number) => write(set(`${bar}/comande_attive/${order}`, { n }));
    const name = (table: number) => write(set(`${bar}/tavoli_aperti/${table}`, { comanda: 'x' }));
    const taken = async (changes: Promise<unknown>[]) =>
      (await Promise.allSettled(changes)).filter(({ status }) => status === 'fulfilled').length;
    const many = (length: number, change: (number: number) => Promise<unknown>) =>
      taken(Array.from({ length }, (_, number) => change(number)));
    wait(0);
    const phone = (number: number) =>
      write(
        set(`${bar}/config/comande_menu`, { left: number }),
        set(`${bar}/comande_attive/${number}`, { n: 0 }),
        set(`${bar}/tavoli_aperti/${number}`, { comanda: `${number}` }),
      );
    // Each of these commits changes the shared menu record, an order and a table. All 300 pass at
    // the same instant, but they use up the allowance of the menu record, so the next change to it
    // is refused.
    expect(await many(300, phone)).toBe(300);
    await expect(write(set(`${bar}/config/comande_menu`, { left: -1 }))).rejects.toEqual(tooOften);

    // Order 1 was already written once by its phone, so 99 more changes bring it to 100, and then
    // it is blocked. Other orders can still change, 101 times: 300 + 99 + 101 makes 500 for the
    // store. The refused attempts in between don't count, or fewer would pass.
    expect(await many(200, (n) => call(1, n + 1))).toBe(99);
    await expect(call(1, 0)).rejects.toEqual(tooOften);
    expect(await many(200, (order) => call(order + 2, 1))).toBe(101);
    // Nobody deletes the records that link tables to their open orders. So the server limits only how fast guests write
    // them, not how many there are.
    expect(await many(300, (table) => name(table + 1_000))).toBe(200);
    await documents.commit('server', [set(`${bar}/comande_attive/1`, { n: -1 })]);
    await write(set('anagrafica_locali/Other/comande_attive/1', {}));
    wait(60_000);
    // One minute gives back 200 changes of tables, not the 500 that were possible at first. Order
    // 1, which was blocked before, can change again too.
    expect(await many(300, (table) => name(table + 2_000))).toBe(200);
    await call(1, 0);
  });

  test("a store that takes guests' orders accepts their tickets, but no dangerous printer codes", async () => {
    const ticket = (payload_base64: string) => write(set(`${bar}/spooler_stampe/1`, { payload_base64 }));
    // Joining the codes with the text puts each code of the app's own tickets into this one, with
    // an order line between them. All of them must be accepted.
    const pizza = encoded(Object.values(CODES).join("2x Caffe'\n"));
    // Guests can print only while `self_order_attivo` is true and `comande_spento` is false. The
    // test tries the missing record and two other combinations first, and each is refused.
    const take = (self_order_attivo: boolean, comande_spento: boolean) =>
      documents.commit('server', [set(`${bar}/config/comande_prefs`, { self_order_attivo, comande_spento })]);
    await expect(ticket(pizza)).rejects.toEqual(full);
    await take(false, false);
    await expect(ticket(pizza)).rejects.toEqual(full);
    await take(true, true);
    await expect(ticket(pizza)).rejects.toEqual(full);
    await take(true, false);
    await ticket(pizza);
    // Printer codes that would open the cash drawer, or stop the printer.
    const codes = ['\x1bp\x00\x19\xfa', '\x10\x14\x01\x00\x01', '\x1b=\x00', '\x07'];
    // The last two contain the ticket that was just accepted, but not as plain base64: one begins
    // with a line break, the other has padding in the middle. The second argument of `expect`
    // shows which payload failed.
    for (const payload of [...codes.map((code) => btoa(`2x Pizza\n${code}`)), `\n${pizza}`, `YQ==${pizza}`])
      await expect(ticket(payload), payload).rejects.toEqual(full);

    // One commit has ten documents of 62,000 characters, each small enough for a guest. After 80
    // commits, guests have written 49.6 million characters of tickets, and the next 620,000 are
    // too many until a day has passed.
    const large = (number: number) =>
      Array.from({ length: 10 }, (_, place) =>
        set(`${bar}/spooler_stampe/${number}-${place}`, { text: 'x'.repeat(62_000) }),
      );
    wait(0);
    for (let number = 0; number < 80; number++) await write(...large(number));
    await expect(write(...large(80))).rejects.toEqual(full);
    wait(24 * 60 * 60_000);
    await write(...large(80));
  });

  test.each([
    { reads: 1, most: 20 },
    { reads: 2, most: 10 },
    { expressions: 100, most: 10 },
  ])('a commit is refused if its rules read or evaluate too much: %o', async ({ most, ...cost }) => {
    // The costs of all writes in a commit add up. With one read each, 20 writes pass and 21 don't;
    // with two reads each, it is 10 and 11. Leaving out the first of `many` gives exactly the
    // highest number that passes.
    guard.write.mockImplementation(() => verdict(true, { lookedUp: ['roles/me'], ...cost }));
    const many = Array.from({ length: most + 1 }, (_, number) => set(`a/${number}`, {}));
    await expect(write(...many)).rejects.toEqual(refused('PERMISSION_DENIED'));
    await write(...many.slice(1));
    guard.write.mockImplementation(openToAll.write);
  });

  test('the access rules see the state after all writes of a commit', async () => {
    await write(set('a/1', { n: 1 }));
    // Allows a change of `a/1` only if `a/2` is missing before the commit and present after it.
    // The accepted commit creates `a/2` after its write to `a/1`, so the rules must see the final
    // state and not the one between the writes.
    guard.write.mockImplementation((_, { path }, find, findAfter) =>
      verdict(path !== 'a/1' || (!find('a/2') && !!findAfter?.('a/2'))),
    );
    await expect(write(set('a/1', { n: 2 }))).rejects.toEqual(refused('PERMISSION_DENIED'));
    await write(set('a/1', { n: 3 }), set('a/2', {}));
    guard.write.mockImplementation(openToAll.write);
    expect(read('a/1')).toEqual(fields({ n: 3 }));
  });

  test('if one of several simultaneous commits is refused, the others are still saved', async () => {
    const told: Commit[] = [];
    documents.follow((commit) => told.push(commit));
    guard.write.mockImplementation((_, { path }) => verdict(path !== 'a/2'));
    const outcomes = await Promise.allSettled([
      write(set('a/1', { n: 1 })),
      write(set('a/3', {}), set('a/2', {})),
      write(set('a/1', { n: 2 })),
      write(remove('a/missing')),
    ]);
    guard.write.mockImplementation(openToAll.write);
    expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled', 'fulfilled']);
    expect(outcomes[1]).toMatchObject({ reason: { kind: 'PERMISSION_DENIED' } });
    expect(read('a/3')).toBeUndefined();
    // The listener hears of one commit with one change. Both writes to `a/1` are joined: it goes
    // from missing straight to its last state. Deleting a missing document succeeds but changes
    // nothing, so it isn't mentioned, and neither is the refused commit.
    expect(told).toEqual([
      { time: documents.time, changes: [{ path: 'a/1', before: undefined, after: documents.find('a/1') }] },
    ]);
  });

  test('on a full disk, commits are refused as unavailable, and no listener fires', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    await write(set('a/1', { n: 1 }));
    const told = vi.fn();
    documents.follow(told);
    const pages = database.pragma('page_count', { simple: true });
    // The file may not grow beyond its present pages, which works like a full disk. The large
    // document can't fit. The small change is refused along with it, and `a/1` must still be read
    // with its old value.
    database.pragma(`max_page_count = ${pages}`);
    const outcomes = await Promise.allSettled([
      write(set('a/1', { n: 2 })),
      write(set('a/2', { text: 'x'.repeat(60_000) })),
    ]);
    expect(outcomes).toEqual(Array(2).fill({ status: 'rejected', reason: refused('UNAVAILABLE') }));
    expect(read('a/1')).toEqual(fields({ n: 1 }));
    expect(told).not.toHaveBeenCalled();

    // Once there is room again, the same store must go on working without being reopened.
    database.pragma('max_page_count = 1000000');
    await write(set('a/1', { n: 3 }));
    expect(read('a/1')).toEqual(fields({ n: 3 }));
  });

  test('a commit gets a later time than all before it, even after a crash or with a wrong clock', async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2030-01-01') });
    const times: number[] = [];
    // Stores a different number each time, because a write that changes nothing would keep the old
    // version and return no new time.
    const store = async () => times.push((await write(set('a/1', { n: times.length }))).time);
    const answer = () => times.push(documents.timeOfAnswer());
    // The clock first runs normally, then jumps a year ahead, then two years back. Times must keep
    // rising through all this, including the times of answers, which no document records.
    const clocks = ['2030-01-01T00:00', '2030-01-01T00:02', '2031-01-01', '2029-01-01', '2029-01-01T00:02'];
    for (const clock of clocks) {
      vi.setSystemTime(new Date(clock));
      for (const step of [answer, answer, store, answer, store, answer]) await step();
      // Simulate a crash: only the database file remains, and all that the server had in memory is lost.
      database.close();
      open();
    }
    vi.useRealTimers();
    // The set drops repeated times, so two equal ones fail the test just like a wrong order. The
    // third time belongs to the first write and the last but one to the last write, hence the two
    // indexes below.
    expect(times).toEqual([...new Set(times)].sort((a, b) => a - b));
    expect(documents.find('a/1')).toMatchObject({ createTime: times[2], updateTime: times.at(-2) });
  });

  test("a timestamp field gets the machine's present time, even if its clock was ahead before", async () => {
    const now = { fieldPath: 'at', setToServerValue: 'REQUEST_TIME' };
    vi.useFakeTimers({ toFake: ['Date'] });
    // The second clock is 25 hours behind the first. The version of a document can't go back like
    // this, but the field must show what the clock says.
    for (const clock of ['2030-01-02T01:00', '2030-01-01T00:00', '2030-01-01T00:05']) {
      vi.setSystemTime(new Date(clock));
      await write(set('a/1', {}, { updateTransforms: [now] }));
      expect(read('a/1')).toEqual(fields({ at: new Date(clock) }));
    }
    vi.useRealTimers();
  });
});

describe('queries return the right results, and read no more than necessary', () => {
  const at = (locale: string, type: string, timestamp: number) => ({ locale, type, timestamp });
  // Matches c and d at 3 and b at 4. The lower limit excludes a at 1, the upper one excludes g at
  // 5, e belongs to another `locale`, and f has no timestamp.
  const month = and(
    where('locale', 'EQUAL', 'Bar'),
    where('timestamp', 'GREATER_THAN', 1),
    where('timestamp', 'LESS_THAN_OR_EQUAL', 4),
  );
  const newestFirst = [by('timestamp', 'DESCENDING')];

  beforeEach(async () => {
    await write(
      set('registri_haccp/a', at('Bar', 'x', 1)),
      set('registri_haccp/b', at('Bar', 'x', 4)),
      set('registri_haccp/c', at('Bar', 'y', 3)),
      set('registri_haccp/d', at('Bar', 'x', 3)),
      set('registri_haccp/e', at('Hotel', 'x', 3)),
      set('registri_haccp/f', { locale: 'Bar' }),
      set('registri_haccp/g', at('Bar', 'x', 5)),
    );
  });

  // Equal timestamps are ordered by name, in the same direction as the timestamp: descending, the
  // three documents at 3 come as e, d, c. With the order by `type`, reading starts after b among
  // those with x, which leaves d, e and g, and then c with y. Sorting by a field leaves out
  // documents without it, so f is missing even where the name comes first.
  test.each([
    ['a range', { where: month }, 'cdb'],
    ['a range with a limit', { where: month, limit: 2 }, 'cd'],
    ['one of several values', { where: and(where('type', 'IN', ['y', 'x']), month), limit: 2 }, 'cd'],
    [
      'the same in the order of those values, after a document',
      {
        where: where('type', 'IN', ['y', 'x']),
        orderBy: [by('type')],
        startAt: { before: false, values: [value('x'), reference('registri_haccp/b')] },
        limit: 4,
      },
      'degc',
    ],
    ['both fields fixed', { where: and(where('type', 'EQUAL', 'x'), month), orderBy: newestFirst }, 'bd'],
    ['one field, from the top', { orderBy: newestFirst, limit: 3 }, 'gbe'],
    [
      'a page after a document',
      { orderBy: newestFirst, startAt: { before: false, values: [value(3), reference('registri_haccp/d')] } },
      'ca',
    ],
    ['up to a value', { orderBy: newestFirst, endAt: { before: false, values: [value(3)] } }, 'gbedc'],
    ['by name, after one', { startAt: { before: false, values: [reference('registri_haccp/e')] } }, 'fg'],
    ['equalities', { where: and(where('type', 'EQUAL', 'x'), where('locale', 'EQUAL', 'Bar')) }, 'abdg'],
    [
      'a field that decides nothing but must be there',
      { orderBy: [by('__name__'), by('timestamp')] },
      'abcdeg',
    ],
    ['a field without a list', { where: where('other', 'EQUAL', null) }, ''],
  ])('a query gives the right results: %s', async (_, query, expected) => {
    expect(await ids('registri_haccp', query)).toBe(expected);
    const parsed = parseQuery(nameOf('').slice(0, -1), {
      from: [{ collectionId: 'registri_haccp' }],
      ...query,
    });
    expect(await documents.count(parsed)).toBe(expected.length);
  });

  test('a query parses no document if an index is enough', async () => {
    await write(
      ...Array.from({ length: 400 }, (_, n) => set(`registri_haccp/more${n}`, at('Elsewhere', 'x', n))),
    );
    // NaN sorts before all other numbers but matches no comparison with them. The range below 2
    // must therefore begin after it, and finds a but not c.
    await write(...[1, 2, Number.NaN].map((timestamp, place) => set(`merci/${'abc'[place]}`, { timestamp })));
    const parse = vi.spyOn(JSON, 'parse');
    expect(await ids('registri_haccp', { where: month })).toBe('cdb');
    expect(await ids('merci', { where: where('timestamp', 'GREATER_THAN', 1) })).toBe('b');
    expect(await ids('merci', { where: where('timestamp', 'LESS_THAN', 2) })).toBe('a');
    expect(parse).not.toHaveBeenCalled();
    // The query reads one part of the index for each of the two values, and finds just e. The `IN`
    // filter itself is not covered by the index, so that one document is parsed to check it.
    const oneOfTwo = and(where('locale', 'IN', ['Hotel', 'Nowhere']), where('timestamp', 'GREATER_THAN', 1));
    expect(await ids('registri_haccp', { where: oneOfTwo })).toBe('e');
    expect(parse).toHaveBeenCalledTimes(1);
    parse.mockRestore();
  });

  /** Fake time of `performance.now`, in ms. Each call adds a second, so that every step of a query seems slow. */
  let now = performance.now();

  test.each([
    ['all of a collection', {}],
    ['an order', { orderBy: newestFirst }],
    ['the first of an order', { orderBy: newestFirst, limit: 300 }],
    ['the first without a list', { orderBy: [by('other')], limit: 300 }],
    ['a filter without a list', { where: where('other', 'LESS_THAN', 500) }],
  ])('a long read includes what others write meanwhile: %s', async (_, query) => {
    const path = () => `registri_haccp/${Math.floor(Math.random() * 1000)}`;
    const place = () => ({
      timestamp: Math.floor(Math.random() * 1000),
      other: Math.floor(Math.random() * 1000),
    });
    await write(...Array.from({ length: 500 }, () => set(path(), place())));
    await write(...Array.from({ length: 500 }, () => set(path(), place())));
    // Each look at the clock finds the current turn over, so the query pauses at every opportunity
    // and other commits can get in between.
    vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000));

    const parsed = parseQuery(nameOf('').slice(0, -1), {
      from: [{ collectionId: 'registri_haccp' }],
      ...query,
    });
    let commits = 0;
    let reading = true;
    const results = documents.run(parsed).then((found) => {
      reading = false;
      // Works out the expected results in another way: takes all documents of the collection,
      // filters and sorts them in memory, and cuts them at the limit. This happens as soon as the
      // reading ends, since the loop below keeps changing the documents.
      const expected = [...documents.changedSince(parsed, 0)]
        .filter((document) => matches(parsed, document))
        .sort((a, b) => Buffer.compare(positionOf(parsed, a), positionOf(parsed, b)))
        .slice(0, parsed.limit);
      expect(found.map((document) => document.path)).toEqual(expected.map((document) => document.path));
      expect(found).toEqual(expected);
    });
    for (; reading; commits++) await write(set(path(), place()), set(path(), place()), remove(path()));
    await results;
    // Proves that the query was really interrupted. If it had read everything in one go, the
    // comparison would say nothing about changes meanwhile.
    expect(commits).toBeGreaterThan(1);
  });

  test('a query stops reading once nobody waits for its results', async () => {
    await write(...Array.from({ length: 500 }, (_, number) => set(`merci/${number}`, {})));
    vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000));
    const all = parseQuery(nameOf('').slice(0, -1), { from: [{ collectionId: 'merci' }] });
    // The function tells whether somebody still waits. The slow clock makes the query pause, and
    // there it learns that it can stop.
    await expect(documents.run(all, () => false)).rejects.toEqual(refused('UNAVAILABLE'));
  });

  test('queries find documents that were changed while their index was missing', async () => {
    database.close();
    open({ indexes: [], fieldOverrides: [] });
    await expect(ids('registri_haccp', { where: month })).rejects.toThrow('The query requires an index.');
    expect(await ids('registri_haccp', { orderBy: newestFirst, limit: 2 })).toBe('gb');
    // Without the definitions, the combined index is not available, while the order by one field
    // still works. These changes are made in that state. After reopening, c must be gone from the
    // index and f must be in it at 2. As b moves to 9, beyond the range, f and d remain.
    await write(remove('registri_haccp/c'), set('registri_haccp/f', at('Bar', 'x', 2)));
    database.close();
    open();
    await write(set('registri_haccp/b', at('Bar', 'x', 9)));
    expect(await ids('registri_haccp', { where: month })).toBe('fd');
  });
});

test('the database knows which documents were written and deleted since a time', async () => {
  const group = parseQuery(nameOf('s/1'), { from: [{ collectionId: 'a', allDescendants: true }] });
  await write(set('s/1/a/old', {}), set('s/1/a/gone', {}), set('s/1/a/back', {}), set('s/2/a/gone', {}));
  const { time } = await write(set('s/1/a/known', {}));
  // The deletion in `s/2` is outside the query's parent and must not be reported. `back` is
  // deleted and then written again, so it counts as changed and not as deleted. `known` was
  // written exactly at `time`, which is not after it, so it is left out.
  await write(remove('s/1/a/gone'), remove('s/1/a/back'), remove('s/2/a/gone'), set('s/1/a/new', {}));
  await write(set('s/1/a/back', {}));
  const changed = Array.from(documents.changedSince(group, time), ({ path }) => path);
  expect(changed).toEqual(['s/1/a/new', 's/1/a/back']);
  expect([...documents.deletedSince(group, time)]).toEqual(['s/1/a/gone']);
  expect(await documents.run(group)).toHaveLength(4);
});
