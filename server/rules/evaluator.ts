/*
 * Turns the syntax tree of the access rules into nested closures, so that names, patterns and
 * recursion are checked once, and a request only runs the closures. Callers extend a `Scope` with
 * `declareFunctions` or `declareVariables`, then `compile` expressions in it. The functions of one
 * compiler share two counters, for the places of variables and for the depth of calls. Mistakes in
 * the file raise a `RulesError` during compilation. Unsuitable values fail during evaluation,
 * where `||` and `&&` can still absorb the failure.
 */
import type { BuiltIn } from './functions';
import { callMethod, isMethod, withPattern } from './methods';
import { itemOf, operators, present, rangeOf } from './operators';
import type { Run } from './run';
import { type Expression, type FunctionDeclaration, type Place, RulesError } from './syntax';
import {
  expectFailure,
  fail,
  isNumber,
  isOfType,
  isTypeName,
  mapOf,
  Path,
  RuleMap,
  type RuleValue,
} from './values';

/** A compiled expression, which can be evaluated for any request. */
export type Evaluate = (run: Run) => RuleValue;

/** The variables and functions that are visible at one place of the rules file, without the built-in functions. */
export interface Scope {
  /** Index of each variable in `Run.variables`. */
  readonly variables: ReadonlyMap<string, number>;
  readonly functions: ReadonlyMap<string, RuleFunction>;
}

interface RuleFunction {
  /**
   * Known before the body is compiled, so a call with the wrong number of values is refused first.
   */
  parameters: number;
  /** Compiled when first needed, since functions may be declared in any order. */
  body: () => { parameters: number[]; evaluate: Evaluate; depth: number };
}

/** Maximum depth of nested function calls in the access rules. The cloud has the same limit. */
const MAX_CALL_DEPTH = 20;

/**
 * Compiles the expressions of one rules file to functions. Functions in the file cannot be recursive, so each variable
 * needs only one place in `Run.variables`.
 */
export function createCompiler(file: string, builtIn: ReadonlyMap<string, BuiltIn>) {
  // The next free place in `Run.variables`. It only grows, so variables with the same name in
  // different scopes never share a place.
  let variables = 0;
  /** How deep the calls are nested in the function that is being compiled. */
  let depth = 0;

  // Returns a new scope and leaves the given one unchanged. If `variables` is 3, the names `a` and
  // `b` get the places 3 and 4. A repeated name hides the earlier one, but closures compiled
  // before keep the old place.
  const declareVariables = (scope: Scope, names: string[]): Scope => ({
    ...scope,
    variables: new Map([...scope.variables, ...names.map((name) => [name, variables++] as const)]),
  });

  function declareFunctions(scope: Scope, declarations: FunctionDeclaration[]): Scope {
    const functions = new Map(scope.functions);
    // `inner` holds the very map that is filled below, so each body can call every function of its
    // block, while the outer scope does not see them.
    const inner = { ...scope, functions };
    for (const declaration of declarations)
      functions.set(declaration.name, prepareFunction(declaration, inner));
    // Needs the complete map, so it cannot move into the loop above. It also compiles functions
    // that nothing calls, to find their mistakes before any request.
    for (const { name } of declarations) functions.get(name)!.body();
    return inner;
  }

  function prepareFunction(declaration: FunctionDeclaration, outer: Scope): RuleFunction {
    let body: ReturnType<RuleFunction['body']> | undefined;
    let started = false;
    const prepare = () => {
      // A finished body is kept, so a second start means that the function was reached while its
      // own body was being compiled, directly or through others: `a` calls `b`, and `b` calls `a`.
      if (started) throw new RulesError(file, declaration.place, `${declaration.name} calls itself`);
      started = true;
      // This may run in the middle of compiling a caller, which uses the same counter. Its count
      // is set aside here and restored below.
      const depthBefore = depth;
      depth = 0;
      let scope = declareVariables(outer, declaration.parameters);
      const parameters = declaration.parameters.map((name) => scope.variables.get(name)!);
      // Each value is compiled before its own name is declared, so it sees the parameters and
      // earlier variables, but not itself.
      const steps = declaration.variables.map(({ name, value }) => {
        const evaluate = compile(value, scope);
        scope = declareVariables(scope, [name]);
        return { evaluate, variable: scope.variables.get(name)! };
      });
      const result = compile(declaration.result, scope);
      const evaluate: Evaluate = (run) => {
        // Runs at each call and in the written order. A variable that fails makes the call fail,
        // even if the result does not use it.
        for (const step of steps) run.variables[step.variable] = step.evaluate(run);
        return result(run);
      };
      // A function that calls no other has depth 1, and its caller has 2. Depth 20 is still
      // accepted, and 21 is refused.
      const own = depth + 1;
      depth = depthBefore;
      if (own > MAX_CALL_DEPTH) {
        throw new RulesError(
          file,
          declaration.place,
          `${declaration.name} calls more than ${MAX_CALL_DEPTH} deep`,
        );
      }
      return { parameters, evaluate: steps.length > 0 ? evaluate : result, depth: own };
    };
    return { parameters: declaration.parameters.length, body: () => (body ??= prepare()) };
  }

  // All nested expressions pass through here, so `run.count()` counts what is really evaluated:
  // for variables `a` and `b`, `a && b` with a false `a` counts two, the operation and `a`.
  function compile(expression: Expression, scope: Scope): Evaluate {
    const evaluate = evaluatorOf(expression, scope);
    return (run) => {
      run.count();
      return evaluate(run);
    };
  }

  // Parts are compiled here, outside the returned closures. Inside them, a mistake would appear
  // only during a request, and the work would be repeated each time.
  function evaluatorOf(expression: Expression, scope: Scope): Evaluate {
    const ready = (inner: Expression) => compile(inner, scope);

    switch (expression.kind) {
      case 'literal': {
        const { value } = expression;
        return () => value;
      }
      case 'list': {
        const items = expression.items.map(ready);
        return (run) => items.map((item) => item(run));
      }
      case 'map': {
        const entries = expression.entries.map(([name, value]) => [name, ready(value)] as const);
        // If a name is written twice, both values are evaluated and the last one counts.
        return (run) => mapOf(Object.fromEntries(entries.map(([name, value]) => [name, value(run)])));
      }
      case 'path': {
        const segments = expression.segments.map((segment) =>
          typeof segment === 'string' ? segment : ready(segment),
        );
        // One inserted value can add several segments: a path with the segments `a` and `b` adds
        // both, but the string `a/b` fails.
        return (run) =>
          new Path(
            segments.flatMap((segment) => (typeof segment === 'string' ? segment : segmentsOf(segment(run)))),
          );
      }
      case 'name':
        return variable(expression.name, expression.place, scope);
      case 'member': {
        const { name } = expression;
        const of = ready(expression.of);
        return (run) => {
          const holder = of(run);
          return holder instanceof RuleMap ? present(holder.get(name)) : fail();
        };
      }
      case 'index': {
        const of = ready(expression.of);
        const index = ready(expression.index);
        return (run) => itemOf(of(run), index(run));
      }
      case 'range': {
        const of = ready(expression.of);
        const from = ready(expression.from);
        const to = ready(expression.to);
        return (run) => rangeOf(of(run), from(run), to(run));
      }
      case 'call':
        return functionCall(expression.name, expression.values, expression.place, scope);
      case 'method':
        return methodCall(expression, scope);
      case 'not': {
        const of = ready(expression.of);
        return (run) => !asBoolean(of(run));
      }
      case 'negative': {
        const of = ready(expression.of);
        return (run) => {
          const value = of(run);
          return isNumber(value) ? -value : fail();
        };
      }
      case 'is': {
        const { type, place } = expression;
        if (!isTypeName(type)) throw new RulesError(file, place, `there is no type ${type}`);
        const of = ready(expression.of);
        return (run) => isOfType(of(run), type);
      }
      case 'operation': {
        const { operator } = expression;
        const left = ready(expression.left);
        const right = ready(expression.right);
        // These two receive closures instead of values, because they may skip the right side and
        // have to catch a failure of the left. The other operators need both values first.
        if (operator === '||') return logicalOperation(left, right, true);
        if (operator === '&&') return logicalOperation(left, right, false);
        const operate = operators[operator];
        return (run) => operate(left(run), right(run));
      }
      case 'choice': {
        const condition = ready(expression.condition);
        const yes = ready(expression.yes);
        const no = ready(expression.no);
        // Only the chosen side is evaluated, so the other one cannot make the expression fail.
        return (run) => (asBoolean(condition(run)) ? yes(run) : no(run));
      }
    }
  }

  function variable(name: string, place: Place, scope: Scope): Evaluate {
    const index = scope.variables.get(name);
    if (index === undefined) throw new RulesError(file, place, `nothing is called ${name} here`);
    return (run) => present(run.variables[index]);
  }

  function functionCall(name: string, values: Expression[], place: Place, scope: Scope): Evaluate {
    const given = values.map((value) => compile(value, scope));
    // The file's own functions are looked up first, so they hide built-in ones with the same name.
    const called = scope.functions.get(name);
    if (!called) {
      const call = builtIn.get(name);
      if (!call) throw new RulesError(file, place, `there is no function ${name}`);
      return (run) => call(run, ...given.map((value) => value(run)));
    }
    if (given.length !== called.parameters) {
      throw new RulesError(file, place, `${name} takes ${called.parameters} values, not ${given.length}`);
    }
    const { parameters, evaluate, depth: deep } = called.body();
    // Keeps the deepest call so far: after calls of functions with the depths 2 and 5, it is 5.
    // Built-in functions do not count.
    depth = Math.max(depth, deep);
    if (given.length === 0) return evaluate;
    return (run) => {
      // All values are computed before any is stored, since a value may call the same function. In
      // `f(1, f(2, 3))`, the inner call would otherwise replace the 1 with its own 2.
      const results = given.map((value) => value(run));
      for (let index = 0; index < results.length; index++) run.variables[parameters[index]!] = results[index];
      return evaluate(run);
    };
  }

  function methodCall({ of, name, values, place }: Expression & { kind: 'method' }, scope: Scope): Evaluate {
    // The names of some built-in functions contain a dot. They are tried first, because compiling
    // the part before the dot as a variable would throw if no variable has that name.
    if (of.kind === 'name' && builtIn.has(`${of.name}.${name}`)) {
      return functionCall(`${of.name}.${name}`, values, place, scope);
    }
    const self = compile(of, scope);
    const preparePattern = withPattern.get(name);
    if (preparePattern) {
      // The pattern is prepared once for all requests, which is why it must be a literal. Only the
      // values after it are evaluated for each request.
      const method = preparePattern(writtenPattern(name, values[0], place));
      const given = values.slice(1).map((value) => compile(value, scope));
      return (run) => {
        const text = self(run);
        return typeof text === 'string' ? method(text, ...given.map((value) => value(run))) : fail();
      };
    }
    if (!isMethod(name)) throw new RulesError(file, place, `there is no method ${name}`);
    const given = values.map((value) => compile(value, scope));
    return (run) => {
      const holder = self(run);
      const results = given.map((value) => value(run));
      return callMethod(holder, name, results);
    };
  }

  function writtenPattern(method: string, pattern: Expression | undefined, place: Place): string {
    // Also refuses a call without any values, where `pattern` is undefined.
    if (pattern?.kind !== 'literal' || typeof pattern.value !== 'string') {
      throw new RulesError(file, place, `the pattern of ${method} has to be written out here`);
    }
    try {
      // Only tests the syntax, and the object is dropped. The error is replaced by one that names
      // the place in the rules file.
      new RegExp(pattern.value);
    } catch (error) {
      throw new RulesError(file, place, String(error));
    }
    return pattern.value;
  }

  return { compile, declareVariables, declareFunctions };
}

/** Returns the value if it is a boolean, and fails otherwise. */
export const asBoolean = (value: RuleValue): boolean => (typeof value === 'boolean' ? value : fail());

/**
 * `||` and `&&`. `decisive` is true for `||` and false for `&&`: if either side has this value, it is the result,
 * even if the other side fails.
 */
function logicalOperation(left: Evaluate, right: Evaluate, decisive: boolean): Evaluate {
  return (run) => {
    let failed = false;
    try {
      if (asBoolean(left(run)) === decisive) return decisive;
    } catch (error) {
      expectFailure(error);
      // Only noted for now, since the right side may still decide the result.
      failed = true;
    }
    // Stands outside the `try`: the left side has not decided, so a failure here is the failure of
    // the whole operation.
    if (asBoolean(right(run)) === decisive) return decisive;
    // With `||`, a failed left side and a true right side give true, a failed one and false fail,
    // and two false sides give false.
    return failed ? fail() : !decisive;
  };
}

/** The segments that a value adds to a path. A string is a single segment, so it cannot contain a slash. */
function segmentsOf(value: RuleValue): readonly string[] {
  if (value instanceof Path) return value.segments;
  // An empty string fails as well, and so does a number: nothing is converted to text.
  return typeof value === 'string' && value !== '' && !value.includes('/') ? [value] : fail();
}
