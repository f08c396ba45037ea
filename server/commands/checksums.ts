import { createHash } from 'node:crypto';
import { createReadStream, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { join } from 'node:path';
import { PARTIAL_SUFFIX, sync, syncFolder } from '../durable';

/** Name of the file with the checksums of a backup, which `sha256sum --check` can read. */
const CHECKSUMS_FILE = 'SHA256SUMS';

/**
 * The checksums of a backup's files, by name. While the database is being replaced, both its old and its new checksum
 * are valid.
 */
export type Checksums = ReadonlyMap<string, readonly string[]>;

/** Returns an empty map for old backups, which have no checksums. */
export function readChecksums(folder: string): Checksums {
  const file = join(folder, CHECKSUMS_FILE);
  const noted = new Map<string, string[]>();
  for (const line of existsSync(file) ? readFileSync(file, 'utf8').split('\n') : []) {
    const [, sum, name] = /^(\w{64}) {2}(.+)$/.exec(line) ?? [];
    if (sum && name) noted.set(name, [...(noted.get(name) ?? []), sum]);
  }
  return noted;
}

export async function writeChecksums(folder: string, checksums: Checksums): Promise<void> {
  const file = join(folder, CHECKSUMS_FILE);
  const lines = Array.from(checksums, ([name, sums]) => sums.map((sum) => `${sum}  ${name}\n`)).flat();
  writeFileSync(file + PARTIAL_SUFFIX, lines.join(''));
  await sync(file + PARTIAL_SUFFIX, 'r+');
  await rename(file + PARTIAL_SUFFIX, file);
  await syncFolder(folder);
}

export async function checksumOf(file: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const piece of createReadStream(file)) hash.update(piece);
  return hash.digest('hex');
}
