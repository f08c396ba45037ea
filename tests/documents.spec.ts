import type { Page } from '@playwright/test';
import type { Backstage } from './backstage';
import { expect, type Fixtures, test } from './fixture';
import { answer, told } from './steps';

// The papers that an inspector asks for, which nobody has to enter a store for.

/** The calendar day so many days from now, and as the page writes it. */
function dayIn(days: number) {
  const day = new Date();
  day.setDate(day.getDate() + days);
  const [year, month, date] = [day.getFullYear(), day.getMonth() + 1, day.getDate()];
  const two = (figure: number) => String(figure).padStart(2, '0');
  return { stored: `${year}-${two(month)}-${two(date)}`, shown: `${date}/${month}/${year}` };
}

/** Signs somebody in who has the stores to choose from. */
async function comeTo(backstage: Backstage, visit: Fixtures['visit'], role: string) {
  await backstage.hire(`${role}@example.com`, { role });
  return visit(`${role}@example.com`);
}

async function openDocuments(page: Page, store: string) {
  const group = page.locator('#location-buttons-list details', { hasText: store });
  if ((await group.getAttribute('open')) === null) await group.locator('summary').click();
  await page.getByRole('button', { name: `Fascicolo Documenti: ${store}` }).click();
  await expect(page.locator('#topbar-locale-title')).toHaveText(`📁 ${store}`);
}

const tabs = (page: Page) => page.locator('#doc-tabs-container .tab:visible');

test('a van shows its insurance, and a large file arrives whole or not at all', async ({
  backstage,
  visit,
}) => {
  test.slow();
  await backstage.write('anagrafica_locali/Furgone', { type: 'mobile', features: { sds: true } });
  await backstage.write('anagrafica_locali/Camion', { type: 'mobile' });
  const page = await comeTo(backstage, visit, 'admin');
  await openDocuments(page, 'Furgone');
  await expect(tabs(page)).toHaveText('🚚 MEZZO');
  await expect(page.getByRole('button', { name: 'STAMPA' })).toBeHidden();
  const list = page.locator('#mezzo-docs-list');
  await expect(list).toHaveText('Nessun documento caricato per questo mezzo.');

  const button = page.locator('#btn-upload-mezzo');
  await page.clock.install();
  // The network is lost when the first part of the file has left.
  const lost = /upload_id=/;
  let parts = 0;
  await page.route(lost, (request) => (parts++ ? request.abort() : request.continue()));
  await page.locator('#mezzo-doc-expiry').fill('2027-03-05');
  await page.locator('#mezzo-doc-name').fill('Assicurazione');
  await page.locator('#mezzo-doc-file').setInputFiles({
    name: 'polizza 2026.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.alloc(20_000_000, 'x'),
  });
  await button.click();
  await expect(button).toHaveText(/^⏳ Caricamento in corso... [1-9]\d?%$/);
  await page.clock.fastForward('00:30');
  await expect(told(page)).toContainText('Errore caricamento: ');
  await answer(page);
  expect(await backstage.list('anagrafica_locali/Furgone/documenti_mezzo')).toEqual([]);

  // Whoever tries again finds everything as it was.
  await page.unroute(lost);
  await button.click();
  await expect(told(page)).toHaveText('✅ Documento del mezzo salvato con successo!');
  await expect(page.locator('#mezzo-doc-name')).toHaveValue('');
  await expect(list.locator('li')).toContainText(['Assicurazione Scadenza: 5/3/2027']);
  const [paper] = await backstage.list('anagrafica_locali/Furgone/documenti_mezzo');
  expect(paper).toMatchObject({ nome: 'Assicurazione', scadenza: '2027-03-05' });
  expect(paper!.file_path).toMatch(/^locali_docs\/Furgone\/\d+_polizza 2026\.pdf$/);
  const address = await list.getByRole('link', { name: 'Apri' }).getAttribute('href');
  expect((await (await page.request.get(address!)).body()).length).toBe(20_000_000);

  // What was typed for one van is not filed under the next, which shows nothing of the first.
  await page.locator('#mezzo-doc-name').fill('Libretto');
  await page.getByRole('button', { name: 'INDIETRO' }).click();
  await openDocuments(page, 'Camion');
  await expect(list).toHaveText('Nessun documento caricato per questo mezzo.');
  await expect(page.locator('#mezzo-doc-name')).toHaveValue('');
});

test('extinguishers announce their inspection, and the papers of the company stand in every store', async ({
  backstage,
  openOffice,
  visit,
}) => {
  test.slow();
  const place = 'anagrafica_locali/Trattoria';
  const features = { sds: false, pest_control: false, sicurezza: true };
  await backstage.write(place, { type: 'fisso', features });
  await backstage.write(`${place}/sicurezza_docs/old`, { nome: 'Planimetria <b>' });
  for (const [name, days] of [
    ['31', 31],
    ['30', 30],
    ['oggi', 0],
    ['ieri', -1],
  ] as const)
    await backstage.write(`${place}/sicurezza_presidi/${name}`, {
      nome: name,
      ubicazione: '',
      scadenza: dayIn(days).stored,
    });

  const cook = await comeTo(backstage, visit, 'utente');
  await openDocuments(cook, 'Trattoria');
  await expect(tabs(cook)).toHaveText('🛡️ SICUREZZA 81/08');
  const items = cook.locator('#sic-presidi-list li');
  await expect(items).toHaveText([/ieri.*SCADUTO!/s, /oggi.*IN SCADENZA/s, /30.*IN SCADENZA/s, /31/]);
  await expect(items.last()).not.toContainText('SCADENZA');

  // Staff add, and delete nothing.
  await cook.locator('#sic-presidio-nome').fill('Estintore');
  await cook.locator('#btn-save-presidio').click();
  await expect(told(cook)).toHaveText('Nome e Data di scadenza sono obbligatori.');
  await answer(cook);
  await cook.locator('#sic-presidio-scadenza').fill('2020-01-31');
  await cook.locator('#btn-save-presidio').click();
  await expect(items.first()).toContainText('Scadenza: 31/1/2020 🚨 SCADUTO!');
  await cook.locator('#btn-sic-dpi').click();
  await cook.locator('#sic-dpi-dipendente').fill('Anna');
  await cook.locator('#sic-dpi-tipo').fill('Guanti');
  await cook.locator('#btn-save-dpi').click();
  await expect(cook.locator('#sic-dpi-list li')).toContainText(`Consegnato il: ${dayIn(0).shown}`);
  await expect(cook.locator('#sic-dpi-data')).toHaveValue(dayIn(0).stored);
  await cook.locator('#btn-sic-docs').click();
  await expect(cook.locator('#sic-docs-list li')).toContainText(
    'Planimetria <b> Caricato il: Data non disponibile',
  );
  await expect(cook.getByRole('button', { name: /Elimina/ })).toHaveCount(0);

  const office = await openOffice('GESTIONE TOTALE');
  await office.getByRole('button', { name: 'Gestisci Documenti Globali' }).click();
  await office.locator('#global-doc-name').fill('DVR 2026');
  await office
    .locator('#global-doc-file')
    .setInputFiles({ name: 'dvr.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') });
  await office.locator('#btn-save-global-doc').click();
  await expect(told(office)).toHaveText('🌍 Documento Aziendale Globale archiviato!');
  await expect(cook.locator('#sic-docs-global-list li')).toContainText('DVR 2026');
  await office.getByRole('button', { name: 'Elimina: DVR 2026' }).click();
  await answer(office, 'Conferma');
  await expect(cook.locator('#sic-docs-global-list')).toHaveText('Nessun documento aziendale globale.');
});
