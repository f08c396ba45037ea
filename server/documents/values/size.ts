import type { Fields, StoredDocument, Value } from '../model';

/** The size of a document as the real service counts it, in bytes. */
export const sizeOf = ({ path, fields }: StoredDocument): number => pathSize(path) + fieldsSize(fields) + 32;

const textSize = (text: string): number => Buffer.byteLength(text) + 1;

const pathSize = (path: string): number => path.split('/').reduce((size, id) => size + textSize(id), 16);

const fieldsSize = (fields: Fields): number =>
  Object.entries(fields).reduce((size, [name, value]) => size + textSize(name) + valueSize(value), 0);

function valueSize(value: Value): number {
  if ('nullValue' in value || 'booleanValue' in value) return 1;
  if ('stringValue' in value) return textSize(value.stringValue);
  if ('bytesValue' in value) return Buffer.byteLength(value.bytesValue, 'base64');
  if ('referenceValue' in value) return pathSize(value.referenceValue);
  if ('geoPointValue' in value) return 16;
  if ('arrayValue' in value)
    return (value.arrayValue.values ?? []).reduce((size, item) => size + valueSize(item), 0);
  if ('mapValue' in value) return fieldsSize(value.mapValue.fields ?? {});
  return 8;
}
