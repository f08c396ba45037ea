import { isDeepStrictEqual } from 'node:util';
import { Refusal } from '../../refusal';
import type { Fields, Micros, StoredDocument, Value } from '../model';
import { copyToChange, parseFieldPath, readField } from '../values/field-paths';
import { documentPathOf } from '../values/names';
import { asArray, asObject, readFields } from '../values/parse-value';
import { fieldsSize, sizeOf, valuesIn } from '../values/size';
import { microsOf, readTime } from '../values/times';
import { parseTransform, type Transform } from './transforms';

const MAX_DOCUMENT_SIZE = 1024 * 1024;
/**
 * Limit for documents written by callers without a role, in bytes, since many devices load them. If a menu is larger
 * already, only its stock fields may grow.
 */
const MAX_STRANGER_DOCUMENT_SIZE = 64 * 1024;
const STOCK_FIELDS = ['scorta_limite', 'esaurito'];
/** How many values a document may have: the real service cannot index more. */
const MAX_VALUES = 40_000;
const MAX_TRANSFORMS = 500;

/** A validated write of a commit. */
export interface Write {
  path: string;
  expected: { exists?: boolean; updateTime?: Micros };
  action: Update | 'delete' | 'verify';
}

interface Update {
  fields: Fields;
  /**
   * The paths of the fields that the write changes. A field without a new value is removed. Without a mask, the write
   * replaces the whole document.
   */
  mask?: string[][];
  transforms: Transform[];
}

export function parseWrite(input: unknown): Write {
  const { update, updateMask, updateTransforms, delete: deleted, verify, currentDocument } = asObject(input);
  const expected = parseExpectation(currentDocument);
  if (deleted !== undefined) return { path: documentPathOf(deleted), expected, action: 'delete' };
  if (verify !== undefined) return { path: documentPathOf(verify), expected, action: 'verify' };

  const { name, fields } = asObject(update);
  const transforms = asArray(updateTransforms);
  if (transforms.length > MAX_TRANSFORMS) {
    throw new Refusal('INVALID_ARGUMENT', `A write can have ${MAX_TRANSFORMS} transforms at most.`);
  }
  return {
    path: documentPathOf(name),
    expected,
    action: {
      fields: readFields(fields),
      mask:
        updateMask === undefined ? undefined : asArray(asObject(updateMask).fieldPaths).map(parseFieldPath),
      transforms: transforms.map(parseTransform),
    },
  };
}

/**
 * Estimates the server's work for a write, in bytes. For each change of a list, the server goes through the whole
 * document once more.
 */
export function workOf({ action }: Write, before: StoredDocument | undefined): number {
  const present = workIn(before?.fields ?? {});
  if (typeof action !== 'object') return present;
  const changesOfLists = action.transforms.filter(({ isList }) => isList).length;
  return (present + workIn(action.fields)) * (1 + changesOfLists);
}

const BYTES_PER_VALUE = 250;

const workIn = (fields: Fields): number => fieldsSize(fields) + valuesIn(fields) * BYTES_PER_VALUE;

/**
 * Returns the document after a write. `time` is the logical time of the commit, `now` the real time. If nothing
 * changes, returns the same object, so that pages need not read it again.
 */
export function applyWrite(
  { path, action }: Write,
  before: StoredDocument | undefined,
  time: Micros,
  now: Micros,
): { after?: StoredDocument; transformResults?: Value[] } {
  if (action === 'verify') return { after: before };
  if (action === 'delete') return {};

  const { fields, set } = copyToChange(action.mask ? (before?.fields ?? {}) : action.fields);
  for (const field of action.mask ?? []) set(field, readField(action.fields, field));
  const transformResults = action.transforms.map(({ field, apply, isList }): Value => {
    const value = apply(readField(fields, field), now);
    set(field, value);
    return isList ? { nullValue: null } : value;
  });

  const after =
    before && isDeepStrictEqual(fields, before.fields)
      ? before
      : { path, fields, createTime: before?.createTime ?? time, updateTime: time };
  return { after, ...(transformResults.length > 0 && { transformResults }) };
}

/**
 * Returns the reason why a write must fail, if there is one: an unmet precondition, or a document that is too large or
 * has too many values. `isGone` is true if the same commit has deleted the document.
 */
export function objectionTo(
  { path, expected: { exists, updateTime } }: Write,
  before: StoredDocument | undefined,
  after: StoredDocument | undefined,
  isOfStranger: boolean,
  isGone: boolean,
): Refusal | undefined {
  if (exists === true && isGone)
    return new Refusal('INVALID_ARGUMENT', `The same commit deletes and updates: ${path}`);
  if (exists === true && !before) return new Refusal('NOT_FOUND', `No document to update: ${path}`);
  if (exists === false && before)
    return new Refusal('ALREADY_EXISTS', `The document exists already: ${path}`);
  if (updateTime !== undefined && before?.updateTime !== updateTime) {
    return new Refusal('FAILED_PRECONDITION', `The document has changed in the meantime: ${path}`);
  }
  const size = after && after !== before ? sizeOf(after) : 0;
  if (size > MAX_DOCUMENT_SIZE) {
    return new Refusal('INVALID_ARGUMENT', `The document would be larger than 1 MiB: ${path}`);
  }
  if (isOfStranger && size > MAX_STRANGER_DOCUMENT_SIZE) {
    const isLargeAlready = before && sizeOf(before) >= MAX_STRANGER_DOCUMENT_SIZE;
    if (!isLargeAlready || fieldsSize(after!.fields, STOCK_FIELDS) > fieldsSize(before.fields, STOCK_FIELDS))
      return new Refusal('INVALID_ARGUMENT', `Without a role, nobody writes so large a document: ${path}`);
  }
  if (after && after !== before && valuesIn(after.fields) > MAX_VALUES) {
    return new Refusal('INVALID_ARGUMENT', `The document would hold more than ${MAX_VALUES} values: ${path}`);
  }
  return undefined;
}

function parseExpectation(input: unknown): Write['expected'] {
  const { exists, updateTime } = asObject(input ?? {});
  if (exists !== undefined && typeof exists !== 'boolean')
    throw new Refusal('INVALID_ARGUMENT', 'Not a precondition.');
  return { exists, updateTime: updateTime === undefined ? undefined : microsOf(readTime(updateTime)) };
}
