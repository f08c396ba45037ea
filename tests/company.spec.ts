/*
 * Checks the company settings from the manager's form to what other devices print, and the
 * compression of photos. The first test is one long story: each step builds on the data saved
 * before it, and a second page that was opened at the start shows when a change reaches other
 * devices. `picture` makes the uploads and `sizeOf` reads back what was stored, both with the
 * browser's own image code. The page's global functions are called directly where no button is
 * needed.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixture';
import { dialogText, pressDialogButton } from './steps';

// The company's data on printed documents, and the compression of pictures.

type Global = {
  /**
   * The page defines these names as globals. The casts to this type are unchecked, so a renamed
   * global shows only when the test runs.
   */
  openCompanySettings(): void;
  getLegalLocaleStr(): string;
  COMPANY_LOGO_BASE64: string | null;
  compressImageFile(file: File): Promise<File>;
};

/** A picture of the given size, drawn by the browser. */
const picture = async (page: Page, type: string, width: number, height: number) => ({
  name: 'logo',
  mimeType: type,
  buffer: Buffer.from(
    await page.evaluate(
      ([type, width, height]) => {
        // The canvas takes its size from the two properties. `toDataURL` returns a heading, a
        // comma and the base64 data, and only the part after the comma goes into the buffer.
        const canvas = Object.assign(document.createElement('canvas'), { width, height });
        canvas.getContext('2d')!.fillRect(0, 0, 9, 9);
        return canvas.toDataURL(type).split(',')[1]!;
      },
      [type, width, height] as const,
    ),
    'base64',
  ),
});

/**
 * Returns text such as `image/png 400 x 100`. The type is what stands between `data:` and the
 * first semicolon. An unreadable picture makes `decode` reject, which fails the test.
 */
const sizeOf = (page: Page, address: string) =>
  page.evaluate(async (source) => {
    const image = Object.assign(new Image(), { src: source });
    await image.decode();
    return `${source.slice(5, source.indexOf(';'))} ${image.naturalWidth} x ${image.naturalHeight}`;
  }, address);

test('the manager sets the company data, and a logo and a print language for all devices', async ({
  backstage,
  openOffice,
  visit,
}) => {
  await backstage.write('anagrafica_locali/Trattoria', { type: 'fisso' });
  await backstage.write('configurazione/azienda', { ragione_sociale: 'Old', piva: '0123' });
  // Opened before any change, to show later that an open page keeps its old settings until it is
  // reloaded.
  const elsewhere = await visit();
  const manager = await openOffice('GESTIONE TOTALE');
  await manager.getByRole('button', { name: 'Impostazioni Azienda' }).click();

  // Waits until the stored data is in the form. Otherwise, loading could overwrite what is typed
  // next.
  await expect(manager.locator('#azienda-piva')).toHaveValue('0123');
  // The outer spaces must be trimmed, and the tags must appear as text instead of making bold
  // type.
  await manager.locator('#azienda-ragione-sociale').fill(' Da Gino & <b>Figli</b> ');
  await manager.getByRole('button', { name: 'Salva Dati Azienda' }).click();
  await pressDialogButton(manager);
  await expect(manager.locator('#topbar-company-title')).toHaveText('Da Gino & <b>Figli</b>');
  expect(await backstage.read('configurazione/azienda')).toEqual({
    ragione_sociale: 'Da Gino & <b>Figli</b>',
    piva: '0123',
    sede_legale: '',
  });
  // A colleague has corrected the VAT number. Saving the old page must not undo that.
  await backstage.write('configurazione/azienda', { piva: '0456' });
  // The form still holds the number 0123, which was not touched here. The save must therefore
  // leave that field alone.
  await manager.locator('#azienda-sede-legale').fill('Via Roma 1');
  await manager.getByRole('button', { name: 'Salva Dati Azienda' }).click();
  await pressDialogButton(manager);
  expect(await backstage.read('configurazione/azienda')).toMatchObject({
    piva: '0456',
    sede_legale: 'Via Roma 1',
  });
  // After the save, the form also takes over the colleague's number.
  await expect(manager.locator('#azienda-piva')).toHaveValue('0456');

  const saveLogo = manager.getByRole('button', { name: 'Salva Logo' });
  const stored = async () => String((await backstage.read('system_control/company_settings'))?.logo_base64);
  // A width of 1200 is reduced to 400, and the height follows from 300 to 100. The second logo,
  // 300 wide, keeps its size. Each keeps its file type.
  await manager.locator('#company-logo-file').setInputFiles(await picture(manager, 'image/png', 1200, 300));
  await saveLogo.click();
  await expect(dialogText(manager)).toContainText('Logo Aziendale compresso e salvato');
  await pressDialogButton(manager);
  expect(await sizeOf(manager, await stored())).toBe('image/png 400 x 100');
  await manager.locator('#company-logo-file').setInputFiles(await picture(manager, 'image/jpeg', 300, 90));
  await saveLogo.click();
  await pressDialogButton(manager);
  const logo = await stored();
  expect(await sizeOf(manager, logo)).toBe('image/jpeg 300 x 90');
  // Name and type claim a PNG, so only reading the content can reveal that it is none.
  const broken = { name: 'logo.png', mimeType: 'image/png', buffer: Buffer.from('no picture') };
  await manager.locator('#company-logo-file').setInputFiles(broken);
  await saveLogo.click();
  await expect(dialogText(manager)).toContainText('non è un’immagine leggibile');
  await pressDialogButton(manager);
  // After the failure, the button must work again and the previous logo must still be stored.
  await expect(saveLogo).toBeEnabled();
  expect(await stored()).toBe(logo);

  await manager.locator('#company-legal-lang').selectOption('en');
  await manager.getByRole('button', { name: 'Salva Lingua Legale' }).click();
  await pressDialogButton(manager);
  const prints = (page: Page) =>
    page.evaluate(() => {
      const { getLegalLocaleStr, COMPANY_LOGO_BASE64 } = globalThis as unknown as Global;
      return [getLegalLocaleStr(), COMPANY_LOGO_BASE64];
    });
  expect(await prints(manager)).toEqual(['en-US', logo]);
  expect(await prints(elsewhere)).toEqual(['it-IT', null]);
  await elsewhere.reload();
  // The globals appear only after the scripts have run, and reading them earlier would throw.
  // Their values may come later still, hence the polling below.
  await elsewhere.waitForFunction(() => 'getLegalLocaleStr' in globalThis);
  await expect.poll(() => prints(elsewhere)).toEqual(['en-US', logo]);

  // On a slow network, the server's answer still replaces the cached one.
  await backstage.write('system_control/company_settings', { legal_lang: 'it' });
  // Delays the database requests by 1.5 s, so that the page starts with its cached `en`. A request
  // can be gone by then, for instance after a reload, and that error is ignored.
  await elsewhere.route(/documents|channel/, async (request) => {
    await new Promise((late) => setTimeout(late, 1500));
    await request.continue().catch(() => {});
  });
  await elsewhere.reload();
  await elsewhere.waitForFunction(() => 'getLegalLocaleStr' in globalThis);
  await expect.poll(() => prints(elsewhere)).toEqual(['it-IT', logo]);
});

test('a store manager cannot open the company settings', async ({ backstage, visit }) => {
  await backstage.hire('boss@example.com', { role: 'admin' });
  const boss = await visit('boss@example.com');
  // Calls the function directly, without a menu, so the function itself must refuse a store
  // manager.
  await boss.evaluate(() => void (globalThis as unknown as Global).openCompanySettings());
  await expect(dialogText(boss)).toHaveText('Accesso riservato al Superadmin.');
});

test('photos are compressed and turned upright, and a PDF stays as it is', async ({ visit }) => {
  const page = await visit();
  await page.waitForFunction(() => 'compressImageFile' in globalThis);
  const compressed = await page.evaluate(async () => {
    const { compressImageFile } = globalThis as unknown as Global;
    // Keeps the browser's own function, because `heldUpright` replaces the global one. `describe`
    // needs the real one to measure results.
    const look = createImageBitmap;
    const drawn = async (width: number, height: number, name: string) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done));
      return new File([blob!], name, { type: 'image/png' });
    };
    const describe = async (file: File) => {
      const small = await compressImageFile(file);
      const bitmap = await look(small);
      return `${small.name} ${small.type} ${bitmap.width} x ${bitmap.height}`;
    };
    // Many phones store an upright photo in landscape, with an EXIF note to rotate it.
    const heldUpright = async () => {
      const note = [255, 225, 0, 34, 69, 120, 105, 102, 0, 0, 77, 77, 0, 42, 0, 0, 0, 8, 0, 1, 1, 18, 0, 3];
      const turned = new Uint8Array([...note, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0]);
      // The application's own compression supplies the JPEG into which the note is inserted.
      const lying = await compressImageFile(await drawn(800, 600, 'camera'));
      // Simulates older iPads and iPhones: they ignore the note in a photo (EXIF) that says how to turn it.
      window.createImageBitmap = () => look(lying);
      // A JPEG starts with a two-byte marker. The note must come directly after it, before the
      // rest of the picture.
      return new File([lying.slice(0, 2), turned, lying.slice(2)], 'camera', { type: lying.type });
    };
    const pdf = new File(['%PDF'], 'sheet.pdf', { type: 'application/pdf' });
    // The entries run in order, so the first two finish before `heldUpright` replaces
    // `createImageBitmap`. The PDF is compared inside the page, because the identity of a file
    // cannot be checked from outside.
    return [
      await describe(await drawn(1500, 700, 'my.site.png')),
      await describe(await drawn(800, 2000, 'photo')),
      await describe(await heldUpright()),
      (await compressImageFile(pdf)) === pdf,
      await compressImageFile(new File(['text'], 'a.txt')).catch((error: Error) => error.message),
    ];
  });
  // The width is limited to 1000: 700 x 1000 / 1500 gives 466.7, rounded to 467. The height of
  // 2000 is not limited. Only the last ending of a name is replaced, and a name without one gets
  // none.
  expect(compressed).toEqual([
    'my.site.jpg image/jpeg 1000 x 467',
    'photo image/jpeg 800 x 2000',
    'camera image/jpeg 600 x 800',
    true,
    'il file scelto non è un’immagine leggibile.',
  ]);
});
