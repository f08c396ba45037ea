import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { CannotStart, endWithReason } from '../cannot-start';
import { clearBeside, DATABASE_FILE, openDatabase } from '../database';
import { copyDurably, syncFolder } from '../durable';
import { FILES_FOLDER } from '../files/store';
import { existingData } from './existing-data';

// `npm run backup -- folder`: copies everything, while the server goes on working. The same folder can be used again
// and again: then only new files are copied.

process.on('uncaughtException', endWithReason);

const target = process.argv[3];
if (!target) throw new CannotStart('Where to? npm run backup -- /path/to/a/folder');
const folder = resolve(target);
const data = existingData();

const files = join(folder, FILES_FOLDER);
mkdirSync(files, { recursive: true, mode: 0o700 });
const unfinished = join(folder, 'unfinished.sqlite');

let wanted = takeDatabase();
// Users go on deleting files: one that vanished meanwhile is no longer in the next copy of the database.
for (let attempt = 1; !(await copyFiles(wanted)); attempt++) {
  if (attempt === 10)
    throw new CannotStart('Some files are missing in the data folder: the backup is incomplete.');
  wanted = takeDatabase();
}
await syncFolder(files);
renameSync(unfinished, join(folder, DATABASE_FILE));
await syncFolder(folder);
for (const old of readdirSync(files)) if (!wanted.has(old)) rmSync(join(files, old));
console.log(`Everything is in ${folder}: the database and ${wanted.size} files.`);

/** Copies the database as it is at one moment, and tells which files belong to it. */
function takeDatabase(): Set<string> {
  rmSync(unfinished, { force: true });
  clearBeside(unfinished);
  const source = openDatabase(data.databaseFile);
  source.prepare('VACUUM INTO ?').run(unfinished);
  source.close();
  const copy = openDatabase(unfinished);
  const contents = copy.prepare<[], string>('SELECT content FROM files').pluck().all();
  copy.pragma('journal_mode = DELETE');
  copy.close();
  return new Set(contents);
}

async function copyFiles(contents: Set<string>): Promise<boolean> {
  let complete = true;
  for (const content of contents) {
    const copy = join(files, content);
    if (existsSync(copy)) continue;
    try {
      await copyDurably(join(data.folder, FILES_FOLDER, content), copy);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      complete = false;
    }
  }
  return complete;
}
