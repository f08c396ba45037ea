import { CannotStart } from '../cannot-start';

/** Position in a rules file, counted from 1. */
export interface Place {
  line: number;
  column: number;
}

export type Method = 'get' | 'list' | 'create' | 'update' | 'delete';

export type Operator =
  '||' | '&&' | '==' | '!=' | 'in' | '<=' | '>=' | '<' | '>' | '+' | '-' | '*' | '/' | '%';

export type Expression =
  | { kind: 'literal'; value: null | boolean | bigint | number | string }
  | { kind: 'list'; items: Expression[] }
  | { kind: 'map'; entries: [name: string, value: Expression][] }
  | { kind: 'path'; segments: (string | Expression)[] }
  | { kind: 'name'; name: string; place: Place }
  | { kind: 'member'; of: Expression; name: string }
  | { kind: 'index'; of: Expression; index: Expression }
  | { kind: 'range'; of: Expression; from: Expression; to: Expression }
  | { kind: 'call'; name: string; values: Expression[]; place: Place }
  | { kind: 'method'; of: Expression; name: string; values: Expression[]; place: Place }
  | { kind: 'not'; of: Expression }
  | { kind: 'negative'; of: Expression }
  | { kind: 'is'; of: Expression; type: string; place: Place }
  | { kind: 'operation'; operator: Operator; left: Expression; right: Expression }
  | { kind: 'choice'; condition: Expression; yes: Expression; no: Expression };

export interface FunctionDeclaration {
  name: string;
  parameters: string[];
  variables: { name: string; value: Expression }[];
  result: Expression;
  place: Place;
}

/** Part of a match path: a fixed name, `{one}` for any name, or `{rest=**}` for any number of names. */
export type Segment = { name: string } | { variable: string; rest: boolean };

export interface Allow {
  methods: Method[];
  condition: Expression;
}

/** A `match` block. The `service` block is one without a path. */
export interface Match {
  path: Segment[];
  functions: FunctionDeclaration[];
  allows: Allow[];
  matches: Match[];
}

/** An invalid rules file, with which the server does not start. */
export class RulesError extends CannotStart {
  constructor(file: string, place: Place, problem: string) {
    super(`${file}, line ${place.line}, column ${place.column}: ${problem}`);
  }
}
