import type { Route } from '@playwright/test';
import { expect, test } from './fixture';
import { told } from './steps';

const READINGS = 'anagrafica_locali/Bar/registrazioni';

/** Queues a photo for each of these readings, the way a reading is saved without a network. */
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

test('photos wait for the network, and one whose record is gone holds up no other', async ({
  backstage,
  visit,
}) => {
  await backstage.hire('cook@example.com', { role: 'utente' });
  const waiting = { valore: 4, url_immagine: 'in_attesa_di_rete' };
  for (const reading of ['first', 'third']) await backstage.write(`${READINGS}/${reading}`, waiting);
  const photoOf = async (reading: string) =>
    (await backstage.read(`${READINGS}/${reading}`))?.url_immagine as string;

  const cook = await visit('cook@example.com');
  const badge = cook.locator('#offline-badge');
  await cook.context().setOffline(true);
  await expect(badge).toBeVisible();
  await cook.evaluate(queuePhotos, ['first', 'second', 'third']);

  await cook.context().setOffline(false);
  await expect(badge).toBeHidden();
  await expect(told(cook)).toContainText('Sincronizzazione di 3 foto');
  await expect.poll(() => photoOf('third')).toMatch(/^http/);
  expect(await (await fetch(await photoOf('first'))).text()).toBe('first');

  // The one that failed has stayed: it goes out at the next start, now that its record is there again.
  await backstage.write(`${READINGS}/second`, waiting);
  await cook.reload();
  await expect.poll(() => photoOf('second')).toMatch(/^http/);
  await expect(cook.locator('#sys-modal')).toBeHidden();
});

test('a photo that is left here while others are on their way follows them', async ({ backstage, visit }) => {
  await backstage.hire('cook@example.com', { role: 'utente' });
  const readings = ['first', 'second'];
  for (const reading of readings) await backstage.write(`${READINGS}/${reading}`, { valore: 4 });
  const cook = await visit('cook@example.com');
  const leaveSecond = async (route: Route) => {
    await cook.evaluate(queuePhotos, ['second']);
    await route.continue();
  };
  await cook.context().route('**/*haccp_first*', leaveSecond, { times: 1 });
  await cook.context().setOffline(true);
  await cook.evaluate(queuePhotos, ['first']);
  await cook.context().setOffline(false);
  for (const reading of readings)
    await expect
      .poll(async () => (await backstage.read(`${READINGS}/${reading}`))?.url_immagine)
      .toMatch(/^http/);
});
