import { expect, STORE_NAME, test } from './fixture';
import { enterStore } from './steps';

// One browser, two tabs: they share one copy of the records, and one of them alone talks to the server.

/** What a store has set up for itself, with no word that the other one has. */
const settingsOf = (store: string, limit: number) => ({
  merci: {
    suppliers: [`Pescheria di ${store}`],
    types: [{ name: `PESCE ${store}`, max: limit, noTemp: false }],
    checks: [],
  },
  pulizie: { tasks: [{ id: 1, nome: `Cappa ${store}`, frequenza: 'giornaliera' }] },
});

test('a second tab works with the settings of its own store, which this device has never opened', async ({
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
