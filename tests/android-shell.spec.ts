/*
 * Plays a tablet that shows the pages inside the Android app. A fake shell is put into the page,
 * the pages call it, and the test checks what reaches the database and which address was opened.
 * The `opened` array lives in the page, so the test fetches it with `evaluate`.
 */
import { ACCOUNTS } from './accounts';
import { expect, test } from './fixture';

/** Simulates the Android app that shows our pages. Records the addresses that the pages open in the browser. */
function installFakeShell() {
  const opened: string[] = [];
  let registered = (_token: string) => {};
  Object.assign(globalThis, {
    opened,
    androidShell: {
      openInBrowser: (address: string) => opened.push(address),
      push: {
        permission: async () => 'prompt',
        askPermission: async () => 'granted',
        listen: (handlers: { registered: typeof registered }) => {
          registered = handlers.registered;
        },
        // The token is not returned but handed to the handler from `listen`. Before `listen` has
        // run, `registered` does nothing and the token would be lost.
        register: async () => registered('token of this tablet'),
      },
    },
  });
}

test('a tablet registers for notifications, and an outdated Android app must be updated', async ({
  backstage,
  visit,
}) => {
  await backstage.write('system_control/config', { apk_version: '18_01_01' });
  const tablet = await visit('manager');
  await tablet.addInitScript(installFakeShell);
  // An init script runs only on later page loads, so the open page gets the shell by this reload.
  await tablet.reload();
  const record = () => backstage.read(`ruoli_utenti/${ACCOUNTS.manager}`);
  const registered = { fcmTokens: ['token of this tablet'], nativeNotificationsEnabled: true };
  await expect.poll(record).toMatchObject(registered);

  const notice = tablet.getByText('Devi aggiornare per continuare a lavorare.');
  await expect(notice).toBeHidden();
  await backstage.write('system_control/config', {
    apk_version: '19_01_01',
    apk_download_link: 'https://example.com/new.apk',
  });
  await expect(notice).toBeVisible();
  // `write` merges, so the version and the link stay in place and the button still opens that
  // link.
  await backstage.write('system_control/config', { adminMessage: 'Aggiornate tutti' });
  await tablet.getByRole('button', { name: 'SCARICA AGGIORNAMENTO' }).click();
  expect(await tablet.evaluate('opened')).toEqual(['https://example.com/new.apk']);
  expect(await record()).toMatchObject(registered);
});
