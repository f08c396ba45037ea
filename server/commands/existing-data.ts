import { join } from 'node:path';
import { CannotStart } from '../cannot-start';
import { DATABASE_FILE } from '../database';
import { hasTables, refuseLostDatabase } from '../installation';
import { readSettings } from '../settings';

/** Finds the data of this installation without locking it, since some commands may run beside the server. */
export function existingData(): { folder: string; databaseFile: string } {
  const folder = readSettings(process.env).dataFolder;
  const databaseFile = join(folder, DATABASE_FILE);
  refuseLostDatabase(folder);
  if (!hasTables(databaseFile))
    throw new CannotStart(
      `There is no data in ${folder}, or this user may not read it. DATA_DIR names the folder.`,
    );
  return { folder, databaseFile };
}
