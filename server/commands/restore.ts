import { chownSync, copyFileSync, existsSync, mkdirSync, realpathSync, renameSync, statSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import Database from 'better-sqlite3';
import { CannotStart, endWithReason, RESTORE } from '../cannot-start';
import { COMPANION_SUFFIXES, DATABASE_FILE, deleteCompanions, openDatabase } from '../database';
import type { Micros } from '../documents/model';
import { latestTimeIn } from '../documents/storage/clock';
import { renewDocuments } from '../documents/storage/renewal';
import { copyDurably, syncFolder } from '../durable';
import { FILES_FOLDER } from '../files/store';
import { LOCK_FILE, reserveFolder } from '../installation';
import { readSettings } from '../settings';
import { checksumOf, readChecksums } from './checksums';
import { type Content, checksumIfWhole, contentsOf } from './contents';

// `npm run restore -- folder`: replaces all data with a backup. The server must not be running.

process.on('uncaughtException', endWithReason);

/** Option that restores a backup without its missing or damaged files. */
const INCOMPLETE = '--incomplete';

/** Prefix of the folder that keeps a replaced database. */
const REPLACED = 'replaced-';

const source = resolve(process.argv[3] ?? '');
if (!process.argv[3]) throw new CannotStart('From where? npm run restore -- /path/to/the/backup');
if (!existsSync(join(source, DATABASE_FILE)))
  throw new CannotStart(`There is no backup in ${source}, or this user may not read it.`);

const { dataFolder } = readSettings(process.env);
reserveFolder(dataFolder);

// Read the whole backup before changing anything.
const checksums = readChecksums(source);
const files = await readDatabase(join(source, DATABASE_FILE));
// The backup can be a database that an earlier restore has replaced. Then its uploaded files are still in the data
// folder.
const realPlace = join(realpathSync(dirname(source)), basename(source));
const isReplacedHere = realPlace.startsWith(join(realpathSync(dataFolder), REPLACED));
const contents = isReplacedHere ? [] : files;
const whole: Content[] = [];
for (const content of contents) if (await checksumIfWhole(source, content, checksums)) whole.push(content);
const missing = contents.filter((content) => !whole.includes(content));
if (missing.length > 0 && !process.argv.includes(INCOMPLETE)) {
  throw new CannotStart(
    `The backup is damaged: ${missing.length} of ${contents.length} files are missing or broken, such as ` +
      `${missing[0]!.path}. Nothing has been changed. Take another backup, or go on without them: ${RESTORE} ${INCOMPLETE}`,
  );
}

const present = join(dataFolder, DATABASE_FILE);
const restored = join(dataFolder, 'restored.sqlite');
const latestSeen = closeDatabase(present);

mkdirSync(join(dataFolder, FILES_FOLDER), { recursive: true, mode: 0o700 });
giveToServerUser(FILES_FOLDER);
for (const { name } of whole) {
  await copyDurably(join(source, name), join(dataFolder, name));
  giveToServerUser(name);
}
await syncFolder(join(dataFolder, FILES_FOLDER));

deleteCompanions(restored);
copyFileSync(join(source, DATABASE_FILE), restored);
const database = openDatabase(restored);
renewDocuments(database, latestSeen);
database.close();

// Keep the old database: users often notice a wrong backup only later.
const aside = `${REPLACED}${new Date().toISOString().replace(/\D/g, '')}`;
const isReplaced = existsSync(present);
if (isReplaced) {
  mkdirSync(join(dataFolder, aside), { mode: 0o700 });
  giveToServerUser(aside);
  for (const ending of ['', ...COMPANION_SUFFIXES])
    if (existsSync(present + ending))
      renameSync(present + ending, join(dataFolder, aside, DATABASE_FILE + ending));
}
deleteCompanions(present);
renameSync(restored, present);
giveToServerUser(DATABASE_FILE);
giveToServerUser(LOCK_FILE);
await syncFolder(dataFolder);
console.log(`The backup of ${source} is in place. Start the server again.`);
if (isReplaced) {
  console.log(
    `The database of before is kept until you delete its folder. To bring it back: npm run restore -- "${join(dataFolder, aside)}"`,
  );
}

/** The server may run as another user, who could not open the files that root has created. */
function giveToServerUser(name: string) {
  const { uid, gid } = statSync(dataFolder);
  if (process.getuid?.() === 0) chownSync(join(dataFolder, name), uid, gid);
}

/** Returns the uploaded files that a backup's database lists. Throws if the database is damaged. */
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
 * Merges SQLite's write-ahead log into the database file. Returns the latest time of the database's logical clock, or 0
 * if there is no readable database.
 */
function closeDatabase(file: string): Micros {
  if (!existsSync(file)) return 0;
  let time = 0;
  let database: Database.Database | undefined;
  try {
    database = new Database(file);
    time = latestTimeIn(database);
    // Leaving the WAL mode merges SQLite's other files into the database. This fails while another process uses it.
    database.pragma('journal_mode = DELETE');
  } catch (error) {
    if ((error as { code?: string }).code === 'SQLITE_BUSY') {
      throw new CannotStart('Another command is working with the data. Try again when it is done.');
    }
    // Ignore all other errors: the restore replaces this database, and must work even if it is damaged.
  } finally {
    database?.close();
  }
  return time;
}
