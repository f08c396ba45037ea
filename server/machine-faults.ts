const codeOf = (error: unknown) => (error instanceof Error && 'code' in error ? String(error.code) : '');

/** Error codes for a full, failing or read-only disk, a locked or damaged database, and exhausted memory or handles. */
const FAULTS =
  /^(SQLITE_(FULL|IOERR|BUSY|LOCKED|READONLY|CANTOPEN|NOMEM|CORRUPT|NOTADB)(_|$)|E(NOSPC|DQUOT|IO|ROFS|MFILE|NFILE|NOMEM)$)/;

/** Whether the machine caused the error, not the request: then a retry may succeed. */
export const isMachineFault = (error: unknown): error is Error => FAULTS.test(codeOf(error));

/** Runs a write that can be skipped if the disk is full or fails. Returns whether the write succeeded. */
export function writeIfPossible(write: () => void): boolean {
  try {
    write();
    return true;
  } catch (error) {
    if (isDatabaseDamage(error) || !isMachineFault(error)) throw error;
    return false;
  }
}

export const isDatabaseDamage = (error: unknown): error is Error =>
  /^SQLITE_(CORRUPT|NOTADB)/.test(codeOf(error));
