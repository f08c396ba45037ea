import { copyFileSync, existsSync, mkdirSync, readdirSync, renameSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { CannotStart, endWithReason } from '../cannot-start';
import { clearBeside, DATABASE_FILE, openDatabase } from '../database';
import type { Micros } from '../documents/model';
import { clockOf } from '../documents/storage/clock';
import { renewDocuments } from '../documents/storage/renewal';
import { copyDurably, syncFolder } from '../durable';
import { FILES_FOLDER } from '../files/store';
import { takeFolder } from '../installation';
import { readSettings } from '../settings';

// `npm run restore -- folder`: puts a backup in the place of everything that is there. The server must not be running.

process.on('uncaughtException', endWithReason);

const source = resolve(process.argv[3] ?? '');
if (!process.argv[3]) throw new CannotStart('From where? npm run restore -- /path/to/the/backup');
if (!existsSync(join(source, DATABASE_FILE))) throw new CannotStart(`There is no backup in ${source}.`);

const { dataFolder } = readSettings(process.env);
takeFolder(dataFolder);
const present = join(dataFolder, DATABASE_FILE);
const restored = join(dataFolder, 'restored.sqlite');
const latestSeen = existsSync(present) ? closePresent() : 0;

const files = join(dataFolder, FILES_FOLDER);
mkdirSync(files, { recursive: true, mode: 0o700 });
for (const file of readdirSync(join(source, FILES_FOLDER))) {
  await copyDurably(join(source, FILES_FOLDER, file), join(files, file));
}
await syncFolder(files);

clearBeside(restored);
copyFileSync(join(source, DATABASE_FILE), restored);
const database = openDatabase(restored);
renewDocuments(database, latestSeen);
database.close();

clearBeside(present);
renameSync(restored, present);
await syncFolder(dataFolder);
console.log(`The backup of ${source} is in place. Start the server again.`);

/**
 * Leaves the present database as one closed file, and returns the time of its latest commit: pages keep what they have
 * seen last, and believe only what is newer than that.
 */
function closePresent(): Micros {
  try {
    const database = openDatabase(present);
    const time = clockOf(database);
    // Fails while somebody else works with it.
    database.pragma('journal_mode = DELETE');
    database.close();
    return time;
  } catch (error) {
    const { code = '' } = error as { code?: string };
    if (code === 'SQLITE_BUSY') {
      throw new CannotStart('Another command is working with the data. Try again when it is done.');
    }
    // A damaged database is what backups are for.
    if (/CORRUPT|NOTADB/.test(code)) return 0;
    throw error;
  }
}
