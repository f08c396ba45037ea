import type { Value } from '../model';

// Which tables a store has, by its plan of the rooms.

const MOST_TABLES = 500;

/** A name, which may have been stored as a number. */
export function nameIn(value: Value | undefined): string {
  const [name] = Object.values(value ?? {});
  return typeof name === 'string' || typeof name === 'number' ? `${name}` : '';
}

export const tableName = (room?: Value, table?: Value) => `${nameIn(room)}|${nameIn(table)}`;

/** All tables, as `tableName` has them. Older rooms hold the number of theirs, which are named from 1 on. */
export function tablesIn(rooms: Value | undefined): Set<string> {
  const tables = new Set<string>();
  for (const room of itemsOf(rooms)) {
    const { nome, tavoli } = 'mapValue' in room ? (room.mapValue.fields ?? {}) : {};
    const count = Math.min(Number(nameIn(tavoli)), MOST_TABLES);
    for (let table = 1; table <= count; table++) tables.add(tableName(nome, { integerValue: table }));
    for (const table of itemsOf(tavoli)) tables.add(tableName(nome, table));
  }
  return tables;
}

/** Older lists may be stored as maps. */
function itemsOf(value: Value | undefined): Value[] {
  if (!value) return [];
  if ('arrayValue' in value) return value.arrayValue.values ?? [];
  return 'mapValue' in value ? Object.values(value.mapValue.fields ?? {}) : [];
}
