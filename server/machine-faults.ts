const codeOf = (error: unknown) => (error instanceof Error && 'code' in error ? String(error.code) : '');

/** What the database and the operating system say when the machine is to blame: full, failing or worn out. */
const FAULTS =
  /^(SQLITE_(FULL|IOERR|BUSY|LOCKED|READONLY|CANTOPEN|NOMEM|CORRUPT|NOTADB)(_|$)|E(NOSPC|DQUOT|IO|ROFS|MFILE|NFILE|NOMEM)$)/;

/** Whether the machine is to blame, and not the request: then it is worth trying again. */
export const isFaultOfMachine = (error: unknown): error is Error => FAULTS.test(codeOf(error));

/** Writes what nobody has to wait for: on a full disk people go on reading. Tells whether it is written. */
export function writeIfPossible(write: () => void): boolean {
  try {
    write();
    return true;
  } catch (error) {
    if (isDamage(error) || !isFaultOfMachine(error)) throw error;
    return false;
  }
}

/** Whether the file of the database is broken. */
export const isDamage = (error: unknown): error is Error => /^SQLITE_(CORRUPT|NOTADB)/.test(codeOf(error));
