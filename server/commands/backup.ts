import { existsSync, mkdirSync, readdirSync, realpathSync, renameSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { CannotStart, endWithReason } from '../cannot-start';
import { clearBeside, DATABASE_FILE, openDatabase } from '../database';
import { copyDurably, syncFolder } from '../durable';
import { FILES_FOLDER, NAME_OF_CONTENT } from '../files/store';
import { isInUse, takeFolder } from '../installation';
import { checksumOf, readChecksums, writeChecksums } from './checksums';
import { type Content, checksumIfWhole, contentsOf } from './contents';
import { existingData } from './existing-data';

// `npm run backup -- folder`: copies everything, while the server goes on working. The same folder can be used again
// and again: then only files are copied that are new, or whose copy is no longer whole.

process.on('uncaughtException', endWithReason);

const target = process.argv[3];
if (!target) throw new CannotStart('Where to? npm run backup -- /path/to/a/folder');
const folder = resolve(target);
const data = existingData();

const files = join(folder, FILES_FOLDER);
mkdirSync(files, { recursive: true, mode: 0o700 });
if (isInUse(folder) || realpathSync(folder) === realpathSync(data.folder))
  throw new CannotStart(`${folder} is where a server keeps its data. Choose another folder for the backup.`);
// Of two that begin at the same moment, one has to get it.
takeFolder(folder, `Another backup is being written into ${folder}. Try again when it is done.`, 2000);
const database = join(folder, DATABASE_FILE);
const unfinished = join(folder, 'unfinished.sqlite');
const noted = readChecksums(folder);
const checksums = new Map<string, string[]>();

let wanted: Content[];
let lacking: string[] = [];
let lackingBefore: string[];
// Users go on deleting files: one that vanished meanwhile is no longer in the next copy of the database.
do {
  lackingBefore = lacking;
  wanted = takeDatabase();
  lacking = await copyFiles(wanted);
} while (lacking.some((path) => !lackingBefore.includes(path)));
await syncFolder(files);

// Broken off at any point, the folder holds the backup of before or this one, and the checksums that belong to it.
const before = existsSync(database) ? (noted.get(DATABASE_FILE) ?? [await checksumOf(database)]) : [];
const now = [await checksumOf(unfinished)];
await writeChecksums(folder, new Map([...noted, ...checksums, [DATABASE_FILE, [...before, ...now]]]));
renameSync(unfinished, database);
await syncFolder(folder);
const names = new Set(wanted.map(({ name }) => name));
const whole = [...checksums].filter(([name]) => names.has(name));
await writeChecksums(folder, new Map([[DATABASE_FILE, now], ...whole]));
// Somebody may keep files of their own there.
for (const old of readdirSync(files))
  if (NAME_OF_CONTENT.test(old) && !names.has(`${FILES_FOLDER}/${old}`)) rmSync(join(files, old));
if (lacking.length > 0) {
  throw new CannotStart(
    `The backup in ${folder} is incomplete: ${lacking.length} of ${wanted.length} files are missing or damaged in the data ` +
      `folder, such as ${lacking[0]}. Everything else is in it.`,
  );
}
console.log(`Everything is in ${folder}: the database and ${wanted.length} files.`);

/** Copies the database as it is at one moment, and tells which files belong to it. */
function takeDatabase(): Content[] {
  rmSync(unfinished, { force: true });
  clearBeside(unfinished);
  const source = openDatabase(data.databaseFile);
  source.prepare('VACUUM INTO ?').run(unfinished);
  source.close();
  const copy = openDatabase(unfinished);
  const contents = contentsOf(copy);
  copy.pragma('journal_mode = DELETE');
  copy.close();
  return contents;
}

/** Returns the paths of those that cannot be had. */
async function copyFiles(contents: Content[]): Promise<string[]> {
  const lacking: string[] = [];
  for (const content of contents) {
    const { name, path } = content;
    if (checksums.has(name)) continue;
    const sum = (await checksumIfWhole(folder, content, noted)) ?? (await copy(content));
    if (sum) checksums.set(name, [sum]);
    else lacking.push(path);
  }
  return lacking;
}

async function copy(content: Content): Promise<string | undefined> {
  try {
    await copyDurably(join(data.folder, content.name), join(folder, content.name));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
  return checksumIfWhole(folder, content);
}
