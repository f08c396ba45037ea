/*
 * Puts the server under different loads and prints how long its answers take, mostly as medians.
 * The aims are printed beside the figures and compared with nothing, so a slow server does not
 * fail a test. Writes go through openWriter or plain requests, and listeners through follow or
 * openStream. Where listeners are timed, one write is out at a time, and the next waits until all
 * of them have heard the last. The register is put into the server's folder while the server is
 * down, and is then measured after a restart.
 */
import { closeSync, fdatasyncSync, openSync, writeSync } from 'node:fs';
import { loadavg } from 'node:os';
import { join } from 'node:path';
import { fields as fieldsOf } from '../../server/documents/samples';
import { ACCOUNTS } from '../accounts';
import { test } from '../fixture';
import { follow, openWriter, signIn } from './client';
import { fillDatabase } from './filled-database';
import { nameOf, openStream } from './page-stream';

// How fast the server is with many pages that write, many that listen, and a large register.

const each = <Result>(many: number, make: (number: number) => Result) =>
  Array.from({ length: many }, (_, number) => make(number));

/**
 * Sorts a copy, so the caller's list keeps its order. With an even number of times it takes the
 * upper of the two in the middle: of 100 times, the 51st. The list must not be empty.
 */
const median = (times: number[]) =>
  times.toSorted((one, other) => one - other)[Math.floor(times.length / 2)]!;

function print(title: string, figures: [what: string, value: number, unit: string, aim?: string][]) {
  const lines = figures.map(([what, value, unit, aim]) => {
    // Small figures keep one decimal, larger ones are rounded and grouped: 3.52 becomes 3.5, and
    // 1234.4 becomes 1,234.
    const figure = value < 100 ? value.toFixed(1) : Math.round(value).toLocaleString('en');
    return `  ${what.padEnd(48)}${figure.padStart(7)} ${aim ? `${unit.padEnd(4)} aim: ${aim}` : unit}`;
  });
  console.log(`\n${title} (load of the machine: ${loadavg()[0]!.toFixed(1)})\n${lines.join('\n')}`);
}

/**
 * The time is left to the server through a transform, so the content is the same at each call and
 * only the path differs.
 */
const reading = (path: string) => ({
  update: {
    name: nameOf(path),
    fields: {
      macchinario: { stringValue: 'Frigo 1' },
      valore: { doubleValue: 3.5 },
      esito: { stringValue: 'CONFORME' },
      operatore: { stringValue: ACCOUNTS.manager },
    },
  },
  updateTransforms: [{ fieldPath: 'timestamp', setToServerValue: 'REQUEST_TIME' }],
});

/**
 * Both tests that measure writing use this number, so their figures can be compared: one with few
 * records, one with a full register.
 */
const WRITING_PAGES = 50;

/** Each page writes one record after the other, in two rounds. Only the second is measured. */
async function writeTogether(address: string, token: string, write: (page: number) => object) {
  const WRITES = 200;
  const pages = await Promise.all(each(WRITING_PAGES, () => openWriter(address, token)));

  // A page sends its next write only after the answer to the last, so at most 50 writes are under
  // way at once. One round gives 50 × 200 = 10,000 answers; if it takes 8 s, that is 1,250 per
  // second.
  async function round() {
    const answers: number[] = [];
    const began = performance.now();
    await Promise.all(
      pages.map(async ({ commit }, page) => {
        for (let number = 0; number < WRITES; number++) {
          const sent = performance.now();
          await commit([write(page)]);
          answers.push(performance.now() - sent);
        }
      }),
    );
    return { perSecond: (answers.length / (performance.now() - began)) * 1000, answer: median(answers) };
  }

  // This result is dropped, so that the first use of the new connections does not count.
  await round();
  const result = await round();
  for (const { close } of pages) close();
  return result;
}

test('how fast the server confirms writes while 50 clients save records at the same time', async ({
  server,
  address,
}) => {
  const token = await signIn(address, ACCOUNTS.manager);
  // Each page writes below a store of its own and under a random id, so no two writes meet in the
  // same document.
  const { perSecond, answer } = await writeTogether(address, token, (page) =>
    reading(`anagrafica_locali/Bar ${page}/registrazioni/${crypto.randomUUID()}`),
  );
  print(`${WRITING_PAGES} pages that write`, [
    ['acknowledged writes', perSecond, '/s', '1,000'],
    ['answer to a write, median', answer, 'ms', '30'],
    ['the disk alone, to keep a small write', timeOfDisk(server.folder), 'ms'],
  ]);
});

/**
 * Median time of a small write to disk, in ms. If it is near 0, the folder is probably in memory, and the other figures
 * mean little.
 */
function timeOfDisk(folder: string): number {
  const file = openSync(join(folder, 'trial'), 'w');
  const times = each(100, () => {
    const began = performance.now();
    writeSync(file, Buffer.alloc(4096));
    // Waits until the data is on the disk. Without this, the time would only show how fast the
    // system takes the data into memory.
    fdatasyncSync(file);
    return performance.now() - began;
  });
  closeSync(file);
  return median(times);
}

test("how fast a change reaches 500 clients that listen to a store's orders", async ({ address }) => {
  const PAGES = 500;
  const WRITES = 100;
  const token = await signIn(address, ACCOUNTS.manager);
  const { commit } = await openWriter(address, token);
  const orders = 'anagrafica_locali/Bar/comande_attive';

  let missing = 0;
  // Does nothing until the first write. A call that comes while the pages connect takes the count
  // from 0 to below 0, so it cannot be mistaken for the last page.
  let allHeard = () => {};
  const pages = each(PAGES, () =>
    follow(address, token, 'anagrafica_locali/Bar', 'comande_attive', () => {
      // Counts calls and not pages, so the figure relies on one call per page for each write.
      if (--missing === 0) allHeard();
    }),
  );
  await Promise.all(pages);

  const times: number[] = [];
  for (let number = 0; number < WRITES; number++) {
    // The count and the promise must be ready before the commit, because a page can hear of the
    // change before the writer has its answer.
    missing = PAGES;
    const heard = new Promise<void>((resolve) => {
      allHeard = resolve;
    });
    const sent = performance.now();
    // The time ends when the last page has heard and the writer has its answer, whichever comes
    // later.
    await Promise.all([commit([reading(`${orders}/${number}`)]), heard]);
    times.push(performance.now() - sent);
  }
  print(`${PAGES} pages that follow the orders of a store`, [
    ['from a write until the last page has it, median', median(times), 'ms', '50'],
  ]);
});

test('how long a waiter waits while all guests of a full restaurant order on their phones', async ({
  address,
  backstage,
}) => {
  const GUESTS = 300;
  const MINUTE = 60_000;
  const place = 'anagrafica_locali/Bar';
  const dishes = each(40, (dish) => ({
    id_catalogo: `d${dish}`,
    nome: `Piatto ${dish}`,
    prezzo: 9,
    scorta_limite: 9999,
  }));
  // Ten categories of 40 dishes make 400 dishes in a single document. The category's number goes
  // before each id, as in "3 d0", so that no id occurs twice.
  const menu = each(10, (number) => ({
    nome: `Categoria ${number}`,
    partita: 'cucina',
    prodotti: dishes.map((dish) => ({ ...dish, id_catalogo: `${number} ${dish.id_catalogo}` })),
  }));
  await backstage.write(`${place}/config/comande_menu`, { menu });
  await backstage.write(`${place}/config/comande_prefs`, { self_order_attivo: true });

  // Returns the content of a refused request too, because order reads the status from it to decide
  // whether to try again.
  const post = async (call: string, content: object, token?: string) => {
    const answer = await fetch(`${address}/v1/${nameOf('').slice(0, -1)}:${call}`, {
      method: 'POST',
      headers: token ? { Authorization: `Bearer ${token}` } : {},
      body: JSON.stringify(content),
    });
    return { isDone: answer.ok, content: await answer.json() };
  };

  /**
   * Sells a dish as the pages do, and retries if the menu has changed. With a `token`, a waiter orders; without one, a
   * guest.
   */
  async function order(table: string, token?: string) {
    // A waiter's order is named after the table, so it replaces the last one of that table. Each
    // guest's order gets a new id, which stays the same through all tries.
    const id = token ? table : crypto.randomUUID();
    // Starts before the loop, so failed tries and the pauses between them count as waiting time.
    const began = performance.now();
    for (let tries = 1; ; tries++) {
      const { content } = await post(
        'batchGet',
        { documents: [nameOf(`${place}/config/comande_menu`)] },
        token,
      );
      const { name, fields, updateTime } = content[0].found;
      // Takes the first dish of a category that changes with each try: the first try uses category
      // 1, the tenth category 0.
      const [dish] = fields.menu.arrayValue.values[tries % 10].mapValue.fields.prodotti.arrayValue.values;
      const left = dish.mapValue.fields.scorta_limite;
      // Whole numbers travel as text. The subtraction turns "9999" into 9998, and String turns it
      // back. This changes the menu that was just read, which is then sent as a whole.
      left.integerValue = String(left.integerValue - 1);
      dish.mapValue.fields.esaurito = { booleanValue: false };
      const sold = {
        ...{ sala: 'Sala', tavolo: table, coperti: 2, tipo_ordine: 'tavolo', stato: 'in_attesa' },
        ...{ stato_pagamento: 'da_pagare', timestamp_invio: 1, formula_ayce: {}, totale: 9 },
        operatore: '📱 Cliente QR',
        carrello: [{ id: 'd0', nome: 'Piatto', prezzo: 9, qty: 1, note: '' }],
      };
      // The three writes succeed or fail together. The menu is only accepted if its update time is
      // still the one read above; otherwise another order came between, and neither the order nor
      // the table is saved.
      const writes = [
        { update: { name, fields }, updateMask: { fieldPaths: ['menu'] }, currentDocument: { updateTime } },
        { update: { name: nameOf(`${place}/comande_attive/${id}`), fields: fieldsOf(sold) } },
        {
          update: {
            name: nameOf(`${place}/tavoli_aperti/${table}`),
            fields: fieldsOf({ comanda: id, invii: [id] }),
          },
        },
      ];
      const answer = await post('commit', { writes }, token);
      if (answer.isDone) return performance.now() - began;
      const { status } = answer.content.error;
      // These two answers mean that another order was faster, so a new try with a fresh menu can
      // succeed. Anything else ends the test with the server's answer.
      if (!['ABORTED', 'FAILED_PRECONDITION'].includes(status))
        throw new Error(JSON.stringify(answer.content));
      // The pause is random and its limit grows, up to 300 ms after the third try, so that rivals
      // for the menu do not return all at once.
      await new Promise((ready) => setTimeout(ready, Math.random() * 100 * tries));
    }
  }

  const token = await signIn(address, ACCOUNTS.manager);
  let isOver = false;
  // Starts at once and runs beside the guests. It looks at isOver only between orders, so the
  // order under way at the end is still finished and counted.
  const waiter = (async () => {
    const times: number[] = [];
    for (let number = 0; !isOver; number++) times.push(await order(`waiter ${number % 50}`, token));
    return times;
  })();
  const guests = await Promise.all(
    each(GUESTS, async (guest) => {
      // Spreads the guests over the minute, about five per second. The clock in order starts after
      // this pause.
      await new Promise((ready) => setTimeout(ready, Math.random() * MINUTE));
      return order(`guest ${guest}`);
    }),
  );
  isOver = true;
  const sent = await waiter;
  print(`${GUESTS} phones that order within a minute, beside a waiter who sends without a break`, [
    ['a waiter’s order, median', median(sent), 'ms', '200'],
    ['... the slowest', Math.max(...sent), 'ms', '1,000'],
    ['a guest’s order, median', median(guests), 'ms'],
    ['... the slowest', Math.max(...guests), 'ms'],
  ]);
});

test('how fast a chat message reaches 100 devices', async ({ address }) => {
  const DEVICES = 100;
  const STORES = 5;
  const CHANNELS = ['generale', 'sala', 'cucina', 'manutenzione'];
  const MESSAGES = 200;
  const token = await signIn(address, ACCOUNTS.manager);
  const { commit } = await openWriter(address, token);

  // Two days before the start of the test, in ms. The limit is fixed once and does not move while
  // the test runs.
  const lately = is('timestamp', 'GREATER_THAN', { integerValue: String(Date.now() - 172_800_000) });
  const conversation = (channel: string) => ({
    where: is('channel', 'EQUAL', { stringValue: channel }),
    orderBy: [{ field: { fieldPath: 'timestamp' }, direction: 'DESCENDING' }],
    limit: 100,
  });
  const messages = (targetId: number, store: number, selection: object) => ({
    addTarget: {
      targetId,
      query: {
        parent: nameOf(`anagrafica_locali/Bar ${store}`),
        structuredQuery: { from: [{ collectionId: 'chat_messages' }], ...selection },
      },
    },
  });

  let wanted = '';
  let missing = new Set<number>();
  let allHeard = () => {};
  /** Connects an office device: it follows the recent messages of every store, and one conversation. */
  const openDevice = async (device: number) => {
    const hear = ({ documentChange }: { documentChange?: { document: { name: string } } }) => {
      if (documentChange?.document.name !== wanted) return;
      // A message can reach a device twice, through its conversation and through its store.
      // Deleting succeeds only the first time, so each device counts once.
      if (missing.delete(device) && missing.size === 0) allHeard();
    };
    // Device 7 follows store 2 and channel 3. As 5 and 4 have no common divisor, the 100 devices
    // cover all 20 conversations, with five devices on each.
    const open = messages(2, device % STORES, conversation(CHANNELS[device % CHANNELS.length]!));
    const stream = await openStream(address, 'Listen', token, open, hear);
    // The targets of one stream need different numbers: the conversation has 2, the stores have 4,
    // 6, 8, 10 and 12.
    for (let store = 0; store < STORES; store++)
      stream.send(messages(4 + 2 * store, store, { where: lately }));
  };
  await Promise.all(each(DEVICES, openDevice));
  // An open stream only means that the session exists. The pause gives the first results time to
  // arrive before anything is measured.
  await new Promise((done) => setTimeout(done, 2000));

  const times: number[] = [];
  for (let number = 0; number < MESSAGES; number++) {
    wanted = nameOf(`anagrafica_locali/Bar ${number % STORES}/chat_messages/${number}`);
    missing = new Set(each(DEVICES, (device) => device));
    const heard = new Promise<void>((resolve) => {
      allHeard = resolve;
    });
    // The channel moves on after each round of stores: message 7 goes to store 2 and channel 1.
    // Twenty messages in a row reach each channel of each store once.
    const fields = {
      channel: { stringValue: CHANNELS[Math.floor(number / STORES) % CHANNELS.length]! },
      text: { stringValue: 'Il tavolo 4 chiede il conto' },
      senderEmail: { stringValue: ACCOUNTS.manager },
      senderRole: { stringValue: 'superadmin' },
      timestamp: { integerValue: String(Date.now()) },
    };
    const sent = performance.now();
    await Promise.all([commit([{ update: { name: wanted, fields } }]), heard]);
    times.push(performance.now() - sent);
  }
  print(`${DEVICES} devices that follow ${STORES * CHANNELS.length} channels`, [
    ['until a message is on the last device, median', median(times), 'ms', '50'],
    ['... the slowest', Math.max(...times), 'ms', '200'],
  ]);
});

test('how fast the server reads and writes a register of a million records', async ({ server }) => {
  const RECORDS = 1_000_000;
  const STORES = 20;
  const KINDS = ['temperatura', 'pulizia', 'buffet', 'merci', 'scarti'];
  const DAY = 24 * 60 * 60_000;
  const DAYS = 730;
  const BEGIN = Date.parse('2025-01-01');

  // Spreads the records evenly over the days, in the order of their numbers: record 500,000 falls
  // on day 365. Record 47 belongs to Bar 7 and has the kind buffet, and 100 records in a row cover
  // each pair of store and kind once.
  const record = (number: number) => ({
    update: {
      name: nameOf(`registri_haccp/${crypto.randomUUID()}`),
      fields: {
        locale: { stringValue: `Bar ${number % STORES}` },
        type: { stringValue: KINDS[Math.floor(number / STORES) % KINDS.length]! },
        timestamp: { integerValue: String(BEGIN + Math.floor((number / RECORDS) * DAYS * DAY)) },
        operatore: { stringValue: ACCOUNTS.manager },
        note: { stringValue: 'Tutto regolare, controllato prima del servizio' },
      },
    },
  });

  await server.kill();
  await fillDatabase(server.folder, RECORDS, record);
  const began = performance.now();
  await server.start();
  const start = performance.now() - began;

  const token = await signIn(server.address, ACCOUNTS.manager);
  const store = is('locale', 'EQUAL', { stringValue: 'Bar 7' });
  const kind = is('type', 'EQUAL', { stringValue: 'pulizia' });
  // These 30 days hold about 41,000 records, about 2,000 of them for one store and 410 for one
  // kind in that store. Even the narrowest query therefore finds the 100 records that timeOfQuery
  // demands.
  const month = [
    is('timestamp', 'GREATER_THAN_OR_EQUAL', { integerValue: String(BEGIN + 365 * DAY) }),
    is('timestamp', 'LESS_THAN', { integerValue: String(BEGIN + 395 * DAY) }),
  ];
  const first = (direction: string, ...filters: object[]) =>
    timeOfQuery(server.address, token, filters, direction);
  // The queries in this list are awaited one after the other, so they do not slow each other down.
  // The memory is read after them.
  print(`A register of ${RECORDS.toLocaleString('en')} records`, [
    ['start of the server', start, 'ms', '2,000'],
    ["a store's month, first 100", await first('ASCENDING', store, ...month), 'ms', '20'],
    ['... of one kind', await first('ASCENDING', store, kind, ...month), 'ms', '20'],
    ['... of one kind, newest first', await first('DESCENDING', store, kind, ...month), 'ms', '20'],
    ['... of one kind, all stores', await first('ASCENDING', kind, ...month), 'ms', '20'],
    ['memory of the server', server.memory(), 'MB', '300'],
  ]);
  // Counts on from the last record, so the new ones get later times and stay outside the month
  // queried above.
  let written = RECORDS;
  const { perSecond, answer } = await writeTogether(server.address, token, () => record(written++));
  print(`${WRITING_PAGES} pages that write into this register`, [
    ['acknowledged writes', perSecond, '/s', '1,000'],
    ['answer to a write, median', answer, 'ms', '30'],
  ]);
});

/**
 * Defined below the tests that use it, which works because their bodies run only after the whole
 * module has loaded.
 */
const is = (fieldPath: string, op: string, value: object) => ({
  fieldFilter: { field: { fieldPath }, op, value },
});

/** Median time of a query for 100 records of the register, in ms. */
async function timeOfQuery(address: string, token: string, filters: object[], direction: string) {
  const structuredQuery = {
    from: [{ collectionId: 'registri_haccp' }],
    where: { compositeFilter: { op: 'AND', filters } },
    orderBy: [{ field: { fieldPath: 'timestamp' }, direction }],
    limit: 100,
  };
  const times: number[] = [];
  for (let time = 0; time < 21; time++) {
    const asked = performance.now();
    const answer = await fetch(`${address}/v1/${nameOf('').slice(0, -1)}:runQuery`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${token}` },
      body: JSON.stringify({ structuredQuery }),
    });
    // Reads the whole answer before the clock stops, so transfer and parsing count too.
    const { length } = await answer.json();
    times.push(performance.now() - asked);
    // A query that finds too little would look fast, so a wrong number of results ends the test.
    if (length !== 100) throw new Error(`${length} results came in place of 100.`);
  }
  return median(times);
}
