import { isFaultOfMachine } from './refusal';

/** Why a program cannot do its work, in a sentence for the person in front of the machine. */
export class CannotStart extends Error {}

export function endWithReason(error: unknown): never {
  if (isFaultOfMachine(error)) console.error(`The disk is full, or does not work: ${error.message}`);
  else console.error(error instanceof CannotStart ? error.message : error);
  process.exit(1);
}
