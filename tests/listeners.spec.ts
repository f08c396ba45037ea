import type { Page } from '@playwright/test';
import { expect, test } from './fixture';

// What a page follows while the network comes and goes.

interface Checklists {
  CURRENT_LOCALE: string;
  checklistLoaded: boolean;
  CONFIG_CHECKLISTS: Record<string, unknown[]>;
  loadChecklistSafe(): void;
}

const follow = (page: Page, store: string) =>
  page.evaluate((name) => {
    const shared = globalThis as unknown as Checklists;
    shared.CURRENT_LOCALE = name;
    shared.loadChecklistSafe();
  }, store);

/** The items of the opening phase; `null` while it is not known whether there are any. */
const items = (page: Page) =>
  page.evaluate(() => {
    const { checklistLoaded, CONFIG_CHECKLISTS } = globalThis as unknown as Checklists;
    return checklistLoaded ? CONFIG_CHECKLISTS.APERTURA?.length : null;
  });

test('what this device has never read is not taken for missing', async ({ backstage, visit }) => {
  for (const store of ['Bar', 'Mensa'])
    await backstage.write(`anagrafica_locali/${store}`, { type: 'fisso' });
  await backstage.write('anagrafica_locali/Bar/config/checklist', { APERTURA: [{ text: 'Luci' }] });
  await backstage.hire('anna@example.com', { role: 'utente' });
  const page = await visit('anna@example.com');
  await expect(page.locator('#location-buttons-list summary')).toBeVisible();

  for (const [store, count] of [
    ['Bar', 1],
    ['Mensa', 0],
  ] as const) {
    await page.context().setOffline(true);
    await follow(page, store);
    await page.waitForTimeout(1000);
    expect(await items(page)).toBeNull();
    await page.context().setOffline(false);
    await expect.poll(() => items(page)).toBe(count);
  }

  // What the server has said to be missing stays so without a network.
  await page.context().setOffline(true);
  await follow(page, 'Mensa');
  await expect.poll(() => items(page)).toBe(0);
});
