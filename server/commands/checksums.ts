import { createHash } from 'node:crypto';
import { createReadStream, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { join } from 'node:path';
import { PART, sync, syncFolder } from '../durable';

/** Beside a backup, in the form that `sha256sum --check` reads. */
const CHECKSUMS_FILE = 'SHA256SUMS';

/** The checksums of a backup's files by their names. While one file is replaced by another, both count as whole. */
export type Checksums = ReadonlyMap<string, readonly string[]>;

/** None for a backup from before there were any. */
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
  writeFileSync(file + PART, lines.join(''));
  await sync(file + PART, 'r+');
  await rename(file + PART, file);
  await syncFolder(folder);
}

export async function checksumOf(file: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const piece of createReadStream(file)) hash.update(piece);
  return hash.digest('hex');
}
