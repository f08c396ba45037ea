import { DEPLOYMENT, INIT } from './cloud-project';
import { expect, test } from './fixture';

// What only a real cloud project can be like.

test.use({ inCloud: true });

test('a project that hosting does not describe, and that sends no messages, opens without a network too', async ({
  cloudProject,
  server,
  visit,
}) => {
  const { settings } = cloudProject!;
  settings[DEPLOYMENT] = { ...settings[DEPLOYMENT], project: { ...settings[INIT], appId: undefined } };
  settings[INIT] = undefined;
  const page = await visit('manager');
  await page.evaluate(() => navigator.serviceWorker.ready);
  await server.kill();
  await page.reload();
  await expect(page.locator('#privacy-modal')).toBeVisible();
});
