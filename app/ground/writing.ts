import { doc, getDocFromCache } from 'firebase/firestore';
import { db } from './database';
import { soon } from './silence';

/**
 * Whether a record is safe: with the server, or, while that is silent, in the queue of this device. A write that
 * is queued does not settle until the server has answered; `refused` hears of a refusal also when it comes late.
 */
export const isSaved = (write: Promise<unknown>, refused: (error: Error) => void): Promise<boolean> =>
  soon(
    write.then(
      () => true,
      (error) => {
        refused(error);
        return false;
      },
    ),
    async () => {
      await earlierWritesAreKept();
      return true;
    },
  );

/** The package works in turn: a look into its cache, whatever it finds, ends after the writes before it are stored. */
const earlierWritesAreKept = () => getDocFromCache(doc(db, 'any/document')).catch(() => {});
