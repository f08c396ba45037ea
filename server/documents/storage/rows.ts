import type { Fields, StoredDocument } from '../model';

export interface DocumentRow {
  id: number;
  collection: number;
  path: string;
  fields: string;
  created: number;
  updated: number;
}

/** Many documents only travel on as the text that they are: the fields are read when somebody asks for them. */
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
