import type { Fields, StoredDocument } from '../model';

export interface DocumentRow {
  id: number;
  collection: number;
  path: string;
  fields: string;
  created: number;
  updated: number;
}

/** The fields are only parsed when they are read: many documents are just passed on as text. */
export function toDocument({ path, fields: text, created, updated }: DocumentRow): StoredDocument {
  let fields: Fields | undefined;
  return {
    path,
    text,
    createTime: created,
    updateTime: updated,
    get fields() {
      fields ??= JSON.parse(text) as Fields;
      return fields;
    },
  };
}
