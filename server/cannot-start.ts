import { isDatabaseDamage, isMachineFault } from './machine-faults';

/** An error whose message tells the person who started the program what is wrong. */
export class CannotStart extends Error {}

export const RESTORE = 'npm run restore -- /path/to/the/backup';

export function endWithReason(error: unknown): never {
  if (isDatabaseDamage(error))
    console.error(
      `The database is damaged (${error.message}). Put the latest backup in its place: ${RESTORE}`,
    );
  else if (isMachineFault(error)) console.error(`The disk is full, or does not work: ${error.message}`);
  else console.error(error instanceof CannotStart ? error.message : error);
  process.exit(1);
}

/**
 * Logs an error of the running server. Stops the server if the database is damaged: the pages then keep new records and
 * send them later.
 */
export function complain(error: unknown): void {
  if (isDatabaseDamage(error)) endWithReason(error);
  console.error(error);
}
