import type { Page } from '@playwright/test';
import { expect, STORE_NAME, test } from './fixture';
import { enterStore } from './steps';

// The tabs of a browser share one cache, and only one of them listens to the server.

/** Settings of a store. Each text contains the store's name, so that a test can tell the stores apart. */
const settingsOf = (store: string, limit: number) => ({
  merci: {
    suppliers: [`Pescheria di ${store}`],
    types: [{ name: `PESCE ${store}`, max: limit, noTemp: false }],
    checks: [],
  },
  pulizie: { tasks: [{ id: 1, nome: `Cappa ${store}`, frequenza: 'giornaliera' }] },
});

test('two tabs with different stores each use the settings of their own store', async ({
  address,
  backstage,
  workIn,
}) => {
  const other = 'Bistrot';
  await backstage.write(`anagrafica_locali/${other}`, {
    type: 'fisso',
    features: { merci: true, pulizie: true },
    creato_il: new Date(),
  });
  for (const [name, fields] of Object.entries(settingsOf(other, 2)))
    await backstage.write(`anagrafica_locali/${other}/config/${name}`, fields);
  const { merci, pulizie } = settingsOf(STORE_NAME, 7);
  const first = await workIn(['merci', 'pulizie'], { 'config/merci': merci, 'config/pulizie': pulizie });
  await first.locator('#tab-merci').click();
  await expect(first.locator('#cart-supplier')).toContainText(`Pescheria di ${STORE_NAME}`);

  const second = await first.context().newPage();
  await second.goto(address);
  await enterStore(second, other);
  await second.locator('#tab-merci').click();
  await expect(second.locator('#cart-supplier')).toContainText(`Pescheria di ${other}`);
  await expect(second.locator('#cart-type')).toContainText(`PESCE ${other}`);
  await second.locator('#tab-pulizie').click();
  await expect(second.locator('.cleaning-column')).toContainText([`Cappa ${other}`]);
});

/** Hides or shows a tab. The test's own browser treats all tabs as visible. */
const setHidden = (tab: Page, isHidden: boolean) =>
  tab.evaluate((hidden) => {
    Object.defineProperty(document, 'hidden', { value: hidden, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
  }, isHidden);

test('the head office can open a browser tab for each store, and one for the group view', async ({
  address,
  backstage,
  workIn,
}) => {
  test.slow();
  const fryer = { name: 'Friggitrice', type: 'olio' };
  const stores = ['Bistrot', 'Caffetteria', 'Dehors', 'Enoteca'];
  for (const store of stores) {
    const place = `anagrafica_locali/${store}`;
    await backstage.write(place, { type: 'fisso', features: { smaltimento: true }, creato_il: new Date() });
    await backstage.write(`${place}/macchinari/1`, { ...fryer, name: `Friggitrice ${store}` });
  }
  const first = await workIn(['smaltimento'], { 'macchinari/1': fryer }, { role: 'superadmin' });
  const tabs = [first];
  const open = async (workspace: string) => {
    await setHidden(tabs.at(-1)!, true);
    const tab = await first.context().newPage();
    tabs.push(tab);
    await tab.goto(address);
    await tab.getByRole('button', { name: workspace }).click();
    return tab;
  };
  for (const store of stores) {
    const tab = await open('UNITÀ OPERATIVE');
    await enterStore(tab, store);
    await tab.locator('#tab-smaltimento').click();
    await expect(tab.locator('#olio-frig')).toContainText(`Friggitrice ${store}`);
  }
  const group = await open('VISTA GENERALE');
  await group.waitForTimeout(3000);
  await setHidden(group, true);
  await setHidden(first, false);
  await backstage.write(`anagrafica_locali/${STORE_NAME}/olio_config/fusti`, {
    Fusto: { max_litri: 100, litri_attuali: 7 },
  });
  await first.locator('#tab-smaltimento').click();
  await expect(first.locator('#olio-tanks')).toContainText('7 / 100');
});

/** Freezes a tab by a browser dialog, as a print preview does. The returned function closes the dialog. */
async function freeze(tab: Page) {
  const asked = tab.waitForEvent('dialog');
  const standstill = tab.evaluate(async () => {
    // Let the tab finish its writes to the shared cache. Otherwise, the other tab would freeze, too.
    const begun = () =>
      Object.entries(localStorage).find(([key]) => key.startsWith('firestore_sequence'))?.[1];
    for (let before: unknown = 0; before !== begun(); await new Promise((go) => setTimeout(go, 1000)))
      before = begun();
    alert('?');
  });
  const question = await asked;
  return () => Promise.all([question.accept(), standstill]);
}

test('after a tab was frozen, it shows the changes that another tab received meanwhile', async ({
  address,
  backstage,
  workIn,
}) => {
  const tank = (litres: number) => ({ Fusto: { max_litri: 100, litri_attuali: litres } });
  const first = await workIn(['smaltimento'], { 'olio_config/fusti': tank(3) });
  const tanks = (tab: Page) => tab.locator('#olio-tanks');
  await first.locator('#tab-smaltimento').click();
  await expect(tanks(first)).toContainText('3 / 100');

  const goOn = await freeze(first);
  const second = await first.context().newPage();
  await second.goto(address);
  await enterStore(second, STORE_NAME);
  await second.locator('#tab-smaltimento').click();
  await expect(tanks(second)).toContainText('3 / 100');
  await backstage.write(`anagrafica_locali/${STORE_NAME}/olio_config/fusti`, tank(7));
  await expect(tanks(second)).toContainText('7 / 100');
  await second.close();
  await goOn();
  await expect(tanks(first)).toContainText('7 / 100');
});
