/** Why the server cannot start, in a sentence for the person in front of the machine. */
export class CannotStart extends Error {}
