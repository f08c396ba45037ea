import type { Lookup, Verdict } from '../documents/model';
import { createCompiler, type Evaluate, type Scope, truth } from './evaluator';
import type { BuiltIn } from './functions';
import { parseRules } from './parser';
import { Run, TOO_DEAR } from './run';
import type { Match, Method } from './syntax';
import { expectFailure, Path, type RuleValue } from './values';

/** In a path that is asked for: one name that a query leaves open. */
export const ANY_NAME = Symbol('any name');
/** In a path that is asked for: whatever lies between, at any depth. */
export const ANY_DEPTH = Symbol('any depth');

export type AskedPath = readonly (string | typeof ANY_NAME | typeof ANY_DEPTH)[];

/** A `match` of the rules file, ready to be held against paths. */
interface Gate {
  path: ({ name: string } | { variable: number; rest: boolean })[];
  allows: { methods: ReadonlySet<Method>; condition: Evaluate }[];
  gates: Gate[];
}

/** What every rule can see of a request, under these names. */
interface Known {
  request: RuleValue;
  resource: RuleValue;
}

/** Applies one rules file to one request. */
export type Ruleset = (
  method: Method,
  path: AskedPath,
  known: Known,
  lookup: Lookup,
  lookupAfter?: Lookup,
) => Verdict;

export function readRules(
  source: string,
  { file, service }: { file: string; service: string },
  builtIn: ReadonlyMap<string, BuiltIn>,
): Ruleset {
  const compiler = createCompiler(file, builtIn);

  function prepare(match: Match, outer: Scope): Gate {
    const wildcards = match.path.flatMap((segment) => ('variable' in segment ? [segment.variable] : []));
    const scope = compiler.declareFunctions(compiler.declareVariables(outer, wildcards), match.functions);
    return {
      path: match.path.map((segment) =>
        'name' in segment
          ? segment
          : { variable: scope.variables.get(segment.variable)!, rest: segment.rest },
      ),
      allows: match.allows.map(({ methods, condition }) => ({
        methods: new Set(methods),
        condition: compiler.compile(condition, scope),
      })),
      gates: match.matches.map((inner) => prepare(inner, scope)),
    };
  }

  const nothing: Scope = { variables: new Map(), functions: new Map() };
  const everywhere = compiler.declareVariables(nothing, ['request', 'resource']);
  const rules = prepare(parseRules(source, file, service), everywhere);

  return (method, path, { request, resource }, lookup, lookupAfter) => {
    const run = new Run(lookup, lookupAfter);
    run.variables.push(request, resource);
    const allowed = isAffordable(() => passes(rules, 0, path, 0, method, run));
    return { allowed, lookedUp: run.lookedUp, reads: run.reads, expressions: run.expressions };
  };
}

/** Whether the rules allow it, at a cost that a request may have. */
function isAffordable(allows: () => boolean): boolean {
  try {
    return allows();
  } catch (error) {
    if (error !== TOO_DEAR) throw error;
    return false;
  }
}

/** Whether a rule at or behind this gate allows it, once the gate's path has been held against the asked one. */
function passes(gate: Gate, step: number, asked: AskedPath, at: number, method: Method, run: Run): boolean {
  const expected = gate.path[step];
  if (!expected) {
    return (
      (at === asked.length &&
        gate.allows.some((allow) => allow.methods.has(method) && holds(allow.condition, run))) ||
      gate.gates.some((inner) => passes(inner, 0, asked, at, method, run))
    );
  }
  if ('variable' in expected && expected.rest) {
    for (let end = at; end <= asked.length; end++) {
      run.variables[expected.variable] = pathOf(asked.slice(at, end));
      if (passes(gate, step + 1, asked, end, method, run)) return true;
    }
    return false;
  }
  const name = asked[at];
  if (name === undefined || name === ANY_DEPTH) return false;
  if ('name' in expected) {
    if (name !== expected.name) return false;
  } else run.variables[expected.variable] = name === ANY_NAME ? undefined : name;
  return passes(gate, step + 1, asked, at + 1, method, run);
}

const pathOf = (names: AskedPath) =>
  names.every((name) => typeof name === 'string') ? new Path(names) : undefined;

function holds(condition: Evaluate, run: Run): boolean {
  try {
    return truth(condition(run));
  } catch (error) {
    expectFailure(error);
    return false;
  }
}
