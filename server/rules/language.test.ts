/*
 * Feeds small rules files to `documentGuard` and checks the verdicts of its `read`, `write` and
 * `query`, or the error that it throws. `rulesWith` wraps a body in the service and database
 * blocks, so a test writes just the rule in question. Expressions go through `outcome`, which may
 * need two verdicts to tell false from a failure. The later tests cover the limits per request,
 * functions and wildcards, queries for which a few fields are known, and files that are refused.
 */
import { describe, expect, it } from 'vitest';
import type { Fields, Value } from '../documents/model';
import { documentGuard } from './guard';

const rulesWith = (body: string) => `rules_version = '2';
service cloud.firestore {
  match /databases/{database}/documents {
    ${body}
  }
}`;

const stored = (path: string, fields: Fields) => ({ path, fields, createTime: 1, updateTime: 1 });

/**
 * Several values are edge cases: `name` has four characters with one outside ASCII, `made` ends in
 * a single microsecond that milliseconds cannot hold, and `a.b` is one name that contains a dot.
 */
const sheet = stored('sheets/one', {
  name: { stringValue: 'Ragù' },
  count: { integerValue: '7' },
  price: { doubleValue: 2.5 },
  none: { nullValue: null },
  made: { timestampValue: '2026-03-24T08:15:00.000001Z' },
  tags: { arrayValue: { values: [{ stringValue: 'meat' }, { stringValue: 'sauce' }] } },
  box: { mapValue: { fields: { side: { integerValue: '2' }, 'a.b': { booleanValue: true } } } },
});

/**
 * Returns the value of an expression, or 'fails'. If an expression fails, neither it nor its negation allows access.
 */
function outcome(expression: string): boolean | 'fails' {
  // The last argument looks documents up for `get` and `exists`. It knows this one path, so
  // `sheets/two` counts as missing in the rows below.
  const allows = (condition: string) =>
    documentGuard(rulesWith(`match /sheets/{id} { allow get: if ${condition}; }`)).read(
      null,
      sheet.path,
      sheet,
      (path) => (path === sheet.path ? sheet : undefined),
    ).allowed;
  if (allows(expression)) return true;
  // For `1 / 0 == 1` the negation is denied as well, so the result is 'fails'. For
  // `resource.data.missing && false` the negation is allowed, so the result is false. The
  // parentheses make `!` cover the whole expression and not just its first operand.
  return allows(`!(${expression})`) ? false : 'fails';
}

describe('the access rules evaluate expressions correctly, up to their limits', () => {
  // Each row holds an expression and its outcome. `7 / 2` is 3 because both numbers are ints,
  // while `7 / 2.0` is 3.5. In `1 || true` the left side is no boolean and counts as failed, so
  // the right side decides. The row with `['1', 'null', ['a,b']]` would be true if values were
  // compared by their text, and the row with `toMillis` is false because the microsecond of `made`
  // is lost.
  it.each<[string, boolean | 'fails']>([
    ['1 + 2 * 3 == 7 && (1 + 2) * 3 == 9', true],
    ['7 / 2 == 3 && 7 / 2.0 == 3.5 && 7 % 4 == 3 && -2 < 1', true],
    ['1 / 0 == 1', 'fails'],
    ["1 == 1.0 && 1 != '1'", true],
    ["1 < '2'", 'fails'],
    ['true || false && false', true],
    ['false ? false : true', true],

    // If one side of "or" is true, or one side of "and" is false, the other side may fail.
    ['resource.data.missing || true', true],
    ['true || resource.data.missing', true],
    ['false || resource.data.missing', 'fails'],
    ['resource.data.missing && false', false],
    ['resource.data.missing && true', 'fails'],
    ['1 || true', true],
    ['!resource.data.name', 'fails'],

    ["id == 'one' && resource.id == id && resource.data.name == 'Ragù'", true],
    ["resource.data['name'].size() == 4 && resource.data.tags[1] == 'sauce'", true],
    [
      "[1, 2, 3][1:3] == [2, 3] && resource.data.tags[0:0] == [] && 'Ragù'[1:4] == 'agù' && 'Ragù'[3] == 'ù'",
      true,
    ],
    ['resource.data.tags[0:3] == resource.data.tags', 'fails'],
    ['resource.data.tags[2] == null', 'fails'],
    ['resource.data.none == null && resource.data.none.side == 1', 'fails'],
    ["resource.data.get('none', 1) == null && resource.data.get('missing', 1) == 1", true],
    ["resource.data.get(['box', 'side'], 0) == 2 && resource.data.get(['box', 'x'], 0) == 0", true],
    ["'name' in resource.data && !('constructor' in resource.data)", true],
    ['resource.data.constructor == 1', 'fails'],
    ["'meat' in resource.data.tags && !('fish' in ['a', 'b'])", true],
    ['resource.data.count is int && resource.data.price is float && resource.data.price is number', true],
    ["resource.data.box is map && resource.data == {'a': 1}", false],
    ["resource.data.box == {'a.b': true, 'side': 2}", true],

    [
      "'Bar'.lower() == 'bar' && 'a,b'.split(',') == ['a', 'b'] && 'a-b-c'.replace('-', '$&') == 'a$&b$&c'",
      true,
    ],
    ["'abc'.matches('[a-c]+') && !'abcd'.matches('[a-c]+')", true],
    ["['a', 'b'].hasAll(['b']) && ['a', 'b'].hasAny(['b', 'c']) && !['a', 'b'].hasOnly(['a', 'c'])", true],
    ["['a', 'a'].toSet().size() == 1 && ['a', 'b'].removeAll(['a']) == ['b']", true],
    ["[{'a': 1, 'b': [2]}, {'a': 2}, null].removeAll([{'b': [2.0], 'a': 1.0}, null]) == [{'a': 2}]", true],
    ["['1', 'null', ['a,b']].hasAny([1, null, ['a', 'b']])", false],
    [
      "int('7') == 7 && int(2.7) == 2 && float('2.5') == 2.5 && string(2.0) == '2.0' && string(null) == 'null'",
      true,
    ],
    ['math.floor(2.7) == 2 && math.ceil(2.1) == 3 && math.round(2.5) == 3 && math.abs(-1) == 1', true],
    ["int('seven') == 7", 'fails'],
    [
      "{'a': 1, 'b': 2, 'd': 4}.diff({'b': 3, 'c': 3, 'd': 4}).affectedKeys() == ['a', 'b', 'c'].toSet()",
      true,
    ],
    ["{'a': 1, 'b': 2}.diff({'b': 3}).changedKeys().hasOnly(['b'])", true],

    ["resource.data.made + duration.value(1, 'd') > timestamp.date(2026, 3, 25)", true],
    ['resource.data.made.year() == 2026 && request.time > resource.data.made', true],
    ['resource.data.made == timestamp.value(resource.data.made.toMillis())', false],

    ['get(/databases/$(database)/documents/sheets/$(id)).data.count == 7', true],
    ['exists(/databases/(default)/documents/sheets/two)', false],
    ['get(/databases/(default)/documents/sheets/two).data.count == 7', 'fails'],
    ['get(/databases/(default)/documents/sheets/two) == null', 'fails'],
    ['getAfter(/databases/(default)/documents/sheets/two) != null', 'fails'],
    ["exists(/databases/(default)/documents/sheets/$('one/more/deep'))", 'fails'],
  ])('%s is %s', (expression, expected) => {
    expect(outcome(expression)).toBe(expected);
  });

  // Comparing the lists pair by pair could take 30,000 × 30,000 = 900 million steps. The time
  // limit of the test catches a `removeAll` that works in this way.
  it('the rules can compare two lists of 30,000 values without a timeout', () => {
    const dishes = (first: number): Value => ({
      arrayValue: {
        values: Array.from({ length: 30_000 }, (_, index) => ({
          mapValue: { fields: { id: { integerValue: `${first + index}` } } },
        })),
      },
    });
    const menu = (first: number) => stored('menus/one', { dishes: dishes(first) });
    // The list has the ids 0 to 29,999 before the change and 1 to 30,000 after it, so a single new
    // value is left.
    const rest = "[{'id': 30000}]";
    const guard = documentGuard(
      rulesWith(`match /menus/{id} { allow update: if
        request.resource.data.dishes.removeAll(resource.data.dishes) == ${rest}; }`),
    );
    // The condition sees `before` as `resource` and `after` as `request.resource`.
    const change = { path: 'menus/one', before: menu(0), after: menu(1) };
    expect(guard.write(null, change, () => undefined).allowed).toBe(true);
  });

  // Neither the requested document nor one that is looked up exists here, so `!exists(...)` is
  // true. The whole verdict is returned because the tests also check its counts.
  const verdictOf = (condition: string) =>
    documentGuard(rulesWith(`match /a/{id} { allow get: if ${condition}; }`)).read(
      null,
      'a/b',
      undefined,
      () => undefined,
    );

  it('the rules read at most ten documents per request, and count `get` and `exists` separately', () => {
    // Asks each question twice, to show that a repeated `exists` of the same document is not
    // counted again.
    const asks = (...names: string[]) => {
      const questions = names.map((name) => `!exists(/databases/x/documents/a/${name})`);
      return [...questions, ...questions].join(' && ');
    };
    // Four questions about two documents make two reads.
    expect(verdictOf(asks('0', '1'))).toMatchObject({ allowed: true, lookedUp: ['a/0', 'a/1'], reads: 2 });
    // Spreading the string gives ten names of one character, which is exactly the limit.
    const ten = asks(...'0123456789');
    expect(verdictOf(ten).allowed).toBe(true);
    expect(verdictOf(`${ten} && get(/databases/x/documents/a/0) == null`).allowed).toBe(false);
    // The `get` fails because its document is missing, and `||` goes on to the ten others, which
    // makes eleven reads. An ordinary failure would be rescued by `|| true`, but going above the
    // limit denies the whole request.
    expect(verdictOf(`get(/databases/x/documents/a/10) == 1 || !(${ten}) || true`).allowed).toBe(false);
  });

  it('the rules evaluate at most a thousand expressions in one request', () => {
    // Each value and each operator counts as one expression: 500 values have 499 operators between them.
    const values = (count: number) => Array(count).fill('true').join(' && ');
    // 500 values and 499 operators make 999, just within the limit. One more value adds an
    // operator too, which makes 1,001.
    expect(verdictOf(values(500))).toMatchObject({ allowed: true, expressions: 999 });
    expect(verdictOf(values(501)).allowed).toBe(false);
    // As with the reads, `|| true` does not rescue a condition that goes above the limit.
    expect(verdictOf(`${values(501)} || true`).allowed).toBe(false);
  });
});

describe('the access rules can use functions, and wildcards in paths', () => {
  // `isShop` uses the wildcard `shop` of the block around it. `r1` has two characters, which are
  // doubled to 4 and then to 8, so the rule allows room names of length two in shop `a`. `r12`
  // gives 12 and is denied.
  const guard = documentGuard(
    rulesWith(`
      function double(x) { let twice = x + x; return twice; }
      match /shops/{shop} {
        function isShop(name) { return shop == name; }
        match /rooms/{room} { allow get: if isShop('a') && double(double(room.size())) == 8; }
        match /logs/{log=**} { allow read; }
      }
      match /{any=**}/notes/{note} { allow read; }`),
  );
  const reads = (path: string) => guard.read(null, path, undefined, () => undefined).allowed;

  // `{room}` stands for one name, so a document below a room is not covered, but `{log=**}` also
  // covers deeper paths. `{any=**}` may stand for no name at all, which is why `notes/1` is
  // allowed. Where no rule matches, as for `shops/a`, reading is denied.
  it.each([
    ['shops/a/rooms/r1', true],
    ['shops/b/rooms/r1', false],
    ['shops/a/rooms/r12', false],
    ['shops/a/rooms/r1/beds/1', false],
    ['shops/a/logs/1', true],
    ['shops/a/logs/1/lines/2', true],
    ['notes/1', true],
    ['shops/a/notes/1', true],
    ['shops/a', false],
  ])('the rules allow reading %s: %s', (path, allowed) => {
    expect(reads(path)).toBe(allowed);
  });

  // Documents of a group can lie at any depth. `/{any=**}/notes/{note}` covers them all, but the
  // rule for `logs` covers those directly below a shop, so even the query inside `shops/a` is
  // denied.
  it('a collection group query is allowed only if a rule covers the group at any depth', () => {
    const query = (group: string, path = '') =>
      guard.query(null, { path, group, equal: new Map(), contains: new Map() }, () => undefined).allowed;
    expect([query('notes'), query('notes', 'shops/a'), query('logs'), query('logs', 'shops/a')]).toEqual([
      true,
      true,
      false,
      false,
    ]);
  });
});

// A query is judged before its documents are known, so a condition has to follow from the filters.
// `owner` is known to be 'me', which proves that it is not 'you' and that the field exists.
// Nothing is known of `other`, not even that it is missing, so the default in `get('other', 'me')`
// does not help. The same goes for the id and the number of fields.
it.each([
  ["resource.data.owner == 'me'", true],
  ["resource.data.owner != 'you' && resource.data.box.side == 2", true],
  ["resource.data['my.box'] == 1 && 'owner' in resource.data", true],
  ["resource.data.other != 'me'", false],
  ["resource.data.get('other', 'me') == 'me'", false],
  ['resource.data.box.top == 1', false],
  ['resource.data.size() > 0', false],
  ["resource.id != 'x'", false],
  ["id != 'x'", false],
  ['request.query.limit <= 10', true],
])('the rule %s allows a query by some fields: %s', (condition, allowed) => {
  const guard = documentGuard(rulesWith(`match /sheets/{id} { allow list: if ${condition}; }`));
  // The keys are field paths: `box.side` is a field inside a map, and the backquotes make `my.box`
  // a single name with a dot.
  const equal = new Map<string, Value>([
    ['owner', { stringValue: 'me' }],
    ['box.side', { integerValue: '2' }],
    ['`my.box`', { integerValue: '1' }],
  ]);
  const query = { path: 'sheets', equal, contains: new Map(), limit: 10 };
  expect(guard.query(null, query, () => undefined).allowed).toBe(allowed);
});

describe('a rules file with an error, or above a limit, is refused', () => {
  // Counts from zero: `names(8)` gives `v0` to `v7`, one parameter above the limit.
  const names = (count: number) => Array.from({ length: count }, (_, at) => `v${at}`).join(', ');
  /** Returns as many nested `match` blocks as `count` says. `rulesWith` adds another one around them. */
  const nested = (count: number) => `${'match /a {'.repeat(count)}${'}'.repeat(count)}`;

  it.each([
    ['match /a/{b} { allow get if true; }', 'line 4, column 30: ":" is missing'],
    ['match /a/{b} { allow look: if true; }', 'line 4, column 26: "look" cannot be allowed'],
    ['match /a/{b} { allow get: if isMissing(); }', 'line 4, column 34: there is no function isMissing'],
    ['match /a/{b} { allow get: if c == 1; }', 'line 4, column 34: nothing is called c here'],
    ['match /a/{b} { allow get: if b.siez() == 1; }', 'line 4, column 36: there is no method siez'],
    [
      'match /a/{b} { allow get: if b.matches(b); }',
      'line 4, column 36: the pattern of matches has to be written',
    ],
    [
      "match /a/{b} { allow get: if b.matches('('); }",
      'line 4, column 36: SyntaxError: Invalid regular expression',
    ],
    ['match /a/{b} { allow get: if b is text; }', 'line 4, column 39: there is no type text'],
    [
      'function f(a) { return a; } match /a/{b} { allow get: if f(); }',
      'line 4, column 62: f takes 1 values, not 0',
    ],
    ['function f() { return g(); } function g() { return f(); }', 'line 4, column 14: f calls itself'],
    ['match /a/{b} { allow get: if (b == 1; }', 'line 4, column 41: ")" is missing'],

    // Firebase refuses the following rules, so this server must refuse them as well.
    ['function f() { let is = 1; return is; }', 'line 4, column 24: "is" is a word of the language'],
    ['function f(was, in) { return was; }', 'line 4, column 21: "in" is a word of the language'],
    ['function match() { return 1; }', 'line 4, column 14: "match" is a word of the language'],
    ['match /a/{let} { allow get; }', 'line 4, column 15: "let" is a word of the language'],
    [
      'function f() { return 1; } function f(a) { return a; }',
      'line 4, column 41: there are two functions f',
    ],
    [`function f(${names(8)}) { return 1; }`, 'line 4, column 14: f takes more than 7 values'],
    [
      `function f() { ${'let a = 1; '.repeat(11)} return a; }`,
      'line 4, column 14: f has more than 10 variables',
    ],
    [
      `function f0() { return 1; } ${Array.from({ length: 20 }, (_, at) => `function f${at + 1}() { return f${at}(); }`).join('\n')}`,
      'line 23, column 10: f20 calls more than 20 deep',
    ],
    [nested(10), 'line 4, column 100: more than 10 matches lie in each other'],
    [`match ${'/a'.repeat(98)} { allow get; }`, 'line 4, column 10: the path has more than 100 names'],
    [`match ${'/{a}'.repeat(20)} { allow get; }`, 'line 4, column 10: the path has more than 20 wildcards'],
    ['match /{a=**}/b/{c=**} { allow get; }', 'line 4, column 27: the path has two wildcards of any depth'],
  ])('a rules file is refused: %s', (body, problem) => {
    // `toThrow` with a string accepts a message that contains it, so a row may give just the
    // beginning of the problem.
    expect(() => documentGuard(rulesWith(body))).toThrow(`firestore.rules, ${problem}`);
  });

  it('a rules file may have as many parameters, variables and nested matches as Firebase allows', () => {
    // Exactly at the limits: 7 parameters, 10 variables, and 9 nested matches inside the one from
    // `rulesWith`.
    const most = `function f(${names(7)}) { ${'let a = 1; '.repeat(10)} return a; } ${nested(9)}`;
    expect(() => documentGuard(rulesWith(most))).not.toThrow();
  });
});
