import { Refusal, shown } from '../../refusal';
import type { Fields, Value } from '../model';
import { isReserved } from './names';

/** A field inside as many maps as can be nested. */
const DEEPEST_FIELD = 21;
const LONGEST_FIELD_NAME = 1500;

/** Reads a field path as the wire has it: dotted, unusual names in backquotes. */
export function parseFieldPath(text: unknown): string[] {
  if (typeof text === 'string' && !text.includes('`')) {
    const plain = text.split('.', DEEPEST_FIELD + 1);
    if (plain.length <= DEEPEST_FIELD) return plain.map(fieldName);
  }
  const names: string[] = [];
  const part = /(?:`([^`\\]*(?:\\.[^`\\]*)*)`|([^.`]+))(\.|$)/suy;
  if (typeof text === 'string') {
    for (let found = part.exec(text); found && names.length < DEEPEST_FIELD; found = part.exec(text)) {
      names.push(fieldName(found[1]?.replace(/\\(.)/gsu, '$1') ?? found[2]!));
      if (found[3] === '') return names;
    }
  }
  throw new Refusal('INVALID_ARGUMENT', `Not a field path: ${shown(text)}`);
}

/** A name that a field may have. */
export function fieldName(name: string): string {
  const isShort = name.length < LONGEST_FIELD_NAME / 3 || Buffer.byteLength(name) <= LONGEST_FIELD_NAME;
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
 * A copy of a document's fields in which single ones can be changed. The maps inside are copied only when something in
 * them changes, and only once: a document can be large, and a write can change thousands of its fields.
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
    /** Sets a field, and the maps around it where they are missing; without a value it removes the field. */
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
