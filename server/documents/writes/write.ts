import { Refusal } from '../../refusal';
import type { Fields, Micros, StoredDocument, Value } from '../model';
import { parseFieldPath, readField, withField } from '../values/field-paths';
import { documentPathOf } from '../values/names';
import { asArray, asObject, readFields } from '../values/parse-value';
import { sizeOf } from '../values/size';
import { microsOf, readTime } from '../values/times';
import { parseTransform, type Transform } from './transforms';

const LARGEST_DOCUMENT = 1024 * 1024;
const MOST_TRANSFORMS = 500;

/** One write of a commit, checked. */
export interface Write {
  path: string;
  expected: { exists?: boolean; updateTime?: Micros };
  action: Update | 'delete' | 'verify';
}

interface Update {
  fields: Fields;
  /** The fields to copy, or to remove where they have no value. Without a mask the document is replaced. */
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
  if (transforms.length > MOST_TRANSFORMS) {
    throw new Refusal('INVALID_ARGUMENT', `A write can have ${MOST_TRANSFORMS} transforms at most.`);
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

/** What a write makes of a document. */
export function applyWrite(
  { path, action }: Write,
  before: StoredDocument | undefined,
  time: Micros,
): { after?: StoredDocument; transformResults?: Value[] } {
  if (action === 'verify') return { after: before };
  if (action === 'delete') return {};

  let fields = action.mask ? (before?.fields ?? {}) : action.fields;
  for (const field of action.mask ?? []) fields = withField(fields, field, readField(action.fields, field));
  const transformResults = action.transforms.map(({ field, apply, isList }): Value => {
    const value = apply(readField(fields, field), time);
    fields = withField(fields, field, value);
    return isList ? { nullValue: null } : value;
  });

  const after = { path, fields, createTime: before?.createTime ?? time, updateTime: time };
  return { after, ...(transformResults.length > 0 && { transformResults }) };
}

/** What speaks against a write: the document is not as expected, or would become too large. */
export function objectionTo(
  { path, expected: { exists, updateTime } }: Write,
  before: StoredDocument | undefined,
  after: StoredDocument | undefined,
): Refusal | undefined {
  if (exists === true && !before) return new Refusal('NOT_FOUND', `No document to update: ${path}`);
  if (exists === false && before)
    return new Refusal('ALREADY_EXISTS', `The document exists already: ${path}`);
  if (updateTime !== undefined && before?.updateTime !== updateTime) {
    return new Refusal('FAILED_PRECONDITION', `The document has changed in the meantime: ${path}`);
  }
  if (after && after !== before && sizeOf(after) > LARGEST_DOCUMENT) {
    return new Refusal('INVALID_ARGUMENT', `The document would be larger than 1 MiB: ${path}`);
  }
  return undefined;
}

function parseExpectation(input: unknown): Write['expected'] {
  const { exists, updateTime } = asObject(input ?? {});
  if (exists !== undefined && typeof exists !== 'boolean')
    throw new Refusal('INVALID_ARGUMENT', 'Not a precondition.');
  return { exists, updateTime: updateTime === undefined ? undefined : microsOf(readTime(updateTime)) };
}
