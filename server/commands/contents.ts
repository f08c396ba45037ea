import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from '../database';
import { FILES_FOLDER } from '../files/store';
import { type Checksums, checksumOf } from './checksums';

/** An uploaded file, as the database of a backup knows it. */
export interface Content {
  /** Under which name the pages know it. */
  path: string;
  /** Its name in the backup. */
  name: string;
  size: number;
}

export const contentsOf = (database: Database): Content[] =>
  database.prepare<[], Content>(`SELECT path, '${FILES_FOLDER}/' || content AS name, size FROM files`).all();

/** The checksum of a file in a backup, if it is there as it was saved. Of one without a noted sum only the size is known. */
export async function checksumIfWhole(
  folder: string,
  { name, size }: Content,
  noted?: Checksums,
): Promise<string | undefined> {
  const file = join(folder, name);
  if (!existsSync(file) || statSync(file).size !== size) return undefined;
  const sum = await checksumOf(file);
  return noted?.get(name)?.includes(sum) === false ? undefined : sum;
}
