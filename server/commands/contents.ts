import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from '../database';
import { FILES_FOLDER } from '../files/store';
import { type Checksums, checksumOf } from './checksums';

/** An uploaded file, as listed in a backup's database. */
export interface Content {
  /** The file's path in the application's file storage. */
  path: string;
  /** The file's name in the backup. */
  name: string;
  size: number;
}

export const contentsOf = (database: Database): Content[] =>
  database.prepare<[], Content>(`SELECT path, '${FILES_FOLDER}/' || content AS name, size FROM files`).all();

/** Returns a file's checksum if the backup holds it unchanged. Without a stored checksum, only the size is compared. */
export async function checksumIfWhole(
  folder: string,
  { name, size }: Content,
  checksums?: Checksums,
): Promise<string | undefined> {
  const file = join(folder, name);
  if (!existsSync(file) || statSync(file).size !== size) return undefined;
  const sum = await checksumOf(file);
  return checksums?.get(name)?.includes(sum) === false ? undefined : sum;
}
