/*
 * Runs the storage and functions clients of the real client package inside a browser page, against
 * a freshly installed server. Each test does its work in one `page.evaluate` call and returns
 * plain values, because references, tasks and errors of the client cannot leave the page intact. A
 * single `expect` in the test then compares them. Refusals and missing files are compared by their
 * error codes.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from './fixture';

test('files can be uploaded, listed, downloaded and deleted', async ({ visit }) => {
  const page = await visit();
  const answers = await page.evaluate(async () => {
    const { storage, ref, uploadBytes, uploadBytesResumable, uploadString, getDownloadURL, getBytes } = cloud;
    const { getMetadata, listAll, deleteObject } = cloud;
    // The spaces and the accented letter in this path must survive the encoding in the address of
    // each request.
    const folder = ref(storage, 'foto/Bar Centrale/è 1');
    const photo = ref(folder, 'photo.jpg');
    await uploadBytes(photo, new Uint8Array([1, 2, 3]), {
      contentType: 'image/jpeg',
      customMetadata: { by: 'Anna' },
    });
    await uploadString(ref(folder, 'notes/page.html'), '<script>alert(1)</script>', 'raw', {
      contentType: 'text/html',
    });
    // A byte keeps the remainder of the index divided by 256, so 255 is followed by 0. With this
    // pattern, a lost or shifted byte shows in the comparison below.
    const large = new Uint8Array(900_000).map((_, index) => index);
    const steps: number[] = [];
    const upload = uploadBytesResumable(ref(folder, 'film.mp4'), large);
    upload.on('state_changed', ({ bytesTransferred }) => void steps.push(bytesTransferred));
    await upload;

    const { items, prefixes } = await listAll(folder);
    const { size, contentType, customMetadata } = await getMetadata(photo);
    const film = new Uint8Array(await getBytes(ref(folder, 'film.mp4')));
    const address = await getDownloadURL(photo);
    const shown = await fetch(address);
    // Deleted only after the listing and the first download. `afterwards` and `missing` below need
    // the photo to be gone.
    await deleteObject(photo);
    return {
      listed: [...items, ...prefixes].map(({ name }) => name),
      described: { size, contentType, customMetadata },
      steps: steps.length > 2,
      film: film.length === large.length && film.every((byte, index) => byte === large[index]),
      shown: [...new Uint8Array(await shown.arrayBuffer())],
      afterwards: (await fetch(address, { cache: 'no-store' })).status,
      missing: await getMetadata(photo).catch(({ code }) => code),
      page: (await fetch(await getDownloadURL(ref(folder, 'notes/page.html')))).headers.get(
        'content-disposition',
      ),
    };
  });
  expect(answers).toEqual({
    listed: ['film.mp4', 'photo.jpg', 'notes'],
    described: { size: 3, contentType: 'image/jpeg', customMetadata: { by: 'Anna' } },
    steps: true,
    film: true,
    shown: [1, 2, 3],
    afterwards: 403,
    missing: 'storage/object-not-found',
    page: expect.stringContaining('attachment'),
  });
});

test('without a sign-in, files are refused, and an unknown function is reported as not found', async ({
  visit,
}) => {
  // `null` skips the sign-in. Without an argument, `visit` would sign in as the manager.
  const page = await visit(null);
  const answers = await page.evaluate(async () => {
    const { storage, ref, uploadBytes, getBytes, functions, httpsCallable } = cloud;
    // Turns a refusal into its code. A call that succeeds by mistake gives its result instead, and
    // the comparison fails.
    const code = (promise: Promise<unknown>) => promise.catch((error) => error.code);
    return [
      await code(uploadBytes(ref(storage, 'foto/a.jpg'), new Uint8Array(1))),
      await code(getBytes(ref(storage, 'foto/a.jpg'))),
      await code(httpsCallable(functions, 'nothing')({ any: 'thing' })),
    ];
  });
  expect(answers).toEqual(['storage/unauthorized', 'storage/unauthorized', 'functions/not-found']);
});

test('the server reads the number on a photo of a display, or reports a failure', async ({ visit }) => {
  const photo = readFileSync(
    join(import.meta.dirname, '../../server/thermometer/samples/green-minus-15.3.jpg'),
  );
  const page = await visit();
  const answers = await page.evaluate(async (image) => {
    const { functions, httpsCallable } = cloud;
    const analyzeImage = httpsCallable(functions, 'analyzeImage');
    // An unreadable image does not reject the call: the failure arrives as ordinary data.
    return [(await analyzeImage({ image })).data, (await analyzeImage({ image: 'bm8gcGhvdG8=' })).data];
  }, photo.toString('base64'));
  expect(answers).toEqual([{ success: true, rawText: '-15.3' }, { success: false }]);
});
