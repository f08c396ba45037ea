/*
 * Folds the content of init.json into deployment.json, then checks that a page visited once can
 * still load from the service worker after the server is gone.
 */
import { DEPLOYMENT, INIT } from './cloud-project';
import { expect, test } from './fixture';

// Tests what works differently on a cloud project than on our own server.

test.use({ inCloud: true });

test('the page starts offline on a cloud project that has neither init.json nor push messages', async ({
  cloudProject,
  server,
  visit,
}) => {
  const { settings } = cloudProject!;
  // This copy must come first, because the next line clears `settings[INIT]`.
  settings[DEPLOYMENT] = { ...settings[DEPLOYMENT], project: { ...settings[INIT], appId: undefined } };
  settings[INIT] = undefined;
  const page = await visit('manager');
  await page.evaluate(() => navigator.serviceWorker.ready);
  await server.kill();
  await page.reload();
  await expect(page.locator('#privacy-modal')).toBeVisible();
});
