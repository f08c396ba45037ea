import { chownSync, copyFileSync, existsSync, mkdirSync, realpathSync, renameSync, statSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import Database from 'better-sqlite3';
import { CannotStart, endWithReason, RESTORE } from '../cannot-start';
import { BESIDE, clearBeside, DATABASE_FILE, openDatabase } from '../database';
import type { Micros } from '../documents/model';
import { clockOf } from '../documents/storage/clock';
import { renewDocuments } from '../documents/storage/renewal';
import { copyDurably, syncFolder } from '../durable';
import { FILES_FOLDER } from '../files/store';
import { LOCK_FILE, takeFolder } from '../installation';
import { readSettings } from '../settings';
import { checksumOf, readChecksums } from './checksums';
import { type Content, checksumIfWhole, contentsOf } from './contents';

// `npm run restore -- folder`: puts a backup in the place of everything that is there. The server must not be running.

process.on('uncaughtException', endWithReason);

/** Goes on without the files that a damaged backup lacks. */
const INCOMPLETE = '--incomplete';

/** What was replaced here lies in a folder whose name begins so. */
const REPLACED = 'replaced-';

const source = resolve(process.argv[3] ?? '');
if (!process.argv[3]) throw new CannotStart('From where? npm run restore -- /path/to/the/backup');
if (!existsSync(join(source, DATABASE_FILE))) throw new CannotStart(`There is no backup in ${source}.`);

const { dataFolder } = readSettings(process.env);
takeFolder(dataFolder);

// Nothing is touched before all of the backup has been read.
const checksums = readChecksums(source);
const files = await readDatabase(join(source, DATABASE_FILE));
// Those of a database that was replaced here have never left: the server finds them when it starts.
const realPlace = join(realpathSync(dirname(source)), basename(source));
const isReplacedHere = realPlace.startsWith(join(realpathSync(dataFolder), REPLACED));
const contents = isReplacedHere ? [] : files;
const whole: Content[] = [];
for (const content of contents) if (await checksumIfWhole(source, content, checksums)) whole.push(content);
const lacking = contents.filter((content) => !whole.includes(content));
if (lacking.length > 0 && !process.argv.includes(INCOMPLETE)) {
  throw new CannotStart(
    `The backup is damaged: ${lacking.length} of ${contents.length} files are missing or broken, such as ` +
      `${lacking[0]!.path}. Nothing has been changed. Take another backup, or go on without them: ${RESTORE} ${INCOMPLETE}`,
  );
}

const present = join(dataFolder, DATABASE_FILE);
const restored = join(dataFolder, 'restored.sqlite');
const latestSeen = closeDatabase(present);

mkdirSync(join(dataFolder, FILES_FOLDER), { recursive: true, mode: 0o700 });
handOver(FILES_FOLDER);
for (const { name } of whole) {
  await copyDurably(join(source, name), join(dataFolder, name));
  handOver(name);
}
await syncFolder(join(dataFolder, FILES_FOLDER));

clearBeside(restored);
copyFileSync(join(source, DATABASE_FILE), restored);
const database = openDatabase(restored);
renewDocuments(database, latestSeen);
database.close();

// That it was the wrong backup is often noticed after the server has worked with it.
const aside = `${REPLACED}${new Date().toISOString().replace(/\D/g, '')}`;
const isReplaced = existsSync(present);
if (isReplaced) {
  mkdirSync(join(dataFolder, aside), { mode: 0o700 });
  handOver(aside);
  for (const ending of ['', ...BESIDE])
    if (existsSync(present + ending))
      renameSync(present + ending, join(dataFolder, aside, DATABASE_FILE + ending));
}
clearBeside(present);
renameSync(restored, present);
handOver(DATABASE_FILE);
handOver(LOCK_FILE);
await syncFolder(dataFolder);
console.log(`The backup of ${source} is in place. Start the server again.`);
if (isReplaced) {
  console.log(
    `The database of before is kept until you delete its folder. To bring it back: npm run restore -- ${join(dataFolder, aside)}`,
  );
}

/** The server may run under a user of its own, who could not open what root has put into the folder. */
function handOver(name: string) {
  const { uid, gid } = statSync(dataFolder);
  if (process.getuid?.() === 0) chownSync(join(dataFolder, name), uid, gid);
}

/** Tells which files belong to the database of a backup, if it is whole. */
async function readDatabase(file: string): Promise<Content[]> {
  const noted = checksums.get(DATABASE_FILE);
  try {
    const database = new Database(file, { readonly: true });
    const isWhole = noted
      ? noted.includes(await checksumOf(file))
      : database.pragma('integrity_check(1)', { simple: true }) === 'ok';
    if (isWhole) return contentsOf(database);
  } catch (error) {
    console.error((error as Error).message);
  }
  throw new CannotStart(
    `The backup is damaged: its database is not as it was saved. Nothing has been changed. Take another backup.`,
  );
}

/**
 * Leaves a database of this folder as one closed file, and returns a time that is later than all that its pages have seen:
 * they believe only what is newer than that.
 */
function closeDatabase(file: string): Micros {
  if (!existsSync(file)) return 0;
  let time = 0;
  let database: Database.Database | undefined;
  try {
    database = new Database(file);
    time = clockOf(database);
    // Fails while somebody else works with it.
    database.pragma('journal_mode = DELETE');
  } catch (error) {
    if ((error as { code?: string }).code === 'SQLITE_BUSY') {
      throw new CannotStart('Another command is working with the data. Try again when it is done.');
    }
    // A damaged database is what backups are for.
  } finally {
    database?.close();
  }
  return time;
}
