import { createUserWithEmailAndPassword, signInWithEmailAndPassword } from 'firebase/auth';
import { withSecondSignIn } from '../ground/project';

export interface OpenedAccount {
  created: boolean;
  /** Known when the account is new, or answers to the given password. */
  uid?: string;
}

/** Opens an account for somebody else. Where the e-mail has one already, finds out whether it is the one meant. */
export const openAccount = (email: string, password: string): Promise<OpenedAccount> =>
  withSecondSignIn(async (second) => {
    try {
      const { user } = await createUserWithEmailAndPassword(second, email, password);
      return { created: true, uid: user.uid };
    } catch (error) {
      if ((error as { code?: string }).code !== 'auth/email-already-in-use') throw error;
      const known = await signInWithEmailAndPassword(second, email, password).catch(() => null);
      return { created: false, uid: known?.user.uid };
    }
  });
