import { devices, type Page } from '@playwright/test';
import { setLogLevel } from 'firebase/app';
import { STAFF } from './accounts';
import { type Fields, openBackstage } from './backstage';
import { expect, STORE, STORE_NAME, test } from './fixture';
import { dialogText, pressDialogButton } from './steps';

// The team chat: within a store, across the company, and in private.

const bubble = (page: Page, words: string) => page.locator('.chat-message', { hasText: words });

async function openChannel(page: Page, name: string) {
  if (await page.locator('#chat-panel').isHidden()) await page.locator('#chat-fab').click();
  await page.locator('.chat-channel', { hasText: name }).click();
}

async function say(page: Page, words: string) {
  await page.locator('#chat-input-text').fill(words);
  await page.locator('#chat-input-text').press('Enter');
}

test('an urgent message reaches a colleague, who confirms it and answers offline', async ({
  backstage,
  workIn,
}) => {
  test.slow();
  await backstage.hire(STAFF.manutentore, { role: 'manutentore' });
  const boss = await workIn([], {}, { role: 'admin' });
  const anna = await workIn([], {}, { device: devices['Pixel 7'] });

  await openChannel(boss, 'Staff Sala');
  await expect(boss.getByText('Inizia tu la conversazione.')).toBeVisible();
  // The repairer does not see the store's channels, so nobody can tag them there.
  await expect(boss.locator('#chat-tag')).toContainText('(utente)');
  await expect(boss.locator('#chat-tag')).not.toContainText('(manutentore)');
  await boss.locator('#chat-tag').selectOption(STAFF.utente);
  await boss.locator('#chat-urgent').click();
  await say(boss, 'Il frigo <b>2</b> è aperto!');
  await expect(boss.locator('#chat-tag')).toHaveValue('ALL');
  await say(boss, 'Grazie a tutti');

  await expect(anna.locator('#chat-badge')).toHaveText('2');
  await openChannel(anna, 'Staff Sala');
  await expect(anna.locator('#chat-badge')).toBeHidden();
  const urgent = bubble(anna, 'Il frigo <b>2</b> è aperto!');
  await expect(urgent).toContainText('boss (ADMIN)');
  await expect(urgent).toContainText('@anna');
  await expect(urgent).toHaveClass(/urgent/);
  await expect(bubble(anna, 'Grazie a tutti')).not.toHaveClass(/urgent/);
  await urgent.getByRole('button', { name: 'Visto' }).click();
  await expect(urgent.getByRole('button')).toHaveCount(0);
  await expect(bubble(boss, 'Il frigo')).toContainText('Visto da: anna');

  await anna.context().setOffline(true);
  await say(anna, 'Chiuso!');
  await expect(bubble(anna, 'Chiuso!')).toBeVisible();
  await expect(anna.locator('#chat-input-text')).toHaveValue('');
  await anna.context().setOffline(false);
  await expect(bubble(boss, 'Chiuso!')).toBeVisible();
  await expect(bubble(boss, 'Chiuso!')).toHaveCount(1);

  // If a user has just lost the right to write, the refused message returns to the input field.
  await backstage.write(`ruoli_utenti/${STAFF.utente}`, { role: 'lettore' });
  await say(anna, 'E adesso?');
  await expect(dialogText(anna)).toContainText('Impossibile inviare: ');
  await pressDialogButton(anna);
  await expect(anna.locator('#chat-input-text')).toHaveValue('E adesso?');
  await expect(bubble(anna, 'E adesso?')).toHaveCount(0);
  expect(await backstage.list(`${STORE}/chat_messages`)).toHaveLength(3);

  // A user's new role applies to the next message.
  await backstage.write(`ruoli_utenti/${STAFF.utente}`, { role: 'admin', locali_assegnati: [STORE_NAME] });
  await anna.waitForFunction(
    (store) => String(Reflect.get(globalThis, 'CURRENT_USER_LOCALS')) === store,
    STORE_NAME,
  );
  await anna.locator('#chat-input-text').press('Enter');
  await expect(bubble(boss, 'E adesso?')).toContainText('anna (ADMIN)');
});

for (const assigned of [[STORE_NAME, 'Bar'], ['ALL']])
  test(`when a store is deleted, its unread messages disappear for a manager of ${assigned}`, async ({
    backstage,
    workIn,
  }) => {
    await backstage.write('anagrafica_locali/Bar', { type: 'fisso' });
    await backstage.hire(STAFF.admin, { locali_assegnati: assigned });
    const boss = await workIn([], {}, { role: 'admin' });
    await backstage.write('anagrafica_locali/Bar/chat_messages/1', {
      channel: 'sala',
      text: 'Frigo rotto',
      senderEmail: STAFF.utente,
      isUrgent: true,
      timestamp: Date.now(),
    });
    const unread = boss.locator('#chat-badge');
    await expect(unread).toHaveText('1');
    await backstage.remove('anagrafica_locali/Bar');
    await expect(unread).toBeHidden();
  });

test('messages that a wrong clock dates in the future do not hide those written afterwards', async ({
  workIn,
}) => {
  const on = (day: number) => new Date(2026, 2, day, 9);
  const boss = await workIn([], {}, { role: 'admin', at: on(31) });
  const anna = await workIn([], {}, { at: on(31) });
  await openChannel(anna, 'Staff Sala');
  await say(anna, 'Buongiorno');
  await expect(boss.locator('#chat-badge')).toHaveText('1');
  await anna.locator('#chat-fab').click();
  for (const page of [boss, anna]) {
    await page.clock.setFixedTime(on(24));
    // Wait until the page has noticed the new date.
    await expect.poll(() => page.evaluate(() => localStorage.getItem('zelu_clock'))).toContain(`${+on(24)}`);
  }
  await openChannel(boss, 'Staff Sala');
  await say(boss, 'Il frigo è aperto!');
  await expect(boss.locator('.chat-message')).toContainText(['Buongiorno', 'Il frigo è aperto!']);
  await expect(anna.locator('#chat-badge')).toHaveText('1');
});

test('two colleagues who contact each other at the same time share one private room', async ({
  backstage,
  workIn,
}) => {
  test.slow();
  const HOUR = 3_600_000;
  const night = (hoursAgo: number, more: Fields = {}) => ({
    channel: 'global_azienda',
    text: `Da ${hoursAgo} ore`,
    senderEmail: 'luca@example.com',
    senderRole: 'utente',
    taggedUser: 'ALL',
    timestamp: Date.now() - hoursAgo * HOUR,
    ...more,
  });
  const toManager = night(1, { channel: 'sala', taggedUser: STAFF.superadmin });
  const boss = await workIn(
    [],
    {
      // The badge must not count the messages of a deleted store.
      '/anagrafica_locali/Chiuso/chat_messages/1': toManager,
      '/chat_globale/0': night(400 * 24),
      '/chat_globale/1': night(49),
      '/chat_globale/2': night(9),
      '/chat_globale/3': night(8, { taggedUser: STAFF.superadmin }),
      'chat_messages/1': night(7, { channel: 'cucina' }),
    },
    { role: 'admin' },
  );
  const manager = await workIn([], {}, { role: 'superadmin' });
  await expect(boss.locator('#chat-badge')).toHaveText('2');
  // The company manager's badge also counts unread messages from the stores.
  await expect(manager.locator('#chat-badge')).toHaveText('3');
  await backstage.write('anagrafica_locali/Bar/chat_messages/1', toManager);
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso' });
  await expect(manager.locator('#chat-badge')).toHaveText('4');

  const start = async (page: Page, colleague: string) => {
    await page.locator('#chat-fab').click();
    await page.getByRole('button', { name: 'Nuova Chat Privata' }).click();
    await page.locator('#chat-colleague').selectOption(colleague);
  };
  await Promise.all([start(boss, STAFF.superadmin), start(manager, STAFF.admin)]);
  await Promise.all([boss, manager].map((page) => page.getByRole('button', { name: 'Avvia Chat' }).click()));
  await expect(boss.getByText('Invia il primo messaggio privato.')).toBeVisible();
  await say(boss, 'Ci sei?');
  await expect(bubble(manager, 'Ci sei?')).toBeVisible();
  expect(await backstage.list('chat_private')).toHaveLength(1);

  // After a reload, the badge still counts only the messages that were not read on this device.
  await openChannel(boss, 'Chat Aziendale');
  await expect(boss.locator('.chat-note').first()).toHaveText(/ 20\d\d$/);
  await expect(boss.locator('#chat-badge')).toHaveText('1');
  await say(manager, 'Buonanotte');
  await expect(bubble(manager, 'Buonanotte')).toBeVisible();
  await boss.reload();
  await expect(boss.locator('#chat-badge')).toHaveText('2');
});

test('an offline message arrives as unread, even if the reader has opened the channel meanwhile', async ({
  backstage,
  workIn,
}) => {
  test.slow();
  const anna = await workIn([], {}, { device: devices['Pixel 7'] });
  const boss = await workIn([], {}, { role: 'admin' });
  const look = async (page: Page) => {
    await openChannel(page, 'Cucina');
    await expect(page.locator('#chat-messages')).not.toHaveText('Caricamento messaggi...');
    await page.locator('#chat-panel [data-cross]').click();
  };
  const unread = (page: Page) => page.locator('#chat-badge');
  await backstage.write(`${STORE}/chat_messages/1`, {
    channel: 'cucina',
    text: 'Buongiorno',
    senderEmail: 'luca@example.com',
    timestamp: Date.now(),
  });
  await expect(unread(anna)).toHaveText('1');
  await expect(unread(boss)).toHaveText('1');

  await look(anna);
  await anna.context().setOffline(true);
  await anna.locator('#chat-fab').click();
  await say(anna, 'Manca il latte');
  await anna.locator('#chat-panel [data-cross]').click();
  await openChannel(boss, 'Cucina');
  await say(boss, 'Il frigo è aperto!');
  await expect.poll(() => backstage.list(`${STORE}/chat_messages`)).toHaveLength(2);
  await boss.locator('#chat-panel [data-cross]').click();
  await anna.locator('#chat-fab').click();
  await anna.locator('#chat-panel [data-cross]').click();

  await anna.context().setOffline(false);
  await expect(unread(anna)).toHaveText('1');
  await expect(unread(boss)).toHaveText('1');
  await openChannel(boss, 'Cucina');
  await expect(unread(boss)).toBeHidden();
  await say(boss, 'Chi lo chiude?');
  await expect(unread(anna)).toHaveText('2');
});

test('on a kiosk, the user can mark a typed message as urgent, and it is sent once', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn([]);
  await page.evaluate(() => localStorage.setItem('haccp_kiosk_mode', 'true'));
  await openChannel(page, 'Staff Sala');
  await page.locator('#chat-input-text').click();
  const keys = page.locator('#virtual-keyboard');
  for (const key of 'sos') await keys.getByRole('button', { name: key, exact: true }).click();
  // The on-screen keyboard covers these buttons, so `force` clicks them anyway.
  await page.locator('#chat-urgent').click({ force: true });
  await page.getByRole('button', { name: 'Invia', exact: true }).click({ force: true });
  await expect(bubble(page, 'sos')).toHaveClass(/urgent/);
  await expect(keys).toBeHidden();
  await expect.poll(() => backstage.list(`${STORE}/chat_messages`)).toHaveLength(1);
  await expect(page.locator('.chat-message')).toHaveCount(1);
});

test("staff cannot post as another user, change others' messages, or read others' private chats", async ({
  address,
  backstage,
}) => {
  const message = (role: Role, more: Fields = {}) => ({
    senderEmail: STAFF[role],
    senderRole: role,
    text: 'Ciao',
    acknowledgedBy: [],
    ...more,
  });
  const ofStore = 'anagrafica_locali/Bar/chat_messages';
  const room = `chat_private/${STAFF.utente}_${STAFF.receptionist}`;
  const participants = [STAFF.receptionist, STAFF.utente];
  await Promise.all([
    backstage.write(`${ofStore}/1`, message('admin')),
    backstage.write('chat_globale/1', message('admin')),
  ]);
  const seenBy = (...roles: Role[]) => ({ acknowledgedBy: roles.map((role) => STAFF[role]) });

  const cases: [Role, path: string, fields: Fields, isAllowed: boolean][] = [
    ['utente', `${ofStore}/2`, message('utente'), true],
    ['utente', `${ofStore}/3`, message('admin'), false],
    ['lettore', `${ofStore}/3`, message('lettore'), false],
    ['utente', `${ofStore}/1`, { text: 'Altro' }, false],
    ['utente', `${ofStore}/1`, seenBy('receptionist'), false],
    ['utente', `${ofStore}/1`, seenBy('utente'), true],
    ['lettore', 'chat_globale/2', message('lettore'), true],
    ['lettore', 'chat_globale/3', message('admin'), false],
    ['lettore', 'chat_globale/1', { text: 'Altro' }, false],
    ['lettore', 'chat_globale/1', seenBy('lettore'), true],

    ['manutentore', room, { participants: [STAFF.manutentore, STAFF.utente] }, false],
    ['utente', room, { participants: [...participants, STAFF.manutentore] }, false],
    ['utente', 'chat_private/other', { participants }, false],
    ['receptionist', room, { participants }, true],
    ['utente', room, { participants: participants.toReversed() }, true],
    ['utente', `${room}/messages/1`, message('utente'), true],
    ['receptionist', `${room}/messages/2`, message('utente'), false],
    ['manutentore', `${room}/messages/2`, message('manutentore'), false],
    ['manutentore', `${room}/messages/1`, seenBy('manutentore'), false],
    ['receptionist', `${room}/messages/1`, seenBy('receptionist'), true],
  ];
  setLogLevel('silent');
  const roles = [...new Set(cases.map(([role]) => role))];
  const people = new Map(
    await Promise.all(
      roles.map(async (role) => {
        await backstage.hire(STAFF[role], { role });
        return [role, await openBackstage(address, STAFF[role])] as const;
      }),
    ),
  );
  for (const [role, path, fields, isAllowed] of cases) {
    const written = people.get(role)!.write(path, fields);
    if (isAllowed) await written;
    else await expect(written, `${role}: ${path} ${JSON.stringify(fields)}`).rejects.toThrow(/permission/i);
  }
  await expect(people.get('manutentore')!.list(`${room}/messages`)).rejects.toThrow(/permission/i);
  expect(await people.get('receptionist')!.list(`${room}/messages`)).toHaveLength(1);
  await Promise.all([...people.values()].map((person) => person.close()));
});

type Role = keyof typeof STAFF;
