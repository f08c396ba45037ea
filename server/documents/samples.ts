import type { Fields, Guard, StoredDocument, Value, Verdict } from './model';
import { nameOf } from './values/names';

/** For tests: short forms of values, documents, queries and access rules. */

type Plain = null | boolean | number | string | Date | Plain[] | { [name: string]: Plain };

export function value(plain: Plain): Value {
  if (plain === null) return { nullValue: null };
  if (typeof plain === 'boolean') return { booleanValue: plain };
  if (typeof plain === 'string') return { stringValue: plain };
  if (Number.isNaN(plain)) return { doubleValue: 'NaN' };
  if (typeof plain === 'number')
    return Number.isInteger(plain) ? { integerValue: `${plain}` } : { doubleValue: plain };
  if (plain instanceof Date) return { timestampValue: plain.toISOString().replace('Z', '000Z') };
  if (Array.isArray(plain)) return { arrayValue: { values: plain.map(value) } };
  return { mapValue: { fields: fields(plain) } };
}

export const fields = (plain: { [name: string]: Plain }): Fields =>
  Object.fromEntries(Object.entries(plain).map(([name, content]) => [name, value(content)]));

export const document = (path: string, plain: { [name: string]: Plain } = {}): StoredDocument => ({
  path,
  fields: fields(plain),
  createTime: 1,
  updateTime: 1,
});

export const reference = (path: string): Value => ({ referenceValue: nameOf(path) });

export const verdict = (allowed: boolean, more: Partial<Verdict> = {}): Verdict => ({
  allowed,
  lookedUp: [],
  reads: 0,
  expressions: 0,
  ...more,
});

/** Rules that allow everything. */
export const openToAll: Guard = {
  read: () => verdict(true),
  query: () => verdict(true),
  write: () => verdict(true),
};

/** Parts of a query, as clients send them. */
export const where = (fieldPath: string, op: string, plain: Plain) => ({
  fieldFilter: { field: { fieldPath }, op, value: value(plain) },
});
export const is = (fieldPath: string, op: string) => ({ unaryFilter: { field: { fieldPath }, op } });
export const and = (...filters: object[]) => ({ compositeFilter: { op: 'AND', filters } });
export const or = (...filters: object[]) => ({ compositeFilter: { op: 'OR', filters } });
export const by = (fieldPath: string, direction: 'ASCENDING' | 'DESCENDING' = 'ASCENDING') => ({
  field: { fieldPath },
  direction,
});
