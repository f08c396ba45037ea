import type { Page } from '@playwright/test';
import { ACCOUNTS, PASSWORD } from './accounts';
import type { Backstage } from './backstage';
import { expect, type Fixtures, test } from './fixture';
import { dialogText, holdRequests, pressDialogButton, readDatabases, unfoldGroup } from './steps';

// Staff management: accounts, rights and certificates.

const rowOf = (page: Page, email: string) => page.locator('#admin-users-list li', { hasText: email });

async function openUsers(backstage: Backstage, openOffice: Fixtures['openOffice']) {
  await backstage.write('anagrafica_locali/Trattoria', { type: 'fisso' });
  const manager = await openOffice('GESTIONE TOTALE');
  await manager.getByRole('button', { name: 'Gestione Utenti' }).click();
  await expect(manager.locator('#admin-view-users')).toBeVisible();
  return manager;
}

async function create(manager: Page, email: string, password = PASSWORD) {
  await manager.locator('#new-user-email').fill(email);
  await manager.locator('#new-user-pass').fill(password);
  await manager.locator('#btn-create-user').click();
}

const STORE = 'Bar "Da Gino" <i>';

test('a manager creates a user, edits and revokes the rights, and creates the user again', async ({
  backstage,
  openOffice,
  visit,
}) => {
  await backstage.write(`anagrafica_locali/${STORE}`, { type: 'fisso' });
  const manager = await openUsers(backstage, openOffice);

  await manager.locator('#new-user-email').fill('Cook@Example.com');
  await manager.locator('#new-user-pass').fill('short');
  await manager.getByRole('checkbox', { name: STORE }).check();
  await manager.locator('#btn-create-user').click();
  await expect(dialogText(manager)).toHaveText('Password min 6 caratteri.');
  await pressDialogButton(manager);
  const letGo = await holdRequests(manager, /accounts:signUp/);
  await create(manager, 'Cook@Example.com');
  // The form is locked during the save, so that the next user does not get the cook's role and password.
  await manager.locator('#new-user-email').click({ force: true });
  await manager.keyboard.type('waiter');
  letGo();
  await expect(dialogText(manager)).toContainText('cook@example.com salvato con successo!');
  await pressDialogButton(manager);
  await expect(manager.locator('#new-user-email')).toHaveValue('');
  await expect(rowOf(manager, 'cook@example.com')).toContainText(`📍 ${STORE}`);
  const created = await backstage.read('ruoli_utenti/cook@example.com');
  expect(created).toMatchObject({ role: 'utente', locali_assegnati: [STORE], uid: expect.any(String) });

  // The manager stays signed in. The cook can type the e-mail with capital letters.
  await expect(rowOf(manager, ACCOUNTS.manager)).toContainText('(Tu)');
  const cook = await visit('Cook@Example.com');
  await cook.locator('#btn-privacy-accept').click();
  await unfoldGroup(cook, STORE);
  await expect(cook.locator('.store')).toHaveCount(1);
  await expect(cook.locator('.store')).toContainText(STORE);

  await rowOf(manager, 'cook@example.com').getByRole('button', { name: 'Modifica Permessi' }).click();
  await expect(manager.locator('#new-user-email')).toBeDisabled();
  await expect(manager.getByRole('checkbox', { name: STORE })).toBeChecked();
  await manager.locator('#new-user-role').selectOption('manutentore');
  // Saving empties the whole form, even a field that a later release adds.
  await manager.locator('#user-form').evaluate((form) => {
    form.append(Object.assign(document.createElement('input'), { type: 'checkbox', id: 'new-right' }));
  });
  await manager.locator('#new-right').check();
  await manager.getByRole('button', { name: 'Salva Modifiche' }).click();
  await pressDialogButton(manager);
  await expect(manager.locator('#new-right')).not.toBeChecked();
  await expect(manager.locator('#btn-create-user')).toHaveText('Crea Utente');
  expect(await backstage.read('ruoli_utenti/cook@example.com')).toMatchObject({
    role: 'manutentore',
    locali_assegnati: [STORE],
    uid: created!.uid,
    privacyAccepted: true,
  });

  await rowOf(manager, 'cook@example.com').getByRole('button', { name: 'Modifica Permessi' }).click();
  await expect(manager.locator('#new-user-email')).toBeDisabled();
  await rowOf(manager, 'cook@example.com').getByRole('button', { name: 'Revoca Accesso' }).click();
  await pressDialogButton(manager, 'Conferma');
  await expect(dialogText(cook)).toHaveText('Accesso revocato.');
  await pressDialogButton(manager);
  await expect(rowOf(manager, 'cook@example.com')).toHaveCount(0);

  // A form that was opened before cannot restore the revoked rights.
  await manager.getByRole('button', { name: 'Salva Modifiche' }).click();
  await expect(dialogText(manager)).toContainText('Utente non trovato');
  await pressDialogButton(manager);
  expect(await backstage.read('ruoli_utenti/cook@example.com')).toBeUndefined();
  await manager.locator('#btn-cancel-user').click();

  // The account still exists. If its password differs from the typed one, the manager is warned.
  await create(manager, 'cook@example.com');
  await expect(dialogText(manager)).toContainText('L’utente esiste già.');
  await expect(dialogText(manager)).not.toContainText('un’altra password');
  await pressDialogButton(manager, 'Lascia com’è');
  expect(await backstage.read('ruoli_utenti/cook@example.com')).toBeUndefined();
  await create(manager, 'cook@example.com', 'something else');
  await expect(dialogText(manager)).toContainText('L’account ha un’altra password');
  // The account has another password than the manager has typed. The user still keeps the account ID, and with it the
  // certificates.
  await pressDialogButton(manager, 'Sì, aggiorna');
  await pressDialogButton(manager);
  expect(await backstage.read('ruoli_utenti/cook@example.com')).toMatchObject({ uid: created!.uid });
  await backstage.write('ruoli_utenti/cook@example.com', { uid: 'unknown' });
  await create(manager, 'cook@example.com');
  await pressDialogButton(manager, 'Sì, aggiorna');
  await pressDialogButton(manager);
  expect(await backstage.read('ruoli_utenti/cook@example.com')).toMatchObject({ uid: created!.uid });
});

test('the form for a user shows an assigned store that was just added, even on a slow network', async ({
  backstage,
  openOffice,
}) => {
  const manager = await openUsers(backstage, openOffice);
  await manager.waitForFunction(() => (globalThis as { CURRENT_LOCALE?: string }).CURRENT_LOCALE);
  await backstage.hire('cook@example.com', { role: 'utente', locali_assegnati: ['New Bar'] });
  // The cache has all stores except the one that a colleague adds now.
  await backstage.write('anagrafica_locali/New Bar', { type: 'fisso' });
  await manager.route(/documents:runQuery/, async (request) => {
    await new Promise((late) => setTimeout(late, 2000));
    await request.continue();
  });
  await manager.locator('#admin-view-users').getByRole('button', { name: '⬅️ Indietro' }).click();
  await manager.getByRole('button', { name: 'Gestione Utenti' }).click();
  await rowOf(manager, 'cook@example.com').getByRole('button', { name: 'Modifica Permessi' }).click();
  await expect(manager.locator('#new-user-email')).toHaveValue('cook@example.com');
  await expect(manager.getByRole('checkbox', { name: 'New Bar' })).toBeChecked();
});

test('changing one right of a user keeps the rights that colleagues change meanwhile', async ({
  backstage,
  openOffice,
}) => {
  await backstage.hire('cook@example.com', { role: 'admin', locali_assegnati: ['Trattoria'] });
  const manager = await openUsers(backstage, openOffice);
  await expect(manager.getByRole('checkbox', { name: 'Trattoria' })).toBeVisible();
  const assigned = ['New Bar', 'Trattoria'];
  await backstage.write('anagrafica_locali/New Bar', { type: 'fisso' });
  await backstage.write('ruoli_utenti/cook@example.com', { locali_assegnati: assigned });
  await expect(rowOf(manager, 'cook@example.com')).toContainText('New Bar');
  await rowOf(manager, 'cook@example.com').getByRole('button', { name: 'Modifica Permessi' }).click();
  await expect(manager.getByRole('checkbox', { name: 'New Bar' })).toBeChecked();
  await backstage.write('ruoli_utenti/cook@example.com', { role: 'utente' });
  await manager.locator('#new-user-notifiche').uncheck();
  await manager.getByRole('button', { name: 'Salva Modifiche' }).click();
  await expect(dialogText(manager)).toContainText('salvato con successo');
  expect(await backstage.read('ruoli_utenti/cook@example.com')).toMatchObject({
    role: 'utente',
    locali_assegnati: assigned,
    notifiche_attive: false,
  });
});

test('managers must confirm before they give up their own role, and cannot edit the technician’s', async ({
  backstage,
  openOffice,
}) => {
  const manager = await openUsers(backstage, openOffice);
  await rowOf(manager, ACCOUNTS.manager).getByRole('button', { name: 'Modifica Permessi' }).click();
  await expect(manager.locator('#new-user-email')).toHaveValue(ACCOUNTS.manager);
  await manager.locator('#new-user-role').selectOption('utente');
  await manager.getByRole('button', { name: 'Salva Modifiche' }).click();
  await expect(dialogText(manager)).toContainText('Stai togliendo a te stesso');
  await pressDialogButton(manager, 'Annulla');
  expect(await backstage.read(`ruoli_utenti/${ACCOUNTS.manager}`)).toMatchObject({ role: 'superadmin' });

  await manager.getByRole('button', { name: 'Annulla' }).click();
  await create(manager, ACCOUNTS.technician);
  await expect(dialogText(manager)).toContainText('l’account del tecnico');
});

test('certificates that a manager uploads are shown to their owner, but not to other staff', async ({
  backstage,
  openOffice,
  server,
  visit,
}) => {
  await backstage.hire('cook@example.com', { role: 'utente' });
  const manager = await openUsers(backstage, openOffice);
  await create(manager, 'waiter@example.com');
  await expect(dialogText(manager)).toContainText('salvato con successo!');
  await pressDialogButton(manager);

  const folder = rowOf(manager, 'waiter@example.com').getByRole('button', { name: 'Fascicolo Documenti' });
  await folder.click();
  const documents = manager.locator('#modal-user-docs');
  await expect(documents).toContainText('Nessun documento presente.');
  await manager.locator('#user-doc-name').fill('HACCP <b>2025</b>');
  await documents.getByRole('button', { name: 'Salva Documento' }).click();
  await expect(dialogText(manager)).toContainText('Seleziona un file PDF');
  await pressDialogButton(manager);
  await manager.locator('#user-doc-expiry').fill('2025-03-05');
  const file = {
    name: 'attestato #1.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.from('%PDF certificate'),
  };
  await manager.locator('#user-doc-file').setInputFiles(file);
  // If the server is silent, the upload fails after a timeout.
  await manager.clock.install();
  server.freeze();
  await documents.getByRole('button', { name: 'Salva Documento' }).click();
  await expect(documents.getByRole('button', { name: 'Caricamento' })).toBeDisabled();
  // The form is locked during the upload: a new name would be saved with the old file.
  const name = manager.locator('#user-doc-name');
  await name.click({ force: true });
  await manager.keyboard.type('Visita medica');
  await expect(name).toHaveValue('HACCP <b>2025</b>');
  await manager.clock.fastForward(25_000);
  await expect(dialogText(manager)).toContainText('Sei offline');
  server.thaw();
  await pressDialogButton(manager);
  await documents.getByRole('button', { name: 'Salva Documento' }).click();
  await expect(dialogText(manager)).toContainText('Documento caricato con successo!');
  await pressDialogButton(manager);
  await expect(documents.locator('li')).toContainText('HACCP <b>2025</b>');
  // An older document may have no date.
  const { uid } = (await backstage.read('ruoli_utenti/waiter@example.com'))!;
  await backstage.write(`users/${uid}/documenti/old`, { nome: 'Patentino' });
  await expect(documents.locator('li')).toContainText(['HACCP', 'Patentino']);
  await backstage.remove(`users/${uid}/documenti/old`);

  const waiter = await visit('waiter@example.com');
  await waiter.locator('#btn-privacy-accept').click();
  await waiter.locator('#btn-my-documents').click();
  const own = waiter.locator('#user-docs-list li');
  await expect(own).toContainText('Scadenza: 5/3/2025');
  await expect(waiter.locator('#user-docs-admin-panel')).toBeHidden();
  await expect(own.getByRole('button')).toHaveCount(0);
  // Take the PDF's address from the request: the tab soon shows the address of the browser's PDF viewer instead.
  const asked = waiter.context().waitForEvent('request', (request) => request.url().includes('attestato'));
  await own.getByRole('link', { name: 'Apri' }).click();
  expect(await (await waiter.request.get((await asked).url())).text()).toBe('%PDF certificate');

  for (const page of [manager, waiter]) {
    const kept = await readDatabases(page);
    expect(kept).toContain('waiter@example.com');
    expect(kept).not.toContain('attestato');
  }

  await documents.getByRole('button', { name: 'Elimina: HACCP' }).click();
  await pressDialogButton(manager, 'Conferma');
  await expect(own).toHaveCount(0);
  await manager.keyboard.press('Escape');
  await expect(folder).toBeFocused();

  const cook = await visit('cook@example.com');
  await cook.locator('#btn-my-documents').click();
  await expect(cook.locator('#user-docs-list')).toContainText('Nessun documento presente.');
});
