import type { Fields, StoredDocument, Value } from '../model';

/** Size of a document as the real service counts it, in bytes. */
export const sizeOf = ({ path, fields }: StoredDocument): number => pathSize(path) + fieldsSize(fields) + 32;

/** Returns how many values a document contains, including those inside lists and maps. */
export function valuesIn(fields: Fields): number {
  let count = 0;
  for (const name in fields) count += valuesOf(fields[name]!);
  return count;
}

function valuesOf(value: Value): number {
  if ('arrayValue' in value)
    return (value.arrayValue.values ?? []).reduce((count, item) => count + valuesOf(item), 1);
  return 1 + ('mapValue' in value ? valuesIn(value.mapValue.fields ?? {}) : 0);
}

const textSize = (text: string): number => Buffer.byteLength(text) + 1;

const pathSize = (path: string): number => path.split('/').reduce((size, id) => size + textSize(id), 16);

/**
 * Size of the fields with everything inside them. Fields named in `uncounted` count only if their value exceeds 8
 * bytes.
 */
export function fieldsSize(fields: Fields, uncounted: readonly string[] = []): number {
  let size = 0;
  for (const name in fields) {
    const value = fields[name]!;
    const counts = !uncounted.includes(name) || valueSize(value) > 8;
    if (counts) size += textSize(name) + valueSize(value, uncounted);
  }
  return size;
}

function valueSize(value: Value, uncounted?: readonly string[]): number {
  if ('nullValue' in value || 'booleanValue' in value) return 1;
  if ('stringValue' in value) return textSize(value.stringValue);
  if ('bytesValue' in value) return Buffer.byteLength(value.bytesValue, 'base64');
  if ('referenceValue' in value) return pathSize(value.referenceValue);
  if ('geoPointValue' in value) return 16;
  if ('arrayValue' in value)
    return (value.arrayValue.values ?? []).reduce((size, item) => size + valueSize(item, uncounted), 0);
  if ('mapValue' in value) return fieldsSize(value.mapValue.fields ?? {}, uncounted);
  return 8;
}
