/*
 * Stages a fictional store and photographs it for the documentation, one test per picture. Before
 * each test the store's English data and two staff accounts are written, because every test opens
 * its page on them. The overridden `visit` then opens each page with the same clock, language and
 * pixel density, so that pictures differ only where a test asks for it. Each test clicks its way
 * to one screen and ends in `take`, which converts the screenshot and writes it to disk.
 */
import { writeFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { STAFF } from '../accounts';
import type { Fields } from '../backstage';
import { test } from '../fixture';
import { enterStore, press } from '../steps';
import { company, NOW, TRATTORIA } from './company';

// `npm run pictures` takes the screenshots of the README again, and saves them in docs/pictures.

test.use({
  // Wraps the fixture's own `visit`. `device` is spread last, so a test can replace any default:
  // the phone test passes its own `at` and thereby overrides `NOW`.
  visit: ({ visit, address }, use) =>
    use((as, device) => {
      const language = { name: 'zelu_lingua', value: 'en' };
      // The language has to be in localStorage before the page loads, and localStorage belongs to
      // one origin, hence `address`.
      const storageState = { cookies: [], origins: [{ origin: address, localStorage: [language] }] };
      return visit(as, { at: NOW, locale: 'en-GB', deviceScaleFactor: 2, storageState, ...device });
    }),
});

test.beforeEach(async ({ backstage }) => {
  await backstage.writeMany(company('en'));
  await backstage.hire(STAFF.superadmin, { role: 'superadmin' });
  await backstage.hire(STAFF.utente, { role: 'utente', locali_assegnati: [TRATTORIA] });
});

test('picture of an opening check on a phone', async ({ backstage, visit }) => {
  const store = `anagrafica_locali/${TRATTORIA}`;
  const { APERTURA } = (await backstage.read(`${store}/config/checklist`))!;
  // Keeps the first two checks and adds a third of another type, so that the list is short enough
  // for the picture and shows both kinds.
  const checks = [...(APERTURA as Fields[]).slice(0, 2), { text: 'Fridges', type: 'tipo_freddo' }];
  await backstage.write(`${store}/config/checklist`, { APERTURA: checks });
  await backstage.remove(`${store}/checklist/APERTURA-0`);

  const morning = '2026-05-14T08:25+02:00';
  const page = await visit(STAFF.utente, { at: morning, viewport: { width: 390, height: 844 } });
  await enterStore(page, TRATTORIA);
  await press(page, 'START OPENING');
  // Answers the checks at positions 0 and 1 and leaves the added fridge check open.
  for (const check of [0, 1]) await page.getByRole('button', { name: 'YES' }).nth(check).click();
  await take(page, 'opening-check');
});

test('picture of the tables on a tablet', async ({ visit }) => {
  const page = await visit(STAFF.utente, { viewport: { width: 1024, height: 640 } });
  await enterStore(page, TRATTORIA);
  await press(page, 'Comande & KDS');
  await page.getByText('Dining room').waitFor();
  await page.getByRole('heading', { name: 'Tables' }).evaluate((heading) => {
    // `scrollIntoView` would put the heading right at the top edge; the margin keeps some space
    // above it.
    heading.style.scrollMargin = '1.5rem';
    heading.scrollIntoView();
  });
  await take(page, 'tables');
});

test('picture of the kitchen display', async ({ visit }) => {
  const page = await visit(STAFF.utente, { viewport: { width: 1184, height: 740 } });
  await enterStore(page, TRATTORIA);
  for (const name of ['Comande & KDS', 'KDS (CUCINA)', 'OPEN THE KITCHEN DISPLAY', /Cucina/])
    await press(page, name);
  await take(page, 'kitchen');
});

test('picture of the control room on a desktop screen', async ({ visit }) => {
  const page = await visit('manager', { viewport: { width: 1280, height: 968 } });
  await press(page, 'OVERVIEW');
  await take(page, 'control-room');
});

/** Saves a screenshot as WebP, which is smaller than JPEG. */
async function take(page: Page, name: string) {
  // The test machine may lack the fonts that the application prefers. Arial looks similar.
  await page.addStyleTag({ content: ':root { --font: Arial !important }' });
  await page.waitForTimeout(2000); // Wait for the figures of the control room, which arrive one after the other.
  const png = (await page.screenshot()).toString('base64');
  // The page itself does the conversion, since a browser canvas can encode WebP. With a scale
  // factor of 2, the phone's 390 × 844 viewport gives a picture of 780 × 1688 pixels.
  const webp = await page.evaluate(async (source) => {
    const picture = new Image();
    picture.src = source;
    await picture.decode();
    const canvas = Object.assign(document.createElement('canvas'), {
      width: picture.width,
      height: picture.height,
    });
    canvas.getContext('2d')!.drawImage(picture, 0, 0);
    return canvas.toDataURL('image/webp', 0.65);
  }, `data:image/png;base64,${png}`);
  // A data URL has its base64 data after the first comma. The path is relative to the working
  // directory, and an existing picture is overwritten.
  writeFileSync(`docs/pictures/${name}.webp`, Buffer.from(webp.split(',')[1]!, 'base64'));
}
