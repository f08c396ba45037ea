/*
 * Turns the text of a rules file into a tree of `Match` blocks with their functions and
 * conditions, by recursive descent and without a separate list of tokens. The inner functions of
 * `parseRules` share `position`, which moves forward as `scan` and `take` accept text. `wholeFile`
 * reads the frame, `block` and `innerMatch` call each other for nested matches, and `expression`
 * goes down through the precedence levels to single operands. The first problem throws a
 * `RulesError` with its line and column, so there is no partial result.
 */
import {
  type Allow,
  type Expression,
  type FunctionDeclaration,
  type Match,
  type Method,
  type Operator,
  type Place,
  RulesError,
  type Segment,
} from './syntax';

/**
 * The patterns are sticky (`y`): they match exactly at `lastIndex` and do not search further on.
 * This one also matches no characters, so it cannot fail.
 */
const WHITESPACE = /(?:\s+|\/\/[^\n]*|\/\*[\s\S]*?\*\/)*/y;
const NAME = /[A-Za-z_]\w*/y;
/**
 * Has no sign, since `prefixed` handles the minus. A dot needs a digit after it to belong to the
 * number.
 */
const NUMBER = /\d+(?:\.\d+)?/y;
const TEXT = /'(?:[^'\\\n]|\\.)*'|"(?:[^"\\\n]|\\.)*"/y;
/**
 * `(default)` is listed separately because parentheses otherwise end a name.
 */
const PATH_NAME = /\(default\)|[^\s/$(){}[\],;]+/y;

const METHODS = new Map<string, Method[]>([
  ['read', ['get', 'list']],
  ['write', ['create', 'update', 'delete']],
  ['get', ['get']],
  ['list', ['list']],
  ['create', ['create']],
  ['update', ['update']],
  ['delete', ['delete']],
]);

/** Lowest precedence first. Operators in the same line have the same precedence and are left-associative. */
const PRECEDENCE: (Operator | 'is')[][] = [
  ['||'],
  ['&&'],
  ['==', '!='],
  ['in', 'is'],
  ['<=', '>=', '<', '>'],
  ['+', '-'],
  ['*', '/', '%'],
];

/** Keywords and reserved words of the language, which cannot be used as names. */
const RESERVED = new Set(
  (
    'allow as break const continue else false for function if import in is let loop match namespace null package ' +
    'return service true var void while'
  ).split(' '),
);

// The cloud service refuses rules files above these limits. Without them, a file could work here and be refused there.
const MAX_PARAMETERS = 7;
const MAX_VARIABLES = 10;
/**
 * The limits on depth, length and wildcards include the blocks around a match, but the `service`
 * block adds nothing to them.
 */
const MAX_MATCH_DEPTH = 10;
const MAX_PATH_LENGTH = 100;
const MAX_WILDCARDS = 20;

/**
 * Other escaped characters stand for themselves, such as a quote after a backslash.
 */
const ESCAPES: Record<string, string> = { n: '\n', r: '\r', t: '\t' };

/** Parses a rules file for one service. `file` is only used in error messages. */
export function parseRules(source: string, file: string, service: string): Match {
  let position = 0;

  // Lines and columns count from 1. On the first line `lastIndexOf` gives -1, so offset 0 becomes
  // column 1 there too.
  function place(at = position): Place {
    const before = source.slice(0, at);
    return { line: before.split('\n').length, column: at - before.lastIndexOf('\n') };
  }

  function fail(problem: string, at?: number): never {
    throw new RulesError(file, place(at), problem);
  }

  /** Returns the text that matches the pattern at the present position, and moves past it. */
  function scan(pattern: RegExp): string | undefined {
    // The patterns are shared and keep their `lastIndex` from the last use, so it has to be set
    // before each match.
    pattern.lastIndex = position;
    const found = pattern.exec(source)?.[0];
    if (found !== undefined) position += found.length;
    return found;
  }

  function skipWhitespace() {
    scan(WHITESPACE);
  }

  /** If this symbol or word comes next, moves past it and returns true. */
  function take(token: string): boolean {
    // The whitespace stays skipped even if the token is not found. Errors therefore point at the
    // next symbol, and `operand` relies on this when it looks at `source[position]`.
    skipWhitespace();
    if (!source.startsWith(token, position)) return false;
    const end = position + token.length;
    // A word must end where the token ends, or `in` would match the beginning of `index`.
    if (/^\w/.test(token) && /\w/.test(source[end] ?? '')) return false;
    position = end;
    return true;
  }

  function expect(token: string) {
    if (!take(token)) fail(`"${token}" is missing`);
  }

  function name(what: string): string {
    skipWhitespace();
    return scan(NAME) ?? fail(`${what} is missing`);
  }

  /** Reads the name of something that the file declares, such as a function. Refuses reserved words. */
  function newName(what: string): string {
    skipWhitespace();
    // Taken after the whitespace and before the name, so the error points at the reserved word
    // itself.
    const start = position;
    const given = name(what);
    return RESERVED.has(given)
      ? fail(`"${given}" is a word of the language and cannot be a name`, start)
      : given;
  }

  // Returns undefined if no quoted text comes next, so callers can tell that from a text without
  // characters.
  function text(): string | undefined {
    skipWhitespace();
    return scan(TEXT)
      ?.slice(1, -1)
      .replace(/\\(.)/g, (_, letter: string) => ESCAPES[letter] ?? letter);
  }

  // Accepts an empty list and a comma after the last item: in `[1, 2,]` the second `take(end)`
  // ends the loop.
  function listUntil<T>(end: string, item: () => T): T[] {
    const items: T[] = [];
    while (!take(end)) {
      if (items.length > 0) {
        expect(',');
        if (take(end)) break;
      }
      items.push(item());
    }
    return items;
  }

  function wholeFile(): Match {
    expect('rules_version');
    expect('=');
    if (text() !== '2') fail("only rules_version = '2' is understood");
    take(';');
    expect('service');
    expect(service);
    const rules = block([], []);
    skipWhitespace();
    if (position < source.length) fail('nothing may follow the service');
    return rules;
  }

  function block(path: Segment[], above: Segment[][]): Match {
    const match: Match = { path, functions: [], allows: [], matches: [] };
    expect('{');
    while (!take('}')) {
      if (take('match')) match.matches.push(innerMatch([...above, path]));
      else if (take('allow')) match.allows.push(allow());
      else if (take('function')) {
        const declared = functionDeclaration();
        // The name alone decides, so functions with different numbers of parameters clash as well.
        // The error points at the second one.
        if (match.functions.some(({ name }) => name === declared.name)) {
          throw new RulesError(file, declared.place, `there are two functions ${declared.name}`);
        }
        match.functions.push(declared);
      } else fail('expected "match", "allow", "function" or "}"');
    }
    return match;
  }

  /** `above`: the paths of the blocks around this one, starting with the `service` block. */
  function innerMatch(above: Segment[][]): Match {
    // `start` lies directly after the word `match`, which is the place that the errors on limits
    // report.
    const start = position;
    const path = matchPath();
    // The limits apply to the full path from the service down: `/databases/{database}/documents`
    // already uses three names and one wildcard.
    const whole = [...above, path].flat();
    // `above` includes the service but not this match, so its length equals the number of nested
    // matches including this one.
    if (above.length > MAX_MATCH_DEPTH) fail(`more than ${MAX_MATCH_DEPTH} matches lie in each other`, start);
    if (whole.length > MAX_PATH_LENGTH) fail(`the path has more than ${MAX_PATH_LENGTH} names`, start);
    if (whole.filter((segment) => 'variable' in segment).length > MAX_WILDCARDS) {
      fail(`the path has more than ${MAX_WILDCARDS} wildcards`, start);
    }
    return block(path, above);
  }

  function matchPath(): Segment[] {
    const path: Segment[] = [];
    skipWhitespace();
    // Whitespace is not skipped between the segments, so the path ends at the first space, and the
    // `{` after it opens the block.
    while (scan(/\//y)) {
      if (scan(/\{/y)) {
        path.push({ variable: newName('The name of the wildcard'), rest: take('=**') });
        expect('}');
      } else path.push({ name: scan(PATH_NAME) ?? fail('a name is missing in the path') });
    }
    if (path.length === 0) fail('a path is missing');
    if (path.filter((segment) => 'variable' in segment && segment.rest).length > 1)
      fail('the path has two wildcards of any depth');
    return path;
  }

  function allow(): Allow {
    const methods: Method[] = [];
    do {
      const start = position;
      const word = name('What is allowed');
      // `start` is before the whitespace, so with one space after `allow` the word begins at
      // `start + 1`.
      methods.push(...(METHODS.get(word) ?? fail(`"${word}" cannot be allowed`, start + 1)));
    } while (take(','));
    // Without a condition, as in `allow read;`, access is granted unconditionally.
    if (take(';')) return { methods, condition: { kind: 'literal', value: true } };
    expect(':');
    expect('if');
    const condition = expression();
    expect(';');
    return { methods, condition };
  }

  function functionDeclaration(): FunctionDeclaration {
    skipWhitespace();
    const start = place();
    const called = newName('The name of the function');
    expect('(');
    const parameters = listUntil(')', () => newName('The name of the parameter'));
    if (parameters.length > MAX_PARAMETERS) {
      throw new RulesError(file, start, `${called} takes more than ${MAX_PARAMETERS} values`);
    }
    expect('{');
    const variables: FunctionDeclaration['variables'] = [];
    while (take('let')) {
      const variable = newName('The name of the variable');
      expect('=');
      variables.push({ name: variable, value: expression() });
      expect(';');
    }
    if (variables.length > MAX_VARIABLES) {
      throw new RulesError(file, start, `${called} has more than ${MAX_VARIABLES} variables`);
    }
    expect('return');
    const result = expression();
    take(';');
    expect('}');
    return { name: called, parameters, variables, result, place: start };
  }

  function expression(): Expression {
    const condition = operation(0);
    if (!take('?')) return condition;
    const yes = expression();
    expect(':');
    // Another choice after the colon belongs to this branch: `a ? b : c ? d : e` is read as `a ? b
    // : (c ? d : e)`.
    return { kind: 'choice', condition, yes, no: expression() };
  }

  // Each level reads its operands from the next higher one, so in `true || false && false` the
  // `&&` is grouped first. The loop puts the result back into `left`, which makes `7 - 2 - 1`
  // equal to `(7 - 2) - 1`.
  function operation(level: number): Expression {
    const operators = PRECEDENCE[level];
    if (!operators) return prefixed();
    let left = operation(level + 1);
    for (;;) {
      // The order within a level matters: `<=` is tried before `<`, which would otherwise match
      // and leave the `=` behind.
      const operator = operators.find(take);
      if (!operator) return left;
      // The right side of `is` is the bare name of a type and not an expression.
      if (operator === 'is') {
        skipWhitespace();
        left = { kind: 'is', of: left, place: place(), type: name('The name of the type') };
      } else left = { kind: 'operation', operator, left, right: operation(level + 1) };
    }
  }

  // A prefix applies to the operand with its members, calls and indexes, so `-a.b` negates `a.b`,
  // but `!a == b` compares `!a` with `b`.
  function prefixed(): Expression {
    if (take('!')) return { kind: 'not', of: prefixed() };
    if (take('-')) return { kind: 'negative', of: prefixed() };
    let value = operand();
    for (;;) {
      if (take('.')) {
        const start = place();
        const member = name('The name of the member');
        value = take('(')
          ? { kind: 'method', of: value, name: member, values: listUntil(')', expression), place: start }
          : { kind: 'member', of: value, name: member };
      } else if (take('[')) {
        // A colon after the first expression makes it a range, as in `tags[0:2]`, and otherwise it
        // is an index.
        const index = expression();
        value = take(':')
          ? { kind: 'range', of: value, from: index, to: expression() }
          : { kind: 'index', of: value, index };
        expect(']');
      } else return value;
    }
  }

  function operand(): Expression {
    if (take('(')) {
      const inner = expression();
      expect(')');
      return inner;
    }
    if (take('[')) return { kind: 'list', items: listUntil(']', expression) };
    if (take('{')) return { kind: 'map', entries: listUntil('}', mapEntry) };
    // A value is expected here, so a slash begins a path. Division is read in `operation`, after a
    // left operand.
    if (source[position] === '/') return path();
    const written = text();
    if (written !== undefined) return { kind: 'literal', value: written };
    const digits = scan(NUMBER);
    // The dot decides the type: `2` becomes a bigint and thus an `int`, `2.0` a number and thus a
    // `float`.
    if (digits) return { kind: 'literal', value: digits.includes('.') ? Number(digits) : BigInt(digits) };
    return word();
  }

  function mapEntry(): [string, Expression] {
    const key = text() ?? fail('a key in quotes is missing');
    expect(':');
    return [key, expression()];
  }

  // Plain names stay strings, while `$(...)` holds an expression whose value is known at
  // evaluation.
  function path(): Expression {
    const segments: (string | Expression)[] = [];
    while (scan(/\//y)) {
      if (scan(/\$\(/y)) {
        segments.push(expression());
        expect(')');
      } else segments.push(scan(PATH_NAME) ?? fail('a name is missing in the path'));
    }
    return { kind: 'path', segments };
  }

  // Comes last in `operand`, so anything that is no name ends in the error "A value is missing".
  // The constants are checked first and cannot be read as variables or functions.
  function word(): Expression {
    const start = place();
    const called = name('A value');
    if (called === 'null') return { kind: 'literal', value: null };
    if (called === 'true' || called === 'false') return { kind: 'literal', value: called === 'true' };
    if (take('(')) return { kind: 'call', name: called, values: listUntil(')', expression), place: start };
    return { kind: 'name', name: called, place: start };
  }

  return wholeFile();
}
