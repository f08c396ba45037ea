import { Refusal, shown } from '../../refusal';
import type { Fields, Value } from '../model';
import { isReserved } from './names';

/** Maximum number of names in a field path: 20 nested maps, and the field in the innermost one. */
const MAX_FIELD_DEPTH = 21;
const MAX_FIELD_NAME_SIZE = 1500;

/** Parses a field path: dotted names, unusual ones in backquotes. */
export function parseFieldPath(text: unknown): string[] {
  if (typeof text === 'string' && !text.includes('`')) {
    const plain = text.split('.', MAX_FIELD_DEPTH + 1);
    if (plain.length <= MAX_FIELD_DEPTH) return plain.map(validFieldName);
  }
  const names: string[] = [];
  const part = /(?:`([^`\\]*(?:\\.[^`\\]*)*)`|([^.`]+))(\.|$)/suy;
  if (typeof text === 'string') {
    for (let found = part.exec(text); found && names.length < MAX_FIELD_DEPTH; found = part.exec(text)) {
      names.push(validFieldName(found[1]?.replace(/\\(.)/gsu, '$1') ?? found[2]!));
      if (found[3] === '') return names;
    }
  }
  throw new Refusal('INVALID_ARGUMENT', `Not a field path: ${shown(text)}`);
}

/** Throws if a name is invalid. */
export function validFieldName(name: string): string {
  const isShort = name.length < MAX_FIELD_NAME_SIZE / 3 || Buffer.byteLength(name) <= MAX_FIELD_NAME_SIZE;
  if (name !== '' && !isReserved(name) && isShort) return name;
  throw new Refusal('INVALID_ARGUMENT', `Not a valid field name: ${shown(name)}`);
}

export function formatFieldPath(names: readonly string[]): string {
  return names
    .map((name) => (/^[a-z_]\w*$/i.test(name) ? name : `\`${name.replace(/[\\`]/g, '\\$&')}\``))
    .join('.');
}

export function readField(fields: Fields, path: readonly string[]): Value | undefined {
  let value: Value | undefined = { mapValue: { fields } };
  for (const name of path) {
    const inside: Fields | undefined = value && 'mapValue' in value ? value.mapValue.fields : undefined;
    value = inside && Object.hasOwn(inside, name) ? inside[name] : undefined;
  }
  return value;
}

/**
 * Copies a document's fields so that single ones can be changed. Each map inside is copied only once, on its first
 * change: a document can be large, and a write can change thousands of its fields.
 */
export function copyToChange(original: Fields) {
  const copies = new Set<Fields>();
  const copyOf = (fields: Fields): Fields => {
    if (copies.has(fields)) return fields;
    const copy = { ...fields };
    copies.add(copy);
    return copy;
  };
  const fields = copyOf(original);

  return {
    fields,
    /** Sets a field, and creates missing maps around it. Without a value, it removes the field. */
    set(path: readonly string[], value: Value | undefined): void {
      let around = fields;
      for (const name of path.slice(0, -1)) {
        const present = readField(around, [name]);
        const inside = present && 'mapValue' in present ? present.mapValue.fields : undefined;
        if (!inside && !value) return;
        const copy = copyOf(inside ?? {});
        around[name] = { mapValue: { fields: copy } };
        around = copy;
      }
      if (value) around[path.at(-1)!] = value;
      else delete around[path.at(-1)!];
    },
  };
}
