/*
 * Drives the labels screen in a browser and checks what comes out on paper, either as a job for a
 * simulated label printer or through the print frame of the page. The simulated printer keeps its
 * jobs in a global array inside the page, so it has to be installed once the page is loaded and
 * before the first mobile print. Jobs are then taken out of that array, decoded back into rows of
 * dots and checked for content and margins. PC labels are read from their frame, and one test also
 * turns them into a PDF to count the letters. Other tests cover store settings, the head office
 * catalogue, offline warnings and filters.
 */
import { inflateSync } from 'node:zlib';
import type { Page } from '@playwright/test';
import { expect, STORE, test } from './fixture';
import { enterStore } from './steps';

/** Simulates the Android app with a label printer that records its jobs. */
const putPrinterBeside = (page: Page) =>
  page.evaluate(() => {
    // Each send adds two entries, the connection text and then the data. The array and the object
    // below become globals, so that later scripts in the page can empty the one and switch the
    // other off.
    const printed: string[] = [];
    const sockets = {
      isOn: true,
      async connect(address: string, port: number) {
        // The flag is read at each connection, so setting it to false from a test makes the next
        // print fail.
        if (!sockets.isOn) throw new Error('no route');
        return `${address}:${port}`;
      },
      send: async (connection: string, data: string) => void printed.push(connection, data),
      disconnect: async () => {},
    };
    Object.assign(globalThis, { printed, androidShell: { sockets } });
  });

interface Label {
  quantity: string;
  /** The printed dots, one text for each row: `#` is black. */
  rows: string[];
}

/** Returns the labels printed since the last call, and the printer's address. */
async function printedBy(page: Page): Promise<{ at: string; labels: Label[] }> {
  // Printing finishes some time after the click, so this waits for the first entry. It fails if
  // nothing is printed at all.
  await expect.poll(() => page.evaluate('printed.length')).toBeGreaterThan(0);
  // Emptying the array with the same call that reads it keeps this job out of the next call's
  // result. The first two entries are the connection and the data of one send.
  const [at, data] = await page.evaluate<string[]>('printed.splice(0)');
  // Latin-1 maps every byte to exactly one character, so the string positions below are byte
  // positions and charCodeAt returns the byte itself. UTF-8 would garble the picture data.
  let job = Buffer.from(data!, 'base64').toString('latin1');
  const labels: Label[] = [];
  // Each round cuts one complete label off the front, from its SIZE line to its PRINT line, until
  // nothing is left. Any deviation from the expected commands makes the pattern return null, and
  // the destructuring then throws.
  while (job) {
    const [start, width, height] =
      /^SIZE 48 mm, 30 mm\r\nGAP 2 mm, 0\r\nDIRECTION 1\r\nCLS\r\nBITMAP 0,0,(\d+),(\d+),0,/.exec(job)!;
    // The width counts bytes, not dots. A width of 96 and a height of 472 give 45,312 bytes, and
    // each row then has 768 dots. The length must come from the header, since picture bytes can
    // look like line breaks.
    const dots = job.slice(start!.length, start!.length + Number(width) * Number(height));
    const [end, quantity] = /^\r\nPRINT (\d+),1\r\n/.exec(job.slice(start!.length + dots.length))!;
    // Padding restores the leading zeros that toString drops. Without it, byte 5 would become 101
    // instead of 00000101, and all later dots would shift.
    const bits = [...dots].map((byte) => byte.charCodeAt(0).toString(2).padStart(8, '0')).join('');
    // A zero bit is a black dot, so 01111111 becomes #1111111.
    const rows = Array.from({ length: Number(height) }, (_, row) =>
      bits.slice(row * Number(width) * 8, (row + 1) * Number(width) * 8).replace(/0/g, '#'),
    );
    labels.push({ quantity: quantity!, rows });
    job = job.slice(start!.length + dots.length + end!.length);
  }
  return { at: at!, labels };
}

/** Expects a printed label with an empty margin, since printers cut off the margin. */
function expectWhole(rows: string[]) {
  const columns = rows[0]!.length;
  // The margin is the outer 8 dots on each side. With 236 rows, rows 0 to 7 and 228 to 235 belong
  // to it, while rows 8 and 227 do not.
  const inMargin = (row: number, column: number) =>
    Math.min(row, column, rows.length - 1 - row, columns - 1 - column) < 8;
  // Yields one entry for each black dot, telling whether it lies in the margin.
  const black = rows.flatMap((dots, row) =>
    [...dots].flatMap((dot, column) => (dot === '#' ? [inMargin(row, column)] : [])),
  );
  // An empty label would have no dots in the margin either, so the label must also carry a good
  // amount of black.
  expect(black.length).toBeGreaterThan(2000);
  expect(black).not.toContain(true);
}

/** Counts the letters on a printed page. The PDF stores each as four hexadecimal digits. */
async function lettersOnPaper(page: Page) {
  const pdf = await page.pdf({ preferCSSPageSize: true });
  // Finds the compressed streams and their byte lengths. Latin-1 keeps the match positions equal
  // to byte offsets, which the subarray below relies on.
  const parts = pdf.toString('latin1').matchAll(/\/FlateDecode[^>]*\/Length (\d+)[^>]*>>\s*stream\r?\n/g);
  const drawn = [...parts].map(({ 0: head, 1: length, index }) =>
    inflateSync(pdf.subarray(index + head.length, index + head.length + Number(length))).toString('latin1'),
  );
  // Adds up the hexadecimal strings that are drawn as text: <00480049> has eight digits and counts
  // as two letters.
  return [...drawn.join().matchAll(/<(\w+)> Tj/g)].reduce((sum, [, letters]) => sum + letters!.length / 4, 0);
}

test('a printed label contains all text that the screen shows, including the weekday', async ({ workIn }) => {
  const product = (nome: string) => ({ nome, categoria: 'Freschi', ore_apertura: 24 });
  // The second name only just fits into the label.
  const names = ['Pesto', 'Lasagna alla bolognese della casa'];
  // The clock stands at Monday 5 January, 09:30, so a shelf life of 24 hours ends on Tuesday, the
  // "Mar 06 Gen" expected below.
  const page = await workIn(
    ['etichette'],
    Object.fromEntries(
      names.flatMap((name, code) => [
        [`/catalogo_etichette_master/${code}`, product(name)],
        [`etichette_attive/${code}`, { nome: name }],
      ]),
    ),
    { at: '2026-01-05T09:30' },
  );
  await page.locator('#tab-labels').click();
  // A separate page receives a copy of the label, because a PDF of the app's own page would
  // contain the whole screen.
  const paper = await page.context().newPage();
  for (const name of names) {
    await page.getByRole('button', { name }).click();
    await page.getByRole('button', { name: 'STAMPA DA PC' }).click();
    const label = page.frameLocator('.label-frame').locator('html');
    await expect(label).toContainText('Mar 06 Gen');
    // The outer HTML does not include the doctype. Without adding it, the copy would be laid out
    // in quirks mode and could differ from the label.
    await paper.setContent(`<!doctype html>${await label.evaluate(({ outerHTML }) => outerHTML)}`);
    const words = await paper.locator('.label').innerText();
    // Line breaks do not count as letters.
    const { length } = words.replaceAll('\n', '');
    // Allows at most two letters fewer than the text has: 80 characters need at least 78 on paper.
    // Text that is cut off at the edge of the label makes the count drop.
    expect(await lettersOnPaper(paper), words).toBeGreaterThan(length - 3);
    // Simulates a closed print dialog.
    await expect(async () => {
      // The key press is repeated until the frame is gone, with a short wait each time. The frame
      // has to go before the next round, which looks for its label under the same selector.
      await page.keyboard.press('Shift');
      await expect(page.locator('.label-frame')).toHaveCount(0, { timeout: 100 });
    }).toPass();
  }
});

test('a store adds a product, sets its own shelf life, and prints labels from thawing to cooking', async ({
  backstage,
  workIn,
}) => {
  const page = await workIn(
    ['etichette'],
    {
      '/catalogo_etichette_master/BUN-01': {
        codice: 'BUN-01',
        nome: 'Pane Hamburger',
        categoria: 'Congelati',
        ore_scongelamento_pronto: 4,
        ore_scongelamento_scadenza: 48,
        ore_apertura: 72,
        ore_linea: 4,
        ore_cottura: 2,
      },
    },
    { role: 'admin', at: '2026-01-05T09:30' },
  );
  await putPrinterBeside(page);
  await page.locator('#tab-labels').click();
  await expect(page.getByText('Nessun prodotto configurato in questo store.')).toBeVisible();

  await page.getByRole('button', { name: 'Configura Store' }).click();
  await page.getByRole('textbox', { name: 'Indirizzo IP' }).fill(' 192.168.1.50 ');
  // A colleague's change does not overwrite what the user is typing.
  await backstage.write(`${STORE}/config/label_printer`, { ip: '192.168.1.9' });
  // Waits until the colleague's address has arrived in the page. Saving earlier would not show
  // whether the typed address survives it.
  await expect.poll(() => page.evaluate('LABEL_PRINTER_IP')).toBe('192.168.1.9');
  await page.getByRole('button', { name: 'Salva IP' }).click();
  const isSold = page.getByRole('checkbox', { name: 'Pane Hamburger' });
  await isSold.click();
  await expect(isSold).toBeChecked();
  const hours = page.locator('#override-open-BUN-01');
  await hours.fill('36.5');
  await page.getByRole('button', { name: 'Salva Personalizzazioni Locali' }).click();
  await expect(page.getByText('Personalizzazioni aggiornate!')).toBeVisible();
  // Hours are whole numbers, so 36.5 comes back as 36.
  await expect(hours).toHaveValue('36');
  // A colleague shortens the product's shelf life after opening.
  await backstage.write(`${STORE}/etichette_attive/BUN-01`, { ore_apertura: 24 });
  await expect(hours).toHaveValue('24');
  await page.getByRole('button', { name: 'Torna alla Stampa' }).click();

  const wizard = page.getByRole('dialog');
  // Expiry times count from Monday 09:30: thawing adds 48 hours, line use 4 and cooking 2, all
  // from the catalogue. Opening adds the store's own 24 hours instead of the catalogue's 72, which
  // gives Tuesday 09:30.
  for (const [phase, expiry, quantity] of [
    ['Scongelamento', 'Mer 07 Gen - 09:30', '12'],
    ['Apertura Nuova', 'Mar 06 Gen - 09:30', '1'],
    ['Messa In Linea', 'Lun 05 Gen - 13:30', '50'],
    ['Cottura/Mant.', 'Lun 05 Gen - 11:30', '1'],
  ] as const) {
    await page.getByRole('button', { name: 'Pane Hamburger' }).click();
    await wizard.getByRole('button', { name: phase }).click();
    await expect(wizard).toContainText(`SCADENZA: ${expiry}`);
    // The last column but one asks for 80 labels and expects 50, the largest quantity that the
    // dialog lets through.
    await wizard.getByLabel('Quantità').fill(quantity === '50' ? '80' : quantity);
    await wizard.getByRole('button', { name: 'STAMPA DA MOBILE' }).click();
    await expect(wizard).toBeHidden();
    const { at, labels } = await printedBy(page);
    expect(at).toBe('192.168.1.50:9100');
    // The array must match in length too: one picture is sent, and the printer repeats it
    // according to the PRINT command.
    expect(labels).toMatchObject([{ quantity }]);
    expect(labels[0]!.rows).toHaveLength(236);
    expectWhole(labels[0]!.rows);
  }

  // The print dialog gets both labels, even if the screen is zoomed.
  await page.evaluate(() => {
    document.documentElement.style.zoom = '1.75';
  });
  await page.getByRole('button', { name: 'Pane Hamburger' }).click();
  await wizard.getByRole('button', { name: 'Apertura Nuova' }).click();
  await wizard.getByRole('button', { name: '+1' }).click();
  await wizard.getByRole('button', { name: 'STAMPA DA PC' }).click();
  // Unlike the printer job, the print frame holds one copy of the label for each piece, so a
  // quantity of two shows the date twice.
  await expect(page.frameLocator('.label-frame').getByText('Mar 06 Gen', { exact: true })).toHaveCount(2);
  await expect(page.getByRole('button', { name: 'Pane Hamburger' })).toBeFocused();
  // The printed label must stay in the page: iPads read it again if the user chooses another printer.
  await expect(page.locator('.label-frame')).toHaveCount(1);

  await page.evaluate('androidShell.sockets.isOn = false');
  await page.getByRole('button', { name: 'Pane Hamburger' }).click();
  // Opening the label dialog again is what removes the previous print frame.
  await expect(page.locator('.label-frame')).toHaveCount(0);
  await wizard.getByRole('button', { name: 'Messa In Linea' }).click();
  await wizard.getByRole('button', { name: 'STAMPA DA MOBILE' }).click();
  await expect(
    page.getByText("Stampante irraggiungibile all'IP: 192.168.1.50. Controlla che sia accesa."),
  ).toBeVisible();
});

test("head office sets a dish's shelf life, and allergen labels show the expiry date", async ({
  backstage,
  openOffice,
  server,
  workIn,
}) => {
  // The allergens are spelled in different ways on purpose of the check below, which expects the
  // Italian names in one uniform form. The component refers to the broth by its id and contributes
  // the celery.
  const dish = {
    nome: 'Lasagne',
    is_digital: true,
    deleted: false,
    ingredienti: 'Pasta (GRANO, UOVA), besciamella (LATTE)',
    allergeni_list: ['🌾 Glutine/Cereali', '🥚 Eggs', 'Latte'],
    componenti_ricetta: [{ id: 'broth', nome: 'Brodo' }],
  };
  const broth = { nome: 'Brodo', is_digital: true, deleted: false, allergeni_list: ['🥬 Sedano'] };
  const page = await workIn(
    ['etichette'],
    {
      '/allergeni_catalogo/lasagne': dish,
      '/allergeni_catalogo/broth': broth,
      'config/label_printer': { ip: '10.0.0.9' },
    },
    { at: '2026-01-05T09:30' },
  );
  const office = await openOffice('GESTIONE TOTALE');
  await office.getByRole('button', { name: 'Catalogo Etichette' }).click();
  await office.getByLabel('Pesca Nome dal Catalogo Allergeni').selectOption('Lasagne');
  await expect(office.locator('#new-label-code')).toHaveValue(/^LASA-\d{3}$/);
  // The code is stored as LAS-01, in capitals and without the trailing space.
  await office.locator('#new-label-code').fill('las-01 ');
  await office.locator('#new-label-thaw-ready').fill('4');
  const save = office.locator('#btn-save-label');
  // So far the form has a thawing time but no hours until expiry, so saving brings up a notice
  // instead of storing the label.
  await save.click();
  await office.getByRole('dialog', { name: 'Attenzione' }).getByRole('button').click();
  await office.locator('#new-label-thaw-ready').fill('');
  await office.locator('#new-label-cook-expire').fill('24.5');
  // The form is locked while the label is being saved: what the user types now for the next product is ignored.
  server.freeze();
  await save.click();
  // Forcing the click skips Playwright's wait for an enabled field, which would last as long as
  // the form is locked. The keys then go to whatever has the focus.
  await office.locator('#new-label-code').click({ force: true });
  await office.keyboard.type('PANE');
  server.thaw();
  await expect(office.getByText('Prodotto [LAS-01] salvato con successo!')).toBeVisible();
  await expect(office.getByRole('listitem').filter({ hasText: 'LAS-01' })).toContainText('🔥+24h');
  await expect(office.locator('#new-label-code')).toHaveValue('');
  // Fields left blank get defaults, a category of "Varie" and 0 hours, and 24.5 is cut to 24.
  await expect
    .poll(() => backstage.read('catalogo_etichette_master/LAS-01'))
    .toMatchObject({
      nome: 'Lasagne',
      categoria: 'Varie',
      ore_scongelamento_scadenza: 0,
      ore_cottura: 24,
    });

  await putPrinterBeside(page);
  await page.evaluate(
    (sheet) => {
      Object.assign(globalThis, { LOCAL_ALLERGENI_DATA: [sheet] });
    },
    // The store's copy of the allergen sheet is older than the head office's version.
    { ...dish, allergeni_list: [], id: 'lasagne', newer: dish },
  );
  await page.evaluate("printAllergenLabel('lasagne')");
  const wizard = page.getByRole('dialog');
  // The lot number is made of the current date and time. The dish has no hours of its own: the
  // expiry a day later comes from the 24 cooking hours that the office has just saved under the
  // same dish name.
  await expect(wizard).toContainText('LOTTO: L.050126-0930');
  await expect(wizard).toContainText('SCADENZA: 06/01 - 09:30');
  expect(await page.evaluate('currentAlgPrintJob.allergeniStr')).toBe(
    'GLUTINE/CEREALI, UOVA, LATTE/LATTOSIO, SEDANO',
  );
  // Typing replaces the default quantity, 1.
  await wizard.getByLabel('Quantità').click();
  await page.keyboard.type('3');
  await wizard.getByRole('button', { name: 'STAMPA DA MOBILE' }).click();
  const { at, labels } = await printedBy(page);
  expect(at).toBe('10.0.0.9:9100');
  expect(labels.map(({ quantity }) => quantity)).toEqual(['3', '3', '3']);
  for (const { rows } of labels) {
    expect([rows.length, rows[0]!.length]).toEqual([472, 768]);
    // The label covers only the top left corner of the printed picture. The rest is white.
    expectWhole(rows.slice(0, 226).map((row) => row.slice(0, 378)));
    expect(rows.slice(226).join('')).not.toContain('#');
  }

  // If the label is too small for all allergens, their list ends with "[…]". The label still names possible traces.
  await page.evaluate(
    (sheet) => {
      Object.assign(globalThis, { LOCAL_ALLERGENI_DATA: [sheet] });
    },
    { ...dish, id: 'buffet', allergeni_list: Array(200).fill('Pesce di lago'), tracce: 'Sesamo' },
  );
  await page.evaluate("printAllergenLabel('buffet')");
  await wizard.getByRole('button', { name: 'STAMPA DA PC' }).click();
  const declared = page.frameLocator('.label-frame').locator('.rest').nth(1);
  // If the content is taller than its box, some text is cut off. Comparing the two heights shows
  // that the list was shortened far enough.
  const [words, isWhole] = await declared.evaluate((box) => [
    box.textContent,
    box.scrollHeight <= box.clientHeight,
  ]);
  // The order matters: allergens, then the mark for the shortened list, then the traces at the
  // very end. The s flag lets the dots run across line breaks.
  expect(words).toMatch(/PESCE DI LAGO.* \[…\].*SESAMO\s*$/s);
  expect(isWhole).toBe(true);
});

test('a device that may have outdated shelf lives shows a warning', async ({ backstage, workIn }) => {
  const salmon = { codice: 'S1', nome: 'Salmone' };
  const lasagne = { codice: 'L1', nome: 'Lasagne' };
  await backstage.write('catalogo_etichette_master/S1', { ...salmon, ore_apertura: 72, ore_linea: 48 });
  await backstage.write('catalogo_etichette_master/L1', { ...lasagne, ore_cottura: 72 });
  const page = await workIn(['etichette', 'allergeni'], {
    'etichette_attive/S1': { ...salmon, attiva: true },
    'allergeni_attivi/L1': { nome: 'Lasagne', is_digital: true },
  });
  const wizard = page.getByRole('dialog');
  const openWizard = async () => {
    await page.locator('#tab-labels').click();
    await page.getByRole('button', { name: 'Salmone' }).click();
    await wizard.getByRole('button', { name: 'Apertura' }).click();
    await expect(wizard).toContainText('SCADENZA');
  };
  await page.locator('#tab-labels').click();
  // Waits until the page has put the list into localStorage. Going offline before that would leave
  // nothing to show after the reload.
  const isStored = (list: string) =>
    page.waitForFunction((key) => localStorage.getItem(key), `stored ${list}`);
  await isStored('catalogo_etichette_master');
  await openWizard();
  // While online there is no warning. openWizard has already waited for the expiry date, so this
  // does not pass merely because the dialog is still empty.
  await expect(wizard).not.toContainText('non sono ancora arrivate');
  await wizard.getByRole('button', { name: 'Annulla' }).click();
  await page.locator('#tab-allergeni').click();
  await isStored(`${STORE}/allergeni_attivi`);
  await page.context().setOffline(true);
  await page.reload();
  await enterStore(page, 'Trattoria');
  await openWizard();
  await expect(wizard).toContainText('il prodotto può scadere prima');
  // Allergen labels also warn that the shelf life may be outdated.
  await wizard.getByRole('button', { name: 'Annulla' }).click();
  await page.locator('#tab-allergeni').click();
  await page.getByRole('button', { name: 'Etichetta' }).click();
  await expect(wizard).toContainText('SCADENZA');
  await expect(wizard).toContainText('il prodotto può scadere prima');

  // An open label dialog keeps its warning about outdated shelf lives, even when the current ones arrive.
  await wizard.getByRole('button', { name: 'Annulla' }).click();
  await page.locator('#tab-labels').click();
  // The dialog must be open before the connection returns, and the phase is chosen only after the
  // new hours have arrived.
  await page.getByRole('button', { name: 'Salmone' }).click();
  await backstage.write('catalogo_etichette_master/S1', { ore_apertura: 24, ore_cottura: 2 });
  await page.context().setOffline(false);
  // The flame stands for the cooking time that was just added, so it shows that the new catalogue
  // has reached the page behind the dialog.
  await expect(page.locator('.label-product')).toContainText('🔥');
  await wizard.getByRole('button', { name: 'Apertura' }).click();
  await expect(wizard).toContainText('il prodotto può scadere prima');
});

test('the labels screen keeps search and category when the user changes store', async ({ workIn }) => {
  const product = (nome: string, categoria: string) => ({ nome, categoria, ore_apertura: 24 });
  const place = (store: string) => `/anagrafica_locali/${store}`;
  const store = { type: 'fisso', features: { etichette: true }, creato_il: new Date() };
  const page = await workIn(['etichette'], {
    '/catalogo_etichette_master/1': product('Pesto', 'Freschi'),
    '/catalogo_etichette_master/2': product('Panna', 'Freschi'),
    '/catalogo_etichette_master/3': product('Pesce', 'Congelati'),
    ...Object.fromEntries([1, 2, 3].map((code) => [`etichette_attive/${code}`, {}])),
    [place('Bar')]: store,
    ...Object.fromEntries([1, 2, 3].map((code) => [`${place('Bar')}/etichette_attive/${code}`, {}])),
    [place('Chiosco')]: store,
    [`${place('Chiosco')}/etichette_attive/3`]: {},
  });
  await page.locator('#tab-labels').click();
  await page.getByRole('button', { name: '🥗 Freschi', exact: true }).click();
  // Both filters are needed to leave only Pesto: the search drops Panna, and the category drops
  // Pesce.
  await page.locator('#search-operative-labels').fill('pe');
  const shown = page.locator('.label-product strong');
  await expect(shown).toHaveText(['🥗 Pesto']);
  // The user has chosen fresh products. The store Chiosco has none, so the screen shows all its categories instead.
  for (const [name, products] of [
    ['Bar', ['🥗 Pesto']],
    ['Chiosco', ['❄️ Pesce']],
  ] as const) {
    // Bar sells all three products, so a lost search or category would show more than Pesto there.
    // Chiosco has only Pesce, which still matches the search.
    await page.evaluate(`selectLocale('${name}', true)`);
    await expect(page.locator('#mode-dashboard')).toBeVisible();
    await page.locator('#tab-labels').click();
    await expect(shown).toHaveText([...products]);
  }
});
