import { copyFileSync, cpSync, existsSync, renameSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { CannotStart, endWithReason } from '../cannot-start';
import { DATABASE_FILE, openDatabase } from '../database';
import { clockOf, renewDocuments } from '../documents/storage/renewal';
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

cpSync(join(source, FILES_FOLDER), join(dataFolder, FILES_FOLDER), { recursive: true });
copyFileSync(join(source, DATABASE_FILE), restored);

// Pages keep what they have seen last, and believe only what is newer than that.
let latest = 0;
if (existsSync(present)) {
  const replaced = openDatabase(present);
  latest = clockOf(replaced);
  replaced.close();
}
const database = openDatabase(restored);
renewDocuments(database, latest);
database.close();

renameSync(restored, present);
console.log(`The backup of ${source} is in place. Start the server again.`);
