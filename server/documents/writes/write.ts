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

/** What a write makes of a document. Refuses when the document is not as the write expects it. */
export function applyWrite(
  { path, expected, action }: Write,
  before: StoredDocument | undefined,
  time: Micros,
): { after?: StoredDocument; transformResults?: Value[] } {
  checkExpectation(expected, before);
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
  if (sizeOf(after) > LARGEST_DOCUMENT) {
    throw new Refusal('INVALID_ARGUMENT', `The document ${path} would be larger than 1 MiB.`);
  }
  return { after, ...(transformResults.length > 0 && { transformResults }) };
}

function parseExpectation(input: unknown): Write['expected'] {
  const { exists, updateTime } = asObject(input ?? {});
  if (exists !== undefined && typeof exists !== 'boolean')
    throw new Refusal('INVALID_ARGUMENT', 'Not a precondition.');
  return { exists, updateTime: updateTime === undefined ? undefined : microsOf(readTime(updateTime)) };
}

function checkExpectation(
  { exists, updateTime }: Write['expected'],
  before: StoredDocument | undefined,
): void {
  if (exists === true && !before) throw new Refusal('NOT_FOUND', 'No document to update.');
  if (exists === false && before)
    throw new Refusal('ALREADY_EXISTS', `The document exists already: ${before.path}`);
  if (updateTime !== undefined && before?.updateTime !== updateTime) {
    throw new Refusal('FAILED_PRECONDITION', 'The document has changed in the meantime.');
  }
}
