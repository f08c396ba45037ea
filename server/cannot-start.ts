import { isDamage, isFaultOfMachine } from './machine-faults';

/** Why a program cannot do its work, in a sentence for the person in front of the machine. */
export class CannotStart extends Error {}

export const RESTORE = 'npm run restore -- /path/to/the/backup';

export function endWithReason(error: unknown): never {
  if (isDamage(error))
    console.error(
      `The database is damaged (${error.message}). Put the latest backup in its place: ${RESTORE}`,
    );
  else if (isFaultOfMachine(error)) console.error(`The disk is full, or does not work: ${error.message}`);
  else console.error(error instanceof CannotStart ? error.message : error);
  process.exit(1);
}

/**
 * Notes what went wrong while the server was working. With a damaged database it ends: what it still took would be lost
 * with it, while the pages keep their records until there is a server again.
 */
export function complain(error: unknown): void {
  if (isDamage(error)) endWithReason(error);
  console.error(error);
}
