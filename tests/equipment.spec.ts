import type { Page } from '@playwright/test';
import { expect, test } from './fixture';
import { dialogText, pressDialogButton, setPageLanguage } from './steps';

// The equipment in a store's configuration.

const configure = async (page: Page, store: string) => {
  await page.getByRole('button', { name: `Opzioni Store: ${store}` }).click();
  await expect(page.locator('#config-locale-title')).toContainText(store);
};

const backToStores = (page: Page) => page.locator('#btn-back-locali-list').click();

const fill = async (page: Page, fields: Record<string, string>) => {
  for (const [name, value] of Object.entries(fields)) await page.locator(`#loc-mac-${name}`).fill(value);
};

const saveForm = async (page: Page, outcome: string) => {
  await page.locator('#btn-save-macchinario').dblclick();
  await expect(dialogText(page)).toHaveText(outcome);
  await pressDialogButton(page);
};

test('equipment is added, changed, switched off and deleted in its own store', async ({
  backstage,
  openOffice,
}) => {
  for (const store of ['Alfa', 'Beta'])
    await backstage.write(`anagrafica_locali/${store}`, { type: 'fisso', features: { macchinari: true } });
  await backstage.write('anagrafica_locali/Suite', { type: 'rooms' });
  const checks = 'anagrafica_locali/Alfa/config/checklist';
  await backstage.write(checks, { APERTURA: [{ text: 'Carni', type: 'macchinario_Frigo <b>1</b>' }] });
  const page = await openOffice('GESTIONE TOTALE');
  const list = page.locator('#loc-mac-list');
  const equipmentOf = (store: string) => backstage.list(`anagrafica_locali/${store}/macchinari`);

  await configure(page, 'Alfa');
  await page.locator('#card-config-macchinari > summary').click();
  await expect(list).toContainText('Nessun macchinario');
  // On a notebook, the wheel also brings the button to save with into sight while it turns over the form.
  await page.setViewportSize({ width: 1366, height: 650 });
  await page.locator('#loc-mac-name').hover();
  await expect(async () => {
    await page.mouse.wheel(0, 200);
    await expect(page.locator('#btn-save-macchinario')).toBeInViewport({ ratio: 0.9, timeout: 500 });
  }).toPass();
  await fill(page, { name: ' Frigo <b>1</b> ', max: '4' });
  await saveForm(page, 'Inserisci la temperatura Minima.');
  await fill(page, { min: '9' });
  await saveForm(page, 'Il minimo non può superare il massimo.');
  // The user forgets the minus of -18 °C. The page asks before it saves: a freezer could get dangerously warm
  // unnoticed.
  await fill(page, { min: '-25', max: '18' });
  const refuseLimits = async () => {
    await page.locator('#btn-save-macchinario').click();
    await expect(dialogText(page)).toContainText('anche valori pericolosi sarebbero conformi');
    await pressDialogButton(page, 'Annulla');
  };
  await refuseLimits();
  await fill(page, { max: '4' });
  await fill(page, { min: '0', iot: ' e8:db:84 ' });
  await saveForm(page, '✅ Attrezzatura aggiunta!');
  await expect(list).toContainText('Frigo <b>1</b>');
  await page.locator('#loc-mac-type').selectOption('spa');
  await fill(page, { name: 'Vasca', min: '26', max: '30', minCloro: '', maxPh: '75' });
  await refuseLimits();
  await fill(page, { maxPh: '7.5' });
  await saveForm(page, '✅ Attrezzatura aggiunta!');
  const added = await equipmentOf('Alfa');
  expect(added).toHaveLength(2);
  expect(added).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ name: 'Frigo <b>1</b>', type: 'freddo', min: 0, max: 4, iot_id: 'E8:DB:84' }),
      expect.objectContaining({ name: 'Vasca', photoRule: 'NONE', minCloro: 0.7, maxPh: 7.5 }),
    ]),
  );

  // If two machines had the same name, staff would measure only one of them.
  await page.locator('#loc-mac-type').selectOption('freddo');
  await fill(page, { name: 'Vasca', min: '0', max: '4' });
  await page.locator('#btn-save-macchinario').click();
  await expect(dialogText(page)).toContainText('si chiama già "Vasca"');
  await pressDialogButton(page);

  // Editing a machine can be cancelled, and also ends when the user leaves the store.
  const fridge = list.locator('li', { hasText: 'Frigo' });
  await fridge.getByRole('button', { name: 'Modifica' }).click();
  await page.locator('#loc-mac-form').getByRole('button', { name: 'Annulla' }).click();
  await expect(page.locator('#loc-mac-name')).toHaveValue('');
  await fridge.getByRole('button', { name: 'Modifica' }).click();
  await expect(page.locator('#btn-save-macchinario')).toContainText('Salva Modifiche: Frigo');
  await backToStores(page);
  await configure(page, 'Beta');
  await expect(page.locator('#btn-save-macchinario')).toContainText('Salva Configurazione');
  await expect(page.locator('#loc-mac-name')).toHaveValue('');
  await expect(list).toContainText('Nessun macchinario');

  // For a hotel room, the form only offers the type "swimming pool". It must not stay selected for the next store.
  await backToStores(page);
  await configure(page, 'Suite');
  await expect(page.locator('#loc-mac-type')).toHaveValue('spa');

  // Stored machines may have the same name, or invalid fields.
  for (const [id, max] of Object.entries({ one: 4, other: 8 }))
    await backstage.write(`anagrafica_locali/Alfa/macchinari/${id}`, { name: 'Cella', min: 0, max });
  await backstage.write('anagrafica_locali/Alfa/macchinari/odd', { name: 42, type: [], max: {}, iot_id: 7 });
  await backToStores(page);
  await configure(page, 'Alfa');
  await expect(page.locator('#loc-mac-type')).toHaveValue('freddo');
  await expect(page.locator('#loc-mac-minCloro')).toBeHidden();
  await expect(page.locator('#loc-mac-name')).toHaveValue('');
  for (const [place, max] of ['4', '8'].entries()) {
    const room = list.locator('li', { hasText: 'Cella' }).nth(place);
    await room.getByRole('button', { name: 'Modifica' }).click();
    await expect(page.locator('#loc-mac-max')).toHaveValue(max);
  }
  await fridge.getByRole('button', { name: 'Modifica' }).click();
  await fill(page, { name: 'Frigo bar', max: '5' });
  await saveForm(page, '✅ Attrezzatura modificata con successo!');
  // The check in the opening phase gets the machine's new name.
  const asked = page.locator('#loc-check-list li');
  await page.locator('#card-config-checklist > summary').click();
  await expect(asked).toContainText('SINGOLO (Frigo bar)');
  expect(await backstage.read(checks)).toEqual({
    APERTURA: [{ text: 'Carni', type: 'macchinario_Frigo bar' }],
  });
  await fridge.getByRole('checkbox').uncheck();
  await expect(fridge).toContainText('[SPENTO]');
  await fridge.getByRole('button', { name: 'Elimina' }).click();
  await expect(dialogText(page)).toContainText('Spostare "Frigo bar" nel Cestino');
  await pressDialogButton(page, 'Conferma');
  await pressDialogButton(page);
  await expect(fridge).toHaveCount(0);

  // A colleague deletes the machine that is open in the form.
  await list.locator('li', { hasText: 'Cella' }).nth(0).getByRole('button', { name: 'Modifica' }).click();
  await expect(page.locator('#loc-mac-name')).toHaveValue('Cella');
  await backstage.write('anagrafica_locali/Alfa/macchinari/one', { deleted: true });
  await expect(page.locator('#btn-save-macchinario')).toContainText('Salva Configurazione');

  await setPageLanguage(page, 'en');
  await page.locator('#loc-mac-type').selectOption('olio');
  await expect(page.locator('#row-loc-mac-max')).toContainText('Max. polar compounds (%)');

  expect(await equipmentOf('Alfa')).toContainEqual(
    expect.objectContaining({
      ...{ name: 'Frigo bar', max: 5, active: false, deleted: true },
      limiti_precedenti: [expect.objectContaining({ min: 0, max: 4 })],
    }),
  );
  expect(await equipmentOf('Beta')).toEqual([]);
  expect(await backstage.list('anagrafica_locali/Alfa/audit_log')).toEqual([
    expect.objectContaining({ action: 'DELETE_MACCHINARIO', details: 'Eliminato: Frigo bar' }),
  ]);
});

test("editing a van's fryer keeps its type, although the form for vans does not offer fryers", async ({
  backstage,
  openOffice,
}) => {
  const fryer = 'anagrafica_locali/Furgone/macchinari/1';
  await backstage.write('anagrafica_locali/Furgone', { type: 'mobile', features: { macchinari: true } });
  await backstage.write(fryer, { name: 'Friggitrice', type: 'olio', min: null, max: 24, locked: false });
  const page = await openOffice('GESTIONE TOTALE');
  await configure(page, 'Furgone');
  await page.locator('#card-config-macchinari > summary').click();
  await page.locator('#loc-mac-list').getByRole('button', { name: 'Modifica' }).click();
  await fill(page, { max: '25' });
  await saveForm(page, '✅ Attrezzatura modificata con successo!');
  expect(await backstage.read(fryer)).toMatchObject({ type: 'olio', max: 25 });
  await expect(page.locator('#loc-mac-type')).toHaveValue('freddo');
});

test('a renamed fryer keeps its checks and its older readings', async ({ backstage, openOffice }) => {
  const store = 'anagrafica_locali/Alfa';
  const group = { text: 'Fritti', type: 'tipo_olio' };
  const checks = { APERTURA: [{ text: 'Olio', type: 'macchinario_Bassa' }], CHIUSURA: [group] };
  const fryer = { name: 'Bassa', type: 'olio', max: 25 };
  await backstage.write(store, { type: 'fisso', features: { macchinari: true } });
  await backstage.write(`${store}/config/checklist`, checks);
  await backstage.write(`${store}/macchinari/old`, { ...fryer, active: false });
  await backstage.write(`${store}/macchinari/new`, fryer);
  await backstage.write('registri_haccp/1', {
    type: 'temperature',
    locale: 'Alfa',
    macchinario: 'Bassa',
    valore: 29,
    esito: '⛔ SCARTO',
    operatore: 'anna',
    timestamp: Date.now() - 60_000,
  });
  const page = await openOffice('GESTIONE TOTALE');
  await configure(page, 'Alfa');
  await page.locator('#card-config-macchinari > summary').click();
  const inUse = page.locator('#loc-mac-list li:not([data-off])');
  await inUse.getByRole('button', { name: 'Modifica' }).click();
  await fill(page, { name: 'Sala' });
  await saveForm(page, '✅ Attrezzatura modificata con successo!');
  expect(await backstage.read(`${store}/config/checklist`)).toEqual({
    APERTURA: [{ text: 'Olio', type: 'macchinario_Sala' }],
    CHIUSURA: [group],
  });
  expect(await backstage.read(`${store}/macchinari/new`)).toMatchObject({ nomi_precedenti: ['Bassa'] });

  const overview = await openOffice('VISTA GENERALE');
  await overview.locator('#tab-registro').click();
  await expect(overview.locator('#list li', { hasText: 'FRIGGITRICE' })).toContainText('Bassa');
});
