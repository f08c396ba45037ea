import { PASSWORD } from './accounts';
import { expect, test } from './fixture';
import { dialogText, pickStore, pressDialogButton } from './steps';

// The first day of a company: the manager sets it up, and each role gets its own screen.

const BAR = `L'Angolo "Da Gino"`;

test('a manager sets up a company, and each role sees its own screens', async ({ visit }) => {
  test.slow();
  const manager = await visit('manager');
  await manager.locator('#btn-privacy-accept').click();
  await manager.getByRole('button', { name: 'GESTIONE TOTALE' }).click();
  await expect(dialogText(manager)).toContainText('Nessun locale presente');
  await pressDialogButton(manager);

  await manager.getByRole('button', { name: 'Impostazioni Azienda' }).click();
  await manager.locator('#azienda-ragione-sociale').fill('Gino & Figli');
  await manager.getByRole('button', { name: 'Salva Dati Azienda' }).click();
  await pressDialogButton(manager);
  await manager.getByRole('button', { name: '⬅️ Indietro' }).click();

  for (const [name, type] of [
    [BAR, 'fisso'],
    ['Camera 7', 'rooms'],
  ] as const) {
    await manager.locator('#new-locale-name').fill(name);
    await manager.locator('#new-locale-type').selectOption(type);
    await manager.getByRole('button', { name: '➕ Crea' }).click();
    await expect(dialogText(manager)).toContainText('creato!');
    await pressDialogButton(manager);
  }
  await manager.getByRole('button', { name: `Opzioni Store: ${BAR}` }).click();
  await expect(manager.locator('#config-locale-title')).toContainText(BAR);
  await manager.locator('#feat-switch-scarti').check();
  await manager.locator('#loc-config-pin').fill('0007');
  await manager.locator('#loc-config-pin').press('Enter');
  await expect(dialogText(manager)).toHaveText('🔒 PIN Impostato:');
  await pressDialogButton(manager);
  await manager.getByRole('button', { name: '⬅️ Indietro' }).click();

  await manager.getByRole('button', { name: 'Gestione Utenti' }).click();
  const hire = async (role: string, ...stores: string[]) => {
    await manager.locator('#new-user-email').fill(`${role}@example.com`);
    await manager.locator('#new-user-pass').fill(PASSWORD);
    await manager.locator('#new-user-role').selectOption(role);
    if (stores.length === 0) await manager.locator('#new-user-loc-all').check();
    for (const store of stores) await manager.getByRole('checkbox', { name: store }).check();
    await manager.locator('#btn-create-user').click();
    await expect(dialogText(manager)).toContainText(`${role}@example.com salvato`);
    await pressDialogButton(manager);
    const user = await visit(`${role}@example.com`);
    await user.locator('#btn-privacy-accept').click();
    await expect(user.locator('#topbar-company-title')).toHaveText('Gino & Figli');
    return user;
  };

  const cook = await hire('utente', BAR);
  await expect(cook.locator('.store')).toHaveCount(1);
  for (const pin of ['7', '0007']) {
    await pickStore(cook, BAR);
    await cook.locator('#sys-modal-input').fill(pin);
    await pressDialogButton(cook);
    if (pin === '7') await pressDialogButton(cook);
  }
  await expect(cook.locator('#mode-dashboard')).toBeVisible();
  await expect(cook.locator('#tab-scarti')).toBeVisible();
  await expect(cook.locator('#tab-opzioni')).toBeHidden();

  const boss = await hire('admin', 'Camera 7');
  await pickStore(boss, 'Camera 7');
  await boss.locator('#tab-opzioni').click();
  await expect(boss.locator('#config-locale-title')).toContainText('Camera 7');

  const desk = await hire('receptionist');
  await expect(desk.getByRole('button', { name: 'GESTIONE TOTALE' })).toBeHidden();
  await desk.getByRole('button', { name: 'UNITÀ OPERATIVE' }).click();
  await expect(desk.locator('.store')).toHaveCount(1);
  await expect(desk.locator('.store')).toContainText('Camera 7');

  await expect((await hire('lettore')).locator('#mode-parco')).toBeVisible();
  await expect((await hire('manutentore')).locator('#maintenance-dashboard')).toBeVisible();
  const second = await hire('superadmin');
  await expect(second.getByRole('button', { name: 'GESTIONE TOTALE' })).toBeVisible();
});
