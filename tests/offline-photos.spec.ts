import { join } from 'node:path';
import type { Route } from '@playwright/test';
import { expect, test } from './fixture';
import { dialogText, enterStore, pressDialogButton, waitUntilCached } from './steps';

const READINGS = 'anagrafica_locali/Bar/registrazioni';

/** Queues a photo for each of these readings, as if they were saved without a network. */
function queuePhotos(readings: string[]) {
  const opening = indexedDB.open('Zelu_HACCP');
  opening.onupgradeneeded = () => opening.result.createObjectStore('offline_photos_queue');
  return new Promise<void>((done) => {
    opening.onsuccess = () => {
      const writing = opening.result.transaction('offline_photos_queue', 'readwrite');
      for (const docId of readings) {
        const photo = {
          fileBlob: new Blob([docId], { type: 'image/jpeg' }),
          storagePath: `foto_rilevazioni/haccp_${docId}.jpg`,
          targets: [{ collection: 'anagrafica_locali/Bar/registrazioni', docId, urlField: 'url_immagine' }],
        };
        writing.objectStore('offline_photos_queue').add(photo, `photo_${docId}`);
      }
      writing.oncomplete = () => done();
    };
  });
}

test('queued photos are sent when the network returns, even if one photo has no record yet', async ({
  backstage,
  visit,
}) => {
  await backstage.hire('anna@example.com', { role: 'utente' });
  const waiting = { valore: 4, url_immagine: 'in_attesa_di_rete' };
  for (const reading of ['first', 'third']) await backstage.write(`${READINGS}/${reading}`, waiting);
  const photoOf = async (reading: string) =>
    (await backstage.read(`${READINGS}/${reading}`))?.url_immagine as string;

  const cook = await visit('anna@example.com');
  const badge = cook.locator('#offline-badge');
  await waitUntilCached(cook);
  await cook.context().setOffline(true);
  await expect(badge).toBeVisible();
  await cook.evaluate(queuePhotos, ['first', 'second', 'third']);

  await cook.context().setOffline(false);
  await expect(badge).toBeHidden();
  await expect(dialogText(cook)).toContainText('Sincronizzazione di 3 foto');
  await expect.poll(() => photoOf('third')).toMatch(/^http/);
  expect(await (await cook.request.get(await photoOf('first'))).text()).toBe('first');
  await pressDialogButton(cook);

  // The second photo is uploaded, but the reading that it belongs to does not exist yet. The next message about uploads
  // does not count this photo again.
  await cook.context().setOffline(true);
  await expect(badge).toBeVisible();
  await backstage.write(`${READINGS}/fourth`, waiting);
  await cook.evaluate(queuePhotos, ['fourth']);
  await cook.context().setOffline(false);
  await expect(dialogText(cook)).toContainText('Sincronizzazione di 1 foto');
  await expect.poll(() => photoOf('fourth')).toMatch(/^http/);

  // Now the record of the second photo exists. After a reload, the page saves the photo's address in it.
  await backstage.write(`${READINGS}/second`, waiting);
  await cook.reload();
  await expect.poll(() => photoOf('second')).toMatch(/^http/);
  await expect(cook.locator('#sys-modal')).toBeHidden();
});

test('a photo queued during the upload of another one is sent, too', async ({ backstage, visit }) => {
  await backstage.hire('anna@example.com', { role: 'utente' });
  const readings = ['first', 'second'];
  for (const reading of readings) await backstage.write(`${READINGS}/${reading}`, { valore: 4 });
  const cook = await visit('anna@example.com');
  const leaveSecond = async (route: Route) => {
    await cook.evaluate(queuePhotos, ['second']);
    await route.continue();
  };
  await cook.context().route('**/*haccp_first*', leaveSecond, { times: 1 });
  await waitUntilCached(cook);
  await cook.context().setOffline(true);
  await cook.evaluate(queuePhotos, ['first']);
  await cook.context().setOffline(false);
  for (const reading of readings)
    await expect
      .poll(async () => (await backstage.read(`${READINGS}/${reading}`))?.url_immagine)
      .toMatch(/^http/);
});

test('signing out warns of an unsent photo, and uploading a photo twice does not break its link', async ({
  backstage,
  visit,
}) => {
  await backstage.write('anagrafica_locali/Bar', { type: 'fisso', features: { macchinari: true } });
  await backstage.write('anagrafica_locali/Bar/macchinari/Frigo', { name: 'Frigo', min: 0, max: 4 });
  await backstage.hire('anna@example.com', { role: 'utente' });
  const cook = await visit('anna@example.com');
  await enterStore(cook, 'Bar');
  const attempts: Route[] = [];
  await cook.context().route('**/v0/b/*/o?name=*', (route) => void attempts.push(route));
  // An iPad often refuses to store a file, and aborts the current transaction when it falls asleep.
  await cook.evaluate(() => {
    const { add } = IDBObjectStore.prototype;
    let hasSlept = false;
    IDBObjectStore.prototype.add = function (entry, key) {
      if (Object.values(entry).some((part) => part instanceof Blob)) throw new Error('Error preparing Blob');
      const adding = add.call(this, entry, key);
      if (!hasSlept && this.name === 'offline_photos_queue') this.transaction.abort();
      hasSlept ||= this.name === 'offline_photos_queue';
      return adding;
    };
  });
  await cook.locator('#tab-rilevazione').click();
  await cook.getByRole('button', { name: 'Frigo' }).click();
  await cook
    .locator('#cameraInput')
    .setInputFiles(join(import.meta.dirname, '../app/public/icona_app_192.png'));
  await cook.locator('#res-temp-input').fill('3');
  await cook.locator('#btn-save-haccp').click();
  await expect(cook.locator('#sys-modal-title')).toHaveText('Salvato Offline');
  await pressDialogButton(cook);

  await cook.locator('#logout-btn').click();
  await expect(dialogText(cook)).toContainText('1 foto');
  await pressDialogButton(cook, 'Annulla');
  // The second attempt to upload the photo arrives before the first one.
  const photo = async () => (await backstage.list(READINGS))[0]?.url_immagine as string;
  await attempts[1]!.continue();
  await expect.poll(photo).toMatch(/^http/);
  const late = cook.waitForResponse('**/v0/b/*/o?name=*');
  await attempts[0]!.continue();
  expect((await late).ok()).toBe(true);
  expect((await cook.request.get(await photo())).status()).toBe(200);
});

test('a photo that could not be sent is retried automatically', async ({ backstage, visit }) => {
  await backstage.hire('anna@example.com', { role: 'utente' });
  await backstage.write(`${READINGS}/first`, { valore: 4 });
  const cook = await visit('anna@example.com');
  await cook.evaluate(queuePhotos, ['first']);
  await cook.clock.install();
  const lose = (route: Route) => route.abort();
  await cook.context().route('**/*haccp_first*', lose);
  const lost = cook.waitForEvent('requestfailed', (request) => request.url().includes('haccp_first'));
  await cook.reload();
  await lost;
  const givenUp = cook.waitForEvent('console', (message) => message.text().includes('non inviata'));
  await cook.clock.fastForward(15_000);
  await givenUp;
  await cook.context().unroute('**/*haccp_first*', lose);
  await cook.clock.fastForward(60_000);
  await expect.poll(async () => (await backstage.read(`${READINGS}/first`))?.url_immagine).toMatch(/^http/);
});
