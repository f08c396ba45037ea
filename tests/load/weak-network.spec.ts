import type { Page } from '@playwright/test';
import type { Backstage, Fields } from '../backstage';
import { expect, STORE, STORE_NAME } from '../fixture';
import { type Network, test } from '../network';
import type { Server } from '../server';
import { randomFrom } from './damage';

// Several people save records on a bad network, while the server is killed and pages are reloaded. What the page said
// about each record must be true. `npm run endurance` repeats this ten times.

const [A_WHILE, LONG] = [12_000, 60_000];
const PEOPLE = 3;

/** The name of a function on the page's global object, and its arguments. */
type Call = [operation: string, ...given: unknown[]];

/** How a kind of record is entered. `#` is replaced by a text that identifies the record. */
interface Kind {
  mode: string;
  open?: Call[];
  fields?: Record<string, string>;
  save: Call;
  /** The page writes the record to all of these collections at once, so the test looks for it in each. */
  copies: string[];
  /** The dialog that closes once the record is saved. */
  closes?: string;
}

const REGISTER = 'registri_haccp';
const READINGS = `${STORE}/registrazioni`;

const KINDS: Record<string, Kind> = {
  linen: {
    mode: 'laundry',
    fields: { 'laundry-provider': 'Lavanderia Esterna', 'laundry-qty-0': '3', 'laundry-notes': '#' },
    save: ['saveLaundryMovement'],
    copies: [`${STORE}/lavanderia`, REGISTER],
  },
  waste: {
    mode: 'scarti',
    fields: {
      'scarti-product': 'POMODORI',
      'scarti-qty': '1',
      'scarti-reason': 'Altro',
      'scarti-notes': '#',
    },
    save: ['saveScarto'],
    copies: [`${STORE}/scarti_log`, REGISTER],
  },
  oil: {
    mode: 'smaltimento',
    fields: { 'olio-frig': '#', 'olio-fusto': 'Fusto', 'olio-litri': '1' },
    save: ['saveOlioTravaso'],
    copies: [`${STORE}/olio_log`, REGISTER],
  },
  cleaning: {
    mode: 'pulizie',
    save: ['savePuliziaLog', { id: '#', nome: '#', zona: 'Cucina' }],
    copies: [REGISTER],
  },
  swab: {
    mode: 'tamponi',
    fields: { 'tamp-data': '2026-03-02', 'tamp-punto': '#' },
    save: ['saveTampone'],
    copies: [REGISTER],
  },
  reading: {
    mode: 'rilevazione',
    fields: { 'haccp-machine-select': 'Frigo', 'res-temp-input': '3', 'res-note': '#' },
    save: ['handleSave'],
    // Each reading also has a copy in the register, but without the text by which this test recognises its records. The
    // test only counts these copies, at the end.
    copies: [READINGS],
  },
  delivery: {
    mode: 'merci',
    fields: { 'cart-supplier': 'Forno', 'cart-type': '0', 'cart-add-lot': '1', 'merci-ddt': '#' },
    save: ['saveCartTotal'],
    copies: [`${STORE}/merci`, REGISTER],
  },
  ticket: {
    mode: 'dashboard',
    fields: { 'tck-man-oggetto': '#', 'tck-man-desc': 'Non parte' },
    save: ['saveManualTicket'],
    copies: ['ticket_nc'],
  },
  order: {
    mode: 'comande',
    open: [
      ['apriTavolo', 'Sala', '#'],
      ['aggiungiAlCarrello', 'pane', 'Pane', 1],
    ],
    save: ['inviaComanda'],
    copies: [`${STORE}/comande_attive`],
    closes: 'modal-presa-comanda',
  },
};

const RECORDS = {
  'macchinari/frigo': { name: 'Frigo', type: 'freddo', min: 0, max: 4, photoRule: 'NONE' },
  'config/lavanderia': { items: ['Asciugamani'] },
  'config/merci': { suppliers: ['Forno'], types: [{ name: 'Pane', max: null, noTemp: true }], checks: [] },
  'config/comande_sale': { sale: [{ nome: 'Sala', tavoli: ['Uno'] }] },
  'config/comande_menu': {
    menu: [
      { nome: 'Piatti', partita: 'cucina', prodotti: [{ id_catalogo: 'pane', nome: 'Pane', prezzo: 1 }] },
    ],
  },
  'olio_config/fusti': { Fusto: { max_litri: 100_000, litri_attuali: 0 } },
  '/global_products/1': {
    code: 'POMODORI',
    name: 'Pomodori',
    class: 'Food (Alimentari)',
    category: 'Verdura',
    um1: 'Kg',
    unit_cost: 1,
  },
};

const MODULES = [
  ...['macchinari', 'merci', 'comande', 'hotel_laundry'],
  ...['scarti', 'smaltimento', 'pulizie', 'tamponi'],
];

/** What the page last told the user about a record. */
type Said = 'saved' | 'failed' | 'not known' | 'nothing';

interface Entry {
  mark: string;
  kind: Kind;
  said: Said;
  words: string[];
}

/** Records what the shared dialog says, and answers it like a user in a hurry. */
const listen = (page: Page) =>
  page.addInitScript(() => {
    const said: string[] = [];
    Object.assign(globalThis, { said });
    let last: string | undefined;
    setInterval(() => {
      const dialog = document.getElementById('sys-modal');
      const isOpen = dialog && !dialog.classList.contains('hidden');
      const parts = ['sys-modal-title', 'sys-modal-msg'].map(
        (id) => document.getElementById(id)?.textContent,
      );
      const words = isOpen ? parts.map((part) => part!.trim()).join(': ') : '';
      if (words && words !== last) said.push(words);
      last = words;
      const buttons = ['sys-btn-cancel', 'sys-btn-confirm'].map((id) => document.getElementById(id)!);
      if (isOpen) buttons.find((button) => !button.classList.contains('hidden'))?.click();
    }, 20);
  });

/** The functions on the page's global object, by name, and the messages that the page has shown (`said`). */
interface Operations {
  said: string[];
  selectLocale(store: string, skipPin: boolean): Promise<void>;
  [operation: string]: unknown;
}

/** Enters a record, or presses save again in the form that is still open. Returns what the page said. */
async function enter(page: Page, entry: Entry, isFilledIn = false): Promise<string[]> {
  const kind: Kind = JSON.parse(JSON.stringify(entry.kind).replaceAll('#', entry.mark));
  return page.evaluate(
    async ({ mode, open = [], fields = {}, save, closes, mark, isFilledIn }) => {
      const operations = globalThis as unknown as Operations;
      const call = ([name, ...given]: Call) =>
        (operations[name] as (...given: unknown[]) => unknown)(...given);
      const before = operations.said.length;
      if (!isFilledIn) {
        document.getElementById(`tab-${mode}`)!.click();
        for (const step of open) call(step);
        for (const [id, value] of Object.entries(fields)) {
          const find = () => document.getElementById(id) as HTMLInputElement | HTMLSelectElement | null;
          if (value === mark && find() instanceof HTMLSelectElement)
            (find() as HTMLSelectElement).add(new Option(mark, mark));
          const isOffered = (field: ReturnType<typeof find>) =>
            field && (!('options' in field) || [...field.options].some((one) => one.value === value));
          // The screen may still be loading the field or its options, or waiting for the network.
          for (let tries = 0; !isOffered(find()) && tries < 100; tries++)
            await new Promise((done) => setTimeout(done, 50));
          const field = find();
          if (!field) return [];
          field.value = value;
          field.dispatchEvent(new Event('input', { bubbles: true }));
          field.dispatchEvent(new Event('change', { bubbles: true }));
        }
      }
      await call(save);
      await new Promise((done) => setTimeout(done, 100));
      const said = operations.said.slice(before);
      return closes && document.getElementById(closes)!.classList.contains('hidden') ? [...said, '✅'] : said;
    },
    { ...kind, mark: entry.mark, isFilledIn },
  );
}

const SAVED = /✅|^Successo|Ottimo lavoro|[Rr]egistrat[oa]|sversato|[Ss]alvat[oa]/;
const FAILED = /Errore|offline|non ha accettato/i;

function meaningOf(words: string[]): Said {
  const last = words.filter((one) => !/in corso|Salvataggio/.test(one)).at(-1) ?? '';
  if (/Non si sa ancora/.test(last)) return 'not known';
  if (FAILED.test(last)) return 'failed';
  return SAVED.test(last) ? 'saved' : 'nothing';
}

/** Saves random records until the time `until`, and notes what the page said about each. */
async function work(page: Page, person: number, until: number, random: () => number, entries: Entry[]) {
  const kinds = Object.values(KINDS);
  for (let number = 1; Date.now() < until; number++) {
    if (random() < 0.1) await startAnew(page);
    const kind = kinds[Math.floor(random() * kinds.length)]!;
    const entry: Entry = { mark: `m${person}x${number}x`, kind, said: 'nothing', words: [] };
    entries.push(entry);
    const entering = enter(page, entry);
    if (random() < 0.1) {
      await Promise.all([entering.catch(() => {}), startAnew(page)]);
      continue;
    }
    entry.words = await entering;
    entry.said = meaningOf(entry.words);
    if (entry.said === 'not known' && random() < 0.7) {
      const words = await enter(page, entry, true);
      entry.words.push('(again)', ...words);
      // If the second attempt failed, the first may still have arrived: the outcome stays unknown.
      if (meaningOf(words) === 'saved') entry.said = 'saved';
    }
  }
}

async function startAnew(page: Page) {
  // Retry, because a dialog that closes at the same moment cancels the reload.
  const reload = () => page.reload().then(Boolean, () => false);
  await expect.poll(reload, { timeout: 60_000 }).toBe(true);
  await expect(page.locator('#location-select-card')).toBeVisible({ timeout: 60_000 });
  // Until the application has loaded, the page may show a saved copy of its first screen.
  await page.waitForFunction(
    () => 'selectLocale' in globalThis && !document.querySelector('#location-buttons-list[data-picture]'),
    undefined,
    { timeout: 60_000 },
  );
  await page.evaluate((store) => (globalThis as unknown as Operations).selectLocale(store, true), STORE_NAME);
  await expect(page.locator('#mode-dashboard')).toBeVisible();
}

async function disturb(network: Network, server: Server, until: number, random: () => number) {
  const wait = (longest: number) => new Promise((done) => setTimeout(done, 500 + random() * longest));
  const troubles = [
    () => network.cut(),
    () => network.fallSilent(),
    () => network.loseAnswers(),
    () => network.loseAnswers('documents:commit'),
    () => network.loseAnswers('%22writes%22'),
  ];
  while (Date.now() < until) {
    await wait(4000);
    if (random() < 0.2) {
      await server.kill();
      await wait(2000);
      await server.start();
    } else {
      troubles[Math.floor(random() * troubles.length)]!();
      await wait(9000);
      network.mend();
    }
  }
}

/**
 * Returns the records about which the page was wrong, for example if it reported a missing record as saved. Also
 * returns those that only some of their collections contain.
 */
async function faults(backstage: Backstage, entries: Entry[]) {
  const places = [...new Set(Object.values(KINDS).flatMap(({ copies }) => copies))];
  const stored = new Map<string, Fields[]>();
  for (const place of places) stored.set(place, await backstage.list(place));
  const allowed: Record<Said, number[]> = { saved: [1], failed: [0], 'not known': [0, 1], nothing: [0, 1] };
  return entries.flatMap(({ mark, kind, said, words }) => {
    const counts = kind.copies.map(
      (place) => stored.get(place)!.filter((record) => JSON.stringify(record).includes(mark)).length,
    );
    const isTrue = counts.every((count) => count === counts[0] && allowed[said].includes(count));
    return isTrue ? [] : [{ mark, save: kind.save[0], said, counts, words }];
  });
}

test('on a bad network, the page reports correctly whether a record was saved', async ({
  backstage,
  network,
  server,
  workIn,
}, { repeatEachIndex }) => {
  const long = repeatEachIndex ? LONG : A_WHILE;
  test.setTimeout(long + 240_000);
  const random = randomFrom(repeatEachIndex + 1);
  const pages: Page[] = [];
  for (let person = 0; person < PEOPLE; person++) pages.push(await workIn(MODULES, person ? {} : RECORDS));
  await Promise.all(
    pages.map(async (page) => {
      await listen(page);
      await startAnew(page);
      // Open the screens while the network still works, to load their files.
      for (const { mode } of Object.values(KINDS)) {
        await page.locator(`#tab-${mode}`).dispatchEvent('click');
        await page.waitForTimeout(300);
      }
    }),
  );

  const entries: Entry[] = [];
  const until = Date.now() + long;
  await Promise.all([
    disturb(network, server, until, random),
    ...pages.map((page, person) => work(page, person, until, random, entries)),
  ]);

  const stillWaits = () => Object.keys(localStorage).some((key) => key.startsWith('zelu_kept'));
  for (const page of pages)
    await expect.poll(() => page.evaluate(stillWaits), { timeout: 60_000 }).toBe(false);
  const told = entries.map(({ said }) => said);
  console.log(
    Object.fromEntries([...new Set(told)].map((said) => [said, told.filter((one) => one === said).length])),
  );
  expect(await faults(backstage, entries)).toEqual([]);
  expect(told).toContain('saved');
  const inRegister = (await backstage.list(REGISTER)).filter(({ type }) => type === 'temperature');
  expect(inRegister).toHaveLength((await backstage.list(READINGS)).length);
  const { Fusto } = (await backstage.read(`${STORE}/olio_config/fusti`)) as { Fusto: Fields };
  expect(Fusto.litri_attuali).toBe((await backstage.list(`${STORE}/olio_log`)).length);
  expect(server.complaints).toBe('');
});
