/*
 * Runs the client package inside browser pages and checks the error codes and the sign-in state
 * that it makes of the server's answers. The first test creates its own account and needs one
 * page. The second has two pages signed in to one account: it acts on one and watches the other.
 */
import { PASSWORD } from '../accounts';
import { expect, expectHeard, test } from './fixture';

test("the client package understands the server's answers about accounts", async ({ visit }) => {
  const page = await visit(null);
  const answers = await page.evaluate(async () => {
    const { auth, createUserWithEmailAndPassword, signInWithEmailAndPassword, getIdTokenResult } = cloud;
    // Turns a refusal into its code, so that an expected error doesn't end the whole `evaluate`.
    const code = (promise: Promise<unknown>) =>
      promise.then(
        () => 'done',
        (error) => error.code,
      );
    // The steps run from top to bottom and build on each other: the refused `short` must leave the
    // address free for `new`, and `again` needs the account that `new` made. `email` reads a
    // freshly fetched token, where `Ben@` has become `ben@`.
    return {
      short: await code(createUserWithEmailAndPassword(auth, 'ben@example.com', 'short')),
      new: await code(createUserWithEmailAndPassword(auth, 'Ben@example.com', 'old password')),
      email: (await getIdTokenResult(auth.currentUser!, true)).claims.email,
      again: await code(createUserWithEmailAndPassword(auth, 'ben@example.com', 'old password')),
      wrong: await code(signInWithEmailAndPassword(auth, 'ben@example.com', 'wrong password')),
      unknown: await code(signInWithEmailAndPassword(auth, 'nobody@example.com', 'old password')),
    };
  });
  expect(answers).toEqual({
    short: 'auth/weak-password',
    new: 'done',
    email: 'ben@example.com',
    again: 'auth/email-already-in-use',
    wrong: 'auth/invalid-credential',
    unknown: 'auth/invalid-credential',
  });
});

test('a new password keeps this device signed in and signs the others out', async ({ visit }) => {
  const [here, elsewhere] = await Promise.all([visit(), visit()]);
  await elsewhere.evaluate(() => void cloud.follow('all', cloud.records('letture')));
  // Waits for the first answer, so that the later error comes from a listener that was running.
  await expectHeard(elsewhere, 'all', {});

  await here.evaluate(async (password) => {
    const { auth, records, EmailAuthProvider, reauthenticateWithCredential, updatePassword, follow } = cloud;
    const user = auth.currentUser!;
    // Firebase changes a password only after a recent sign-in.
    await reauthenticateWithCredential(user, EmailAuthProvider.credential(user.email!, password));
    await updatePassword(user, 'a new password');
    follow('all', records('letture'));
  }, PASSWORD);
  await expectHeard(here, 'all', {});

  // After the change of password, the server refuses the other device at its next connection.
  await elsewhere.evaluate(async () => {
    await cloud.disableNetwork(cloud.db);
    await cloud.enableNetwork(cloud.db);
  });
  await expect.poll(() => elsewhere.evaluate(() => cloud.auth.currentUser)).toBeNull();
  await expect.poll(() => elsewhere.evaluate(() => cloud.heard.all)).toEqual({ error: 'permission-denied' });
});
