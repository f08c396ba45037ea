import type { Lookup, Verdict } from '../documents/model';
import { asBoolean, createCompiler, type Evaluate, type Scope } from './evaluator';
import type { BuiltIn } from './functions';
import { parseRules } from './parser';
import { LIMIT_EXCEEDED, Run } from './run';
import type { Match, Method } from './syntax';
import { expectFailure, Path, type RuleValue } from './values';

/** In a requested path: stands for one name of a collection or document that the query leaves open. */
export const ANY_NAME = Symbol('any name');
/** In a requested path: any number of names that the query does not specify. */
export const ANY_DEPTH = Symbol('any depth');

export type RequestedPath = readonly (string | typeof ANY_NAME | typeof ANY_DEPTH)[];

/** A compiled `match` block. Requested paths are compared with it. */
interface Gate {
  path: ({ name: string } | { variable: number; rest: boolean })[];
  allows: { methods: ReadonlySet<Method>; condition: Evaluate }[];
  gates: Gate[];
}

/** The variables that every rule can use. */
interface Known {
  request: RuleValue;
  resource: RuleValue;
}

/** Applies one rules file to one request. */
export type Ruleset = (
  method: Method,
  path: RequestedPath,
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
    const allowed = isWithinLimits(() => isAllowed(rules, 0, path, 0, method, run));
    return { allowed, lookedUp: run.lookedUp, reads: run.reads, expressions: run.expressions };
  };
}

/** Whether the rules allow a request without exceeding its cost limits. */
function isWithinLimits(allows: () => boolean): boolean {
  try {
    return allows();
  } catch (error) {
    if (error !== LIMIT_EXCEEDED) throw error;
    return false;
  }
}

/**
 * Whether this `match` block or one inside it allows the request. The comparison continues at index `step` of the
 * block's own path, and at index `position` of the requested path.
 */
function isAllowed(
  gate: Gate,
  step: number,
  requested: RequestedPath,
  position: number,
  method: Method,
  run: Run,
): boolean {
  const expected = gate.path[step];
  if (!expected) {
    return (
      (position === requested.length &&
        gate.allows.some((allow) => allow.methods.has(method) && holds(allow.condition, run))) ||
      gate.gates.some((inner) => isAllowed(inner, 0, requested, position, method, run))
    );
  }
  if ('variable' in expected && expected.rest) {
    for (let end = position; end <= requested.length; end++) {
      run.variables[expected.variable] = pathOf(requested.slice(position, end));
      if (isAllowed(gate, step + 1, requested, end, method, run)) return true;
    }
    return false;
  }
  const name = requested[position];
  if (name === undefined || name === ANY_DEPTH) return false;
  if ('name' in expected) {
    if (name !== expected.name) return false;
  } else run.variables[expected.variable] = name === ANY_NAME ? undefined : name;
  return isAllowed(gate, step + 1, requested, position + 1, method, run);
}

const pathOf = (names: RequestedPath) =>
  names.every((name) => typeof name === 'string') ? new Path(names) : undefined;

function holds(condition: Evaluate, run: Run): boolean {
  try {
    return asBoolean(condition(run));
  } catch (error) {
    expectFailure(error);
    return false;
  }
}
