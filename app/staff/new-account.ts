import { createUserWithEmailAndPassword, signInWithEmailAndPassword } from 'firebase/auth';
import { html, nothing } from 'lit-html';
import { withSecondSignIn } from '../ground/project';
import { inTime } from '../ground/timeouts';
import { reasonOf, showCustomAlert, showCustomConfirm } from '../shell/dialogs';
import { spoken, text } from '../shell/dictionary';

interface OpenedAccount {
  created: boolean;
  /** The account's ID. Only known if the account is new, or if the given password is right. */
  uid?: string;
}

/** Returns the account for a new user; `undefined` after an error, or if the manager cancels. */
export async function accountFor(email: string, password: string): Promise<OpenedAccount | undefined> {
  try {
    const account = await openAccount(email, password);
    if (account.created || (await confirmExistingAccount(account))) return account;
  } catch (error) {
    await showCustomAlert(
      html`${text('js_errore')}${errorText(error)}`,
      spoken('Errore Creazione', 'Creation Error'),
    );
  }
  return undefined;
}

/**
 * Asks the manager whether to give the rights to an existing account with this e-mail. Warns unless the typed password
 * is right: the account may belong to a stranger.
 */
const confirmExistingAccount = ({ uid }: OpenedAccount) =>
  showCustomConfirm(
    html`
      <div class="stack">
        <p>
          ${spoken(
            'L’utente esiste già. Aggiornare ruolo e locali assegnati?',
            'The user exists already. Update the role and the assigned stores?',
          )}
        </p>
        ${uid ? nothing : foreignPassword()}
      </div>
    `,
    text('js_titolo_utente_esiste'),
    '🤔',
    spoken('Sì, aggiorna', 'Yes, update'),
    spoken('Lascia com’è', 'Leave as it is'),
  );

const foreignPassword = () => html`
  <p class="notice warn">
    ${spoken(
      'L’account ha un’altra password, e continuerà a usare quella. Conferma solo se questa persona lavorava già qui: chiunque altro conosca quella password entrerebbe al suo posto.',
      'The account has another password and will keep it. Confirm only if this person has worked here before: anybody else who knows that password would get in instead.',
    )}
  </p>
`;

function errorText(error: unknown) {
  return (error as { code?: string }).code === 'auth/invalid-email'
    ? spoken('indirizzo e-mail non valido.', 'invalid e-mail address.')
    : reasonOf(error as Error);
}

/** Creates an account for another user. If the e-mail already has one, checks whether the password fits. */
const openAccount = (email: string, password: string): Promise<OpenedAccount> =>
  withSecondSignIn(async (second) => {
    try {
      const { user } = await inTime(createUserWithEmailAndPassword(second, email, password));
      return { created: true, uid: user.uid };
    } catch (error) {
      if ((error as { code?: string }).code !== 'auth/email-already-in-use') throw error;
      const known = await inTime(signInWithEmailAndPassword(second, email, password)).catch(() => null);
      return { created: false, uid: known?.user.uid };
    }
  });
