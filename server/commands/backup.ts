import { existsSync, mkdirSync, readdirSync, realpathSync, renameSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { CannotStart, endWithReason } from '../cannot-start';
import { DATABASE_FILE, deleteCompanions, openDatabase } from '../database';
import { copyDurably, syncFolder } from '../durable';
import { FILES_FOLDER, STORED_FILE_NAME } from '../files/store';
import { isInUse, reserveFolder } from '../installation';
import { checksumOf, readChecksums, writeChecksums } from './checksums';
import { type Content, checksumIfWhole, contentsOf } from './contents';
import { existingData } from './existing-data';

// `npm run backup -- folder`: copies all data into a folder, even while the server runs. Skips uploaded files of which
// the folder already has an intact copy.

process.on('uncaughtException', endWithReason);

const target = process.argv[3];
if (!target) throw new CannotStart('Where to? npm run backup -- /path/to/a/folder');
const folder = resolve(target);
const data = existingData();

const files = join(folder, FILES_FOLDER);
mkdirSync(files, { recursive: true, mode: 0o700 });
if (isInUse(folder) || realpathSync(folder) === realpathSync(data.folder))
  throw new CannotStart(`${folder} is where a server keeps its data. Choose another folder for the backup.`);
// Only one backup at a time may use the folder.
reserveFolder(folder, `Another backup is being written into ${folder}. Try again when it is done.`, 2000);
const database = join(folder, DATABASE_FILE);
const unfinished = join(folder, 'unfinished.sqlite');
const storedChecksums = readChecksums(folder);
const checksums = new Map<string, string[]>();

let wanted: Content[];
let missing: string[] = [];
let missingBefore: string[];
// If files are missing, users may just have deleted them. So copy the database again: the new copy no longer lists
// deleted files.
do {
  missingBefore = missing;
  wanted = snapshotDatabase();
  missing = await copyFiles(wanted);
} while (missing.some((path) => !missingBefore.includes(path)));
await syncFolder(files);

// If the following steps are interrupted, the folder still holds the old or the new backup, with valid checksums.
const before = existsSync(database)
  ? (storedChecksums.get(DATABASE_FILE) ?? [await checksumOf(database)])
  : [];
const now = [await checksumOf(unfinished)];
await writeChecksums(
  folder,
  new Map([...storedChecksums, ...checksums, [DATABASE_FILE, [...before, ...now]]]),
);
renameSync(unfinished, database);
await syncFolder(folder);
const names = new Set(wanted.map(({ name }) => name));
const whole = [...checksums].filter(([name]) => names.has(name));
await writeChecksums(folder, new Map([[DATABASE_FILE, now], ...whole]));
// Delete only files of the old backup: the user may keep others there.
for (const old of readdirSync(files))
  if (STORED_FILE_NAME.test(old) && !names.has(`${FILES_FOLDER}/${old}`)) rmSync(join(files, old));
if (missing.length > 0) {
  throw new CannotStart(
    `The backup in ${folder} is incomplete: ${missing.length} of ${wanted.length} files are missing or damaged in the data ` +
      `folder, such as ${missing[0]}. Everything else is in it.`,
  );
}
console.log(`Everything is in ${folder}: the database and ${wanted.length} files.`);

/** Takes a snapshot of the database, and returns the files that belong to it. */
function snapshotDatabase(): Content[] {
  rmSync(unfinished, { force: true });
  deleteCompanions(unfinished);
  const source = openDatabase(data.databaseFile);
  source.prepare('VACUUM INTO ?').run(unfinished);
  source.close();
  const copy = openDatabase(unfinished);
  const contents = contentsOf(copy);
  copy.pragma('journal_mode = DELETE');
  copy.close();
  return contents;
}

/**
 * Copies the files that the backup lacks. Returns the paths of those that are missing or damaged in the data folder.
 */
async function copyFiles(contents: Content[]): Promise<string[]> {
  const missing: string[] = [];
  for (const content of contents) {
    const { name, path } = content;
    if (checksums.has(name)) continue;
    const sum = (await checksumIfWhole(folder, content, storedChecksums)) ?? (await copy(content));
    if (sum) checksums.set(name, [sum]);
    else missing.push(path);
  }
  return missing;
}

async function copy(content: Content): Promise<string | undefined> {
  try {
    await copyDurably(join(data.folder, content.name), join(folder, content.name));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
  return checksumIfWhole(folder, content);
}
