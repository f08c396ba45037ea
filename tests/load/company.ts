/*
 * Generates a large company's data and writes it into a server's data folder in two passes. The
 * first pass builds a list of path and fields pairs for the stores, users, shared catalogues and
 * the busy first store; the second makes the register's records one at a time, from their number.
 * Nearly all content follows from such running numbers, so separate parts agree on names and IDs
 * without looking each other up. Times are relative to the midnight before the run, so the data
 * ages if the folder is kept for another day.
 */
import { fields } from '../../server/documents/samples';
import type { Fields } from '../backstage';
import { STORE, STORE_NAME } from '../fixture';
import { fillDatabase } from './filled-database';
import { nameOf } from './page-stream';

// A large company after two years. Its first store is the one that `workIn` opens, and has records for every screen.

export const STORES = 300;
/**
 * The number of register records that fall on the current day. They are the last ones in the
 * numbering.
 */
export const TODAY = 10_000;
/**
 * Spread over 300 stores, this gives each store 3333 or 3334 records.
 */
const RECORDS = 1_000_000;
const USERS = 1000;
/**
 * Machines per store, named Frigo 0 to Frigo 9. The readings in `record` and `richStore` take the
 * remainder by this number, so that they name a machine that exists.
 */
const MACHINES = 10;
const DAY = 86_400_000;

/**
 * Every store gets all of these as its `features`, each set to true.
 */
export const MODULES = [
  ...[
    'merci',
    'macchinari',
    'prodotti',
    'buffet',
    'hotel_laundry',
    'legionella_control',
    'gas',
    'smaltimento',
  ],
  ...['scarti', 'pulizie', 'tamponi', 'allergeni', 'comande', 'etichette'],
];

/**
 * Calls `make` with 0 to `many - 1`. The numbers start at 0, which matters to the remainders used
 * below.
 */
export const each = <T>(many: number, make: (number: number) => T) =>
  Array.from({ length: many }, (_, number) => make(number));

/**
 * Multiples of 300 give the first store, whose name breaks the pattern: 0 and 600 give
 * `STORE_NAME`, 301 gives Store 001. There is no Store 000.
 */
export const storeAt = (number: number) =>
  number % STORES ? `Store ${String(number % STORES).padStart(3, '0')}` : STORE_NAME;

/**
 * Plain values, not yet in the form that the database stores; `write` converts them.
 */
type Document = [path: string, fields: Fields];

/** IDs with different beginnings, as in the application. A common prefix would slow down the client's comparisons. */
const idAt = (number: number) => `${(Math.imul(number + 1, 0x9e3779b1) >>> 0).toString(36)}r${number}`;

const write = ([path, plain]: Document) => ({
  update: { name: nameOf(path), fields: fields(plain as Parameters<typeof fields>[0]) },
});

/** Writes the test company into the data folder of a stopped server. Its register has about `records` records. */
export async function createCompany(folder: string, records = RECORDS) {
  // Local midnight in ms. It is taken once and handed on, so that the register and the first
  // store's logs count from the same moment.
  const midnight = new Date().setHours(0, 0, 0, 0);
  const documents = [...stores(), ...users(), ...catalogues(), ...richStore(midnight)];
  await fillDatabase(folder, documents.length, (number) => write(documents[number]!));
  // With `TODAY` records or fewer, this is zero or negative. Then no number lies below it, the
  // division by it is never reached, and all records fall on today.
  const earlier = records - TODAY;
  await fillDatabase(folder, records, (number) => {
    // Time rises with the number. By default, 990,000 records cover the 730 days before midnight,
    // about 64 seconds apart, and number 989,999 falls 1 ms before midnight. The other 10,000
    // follow at 1 ms each, so they all lie within the first ten seconds of today.
    const timestamp =
      number < earlier
        ? midnight - 1 - Math.floor(((earlier - number - 1) * 730 * DAY) / earlier)
        : midnight + number - earlier;
    return write([`registri_haccp/${idAt(number)}`, record(number, timestamp)]);
  });
}

/** A record of the register. Most are readings, as on a typical day. */
function record(number: number, timestamp: number): Fields {
  const locale = storeAt(number);
  // 300 numbers in a row make one round, with one record for each store. The kind depends on the
  // round, so all stores get the same mixture: number 301 is Store 001 in round 1, a checklist.
  const round = Math.floor(number / STORES);
  // Spread first in each case below, so that a kind can replace `esito` with its own value.
  const basics = {
    locale,
    timestamp,
    operatore: 'anna',
    esito: number % 50 ? '✅ CONFORME' : '⚠️ FUORI RANGE',
  };
  switch (round % 20) {
    case 1:
    case 2:
      return {
        ...basics,
        type: 'checklist',
        fase: ['APERTURA', 'TURNO', 'CHIUSURA'][round % 3],
        esito: 'COMPLETED',
        dati: each(8, (check) => ({ task: `Controllo ${check}`, esito: 1, valore: '', tipo: 'check' })),
      };
    case 3:
      return { ...basics, type: 'merci', fornitore: 'Rossi', ddt: '12' };
    case 4:
      return {
        ...basics,
        type: 'lavanderia',
        esito: 'SPORCO INVIATO',
        mittente: locale,
        destinatario: 'Hub',
        valore: 4,
        dettaglio_capi: [{ nome: 'Asciugamani', quantita: 4 }],
      };
    // Rounds 5, 25 and 45 give T5, T25 and T15, which are among the 30 tasks that `richStore` sets
    // up.
    case 5:
      return {
        ...basics,
        type: 'pulizia',
        taskId: `T${round % 30}`,
        taskNome: 'Piani di lavoro',
        zona: 'Cucina',
      };
    case 6:
      return { ...basics, type: 'scarti', macchinario: 'Farina', azione: 'Smaltito 1 kg. Costo: €2.00' };
    // Covers 14 of every 20 rounds, so 70% of the records are readings.
    default:
      return {
        ...basics,
        type: 'temperature',
        macchinario: `Frigo ${round % MACHINES}`,
        valore: 3,
        azione: '',
      };
  }
}

/**
 * Returns the record of a phase that was signed `minutes` after last midnight. A negative number means yesterday
 * evening.
 */
const signed = (place: string, fase: string, minutes: number): Document[] => [
  [
    `${place}/checklist/${fase}`,
    { fase, firmato: true, timestamp: new Date(new Date().setHours(0, minutes, 0, 0)) },
  ],
];

/**
 * Stores 5, 10 and so on up to 295 are of type `rooms`; number 0 is excepted and stays `fisso`.
 * Number 0 is also one of the 15 stores without signed phases. In the others, -120 minutes puts
 * the closing at 22:00 yesterday, and 30 puts the opening at 00:30 today. Machine 0 of each store
 * is the one of type `olio`, which the first store's `olio_log` names as its source.
 */
const stores = () =>
  each(STORES, storeAt).flatMap((store, number): Document[] => {
    const place = `anagrafica_locali/${store}`;
    return [
      [
        place,
        {
          type: number % 5 || !number ? 'fisso' : 'rooms',
          features: Object.fromEntries(MODULES.map((name) => [name, true])),
          creato_il: new Date(2020, 0),
        },
      ],
      [`${place}/config/turni`, { APERTURA: { start: 0, end: 1 }, CHIUSURA: { start: 18, end: 23 } }],
      [
        `${place}/config/checklist`,
        { APERTURA: each(30, (check) => ({ text: `Controllo ${check}`, type: 'standard' })) },
      ],
      // One store in twenty has signed neither last night's closing nor today's opening.
      ...(number % 20 ? signed(place, 'CHIUSURA', -120) : []),
      ...(number % 20 ? signed(place, 'APERTURA', 30) : []),
      [`${place}/gas_config/giacenze`, { CO2: { is_bulk: true, current_kg: 10, max_kg: 100 } }],
      [`${place}/gas_config/in_uso`, { Spina: { tipo_gas: 'CO2', lotto: 'A' } }],
      [`${place}/olio_config/fusti`, { Fusto: { max_litri: 200, litri_attuali: 100 } }],
      ...each(
        MACHINES,
        (machine): Document => [
          `${place}/macchinari/${machine}`,
          {
            name: `Frigo ${machine}`,
            type: machine ? 'freddo' : 'olio',
            min: 0,
            max: machine ? 4 : 25,
            active: true,
          },
        ],
      ),
    ];
  });

/**
 * Each user has a single store. Users 0, 300, 600 and 900 share the first one.
 */
const users = () =>
  each(
    USERS,
    (number): Document => [
      `ruoli_utenti/user${number}@example.com`,
      { role: 'utente', locali_assegnati: [storeAt(number)] },
    ],
  );

/**
 * Used for the shared catalogue, the first store's active sheets and the names on its menu, so a
 * dish reads the same in all three. The padding makes the order by name match the order by number.
 */
const sheet = (number: number) => ({
  nome: `Piatto ${String(number).padStart(4, '0')}`,
  categoria: 'Singolo Piatto',
  is_digital: true,
  deleted: false,
  timestamp_modifica: 1,
  ingredienti: 'Farina di grano, Pomodoro, Mozzarella, Basilico, Olio, Sale, Uova, Pepe',
  allergeni_list: ['🌾 Glutine/Cereali', '🥚 Uova', '🥛 Latte/Lattosio'],
});

/**
 * The `codice` is also the document ID, both in the shared catalogue of 500 labels and among the
 * 300 that the first store has active.
 */
const label = (number: number) => ({
  codice: `E${number}`,
  nome: `Etichetta ${number}`,
  categoria: 'Freschi',
});

/** The catalogues and settings that all stores share. */
const catalogues = (): Document[] => [
  ...each(1000, (number): Document => [`allergeni_catalogo/piatto${number}`, sheet(number)]),
  ...each(
    500,
    (number): Document => [`catalogo_etichette_master/E${number}`, { ...label(number), ore_apertura: 48 }],
  ),
  ...each(
    2000,
    (number): Document => [
      `global_products/${idAt(number)}`,
      {
        code: `P${number}`,
        name: `Prodotto ${number}`,
        class: 'Food (Alimentari)',
        category: `Categoria ${number % 20}`,
        um1: 'Kg',
        unit_cost: 1.2,
      },
    ],
  ),
  ...each(200, (number): Document => [`global_suppliers/${number}`, { name: `Fornitore ${number}` }]),
  [
    'system_control/config',
    { lavanderia_globale: { main_hub: 'Hub', destinations: [], items: ['Asciugamani', 'Lenzuola'] } },
  ],
];

/**
 * Number 0 in each log falls one second after midnight, and higher numbers go back evenly over
 * `days`. The 30 `buffet` entries over one day are thus 48 minutes apart, so all but the first
 * began yesterday. With 0 days, as for `comande_attive`, all share the same moment today.
 */
function richStore(midnight: number): Document[] {
  /** Many records of a kind, the newest from today. */
  const log = (name: string, many: number, days: number, make: (number: number, moment: number) => Fields) =>
    each(
      many,
      (number): Document => [
        `${STORE}/${name}/${idAt(number)}`,
        make(number, midnight + 1000 - Math.floor((number * days * DAY) / many)),
      ],
    );
  const inRegister = (name: string, many: number, days: number, make: (number: number) => Fields) =>
    each(many, (number): Document => {
      const timestamp = midnight + 2000 - Math.floor((number * days * DAY) / many);
      // The suffix keeps these IDs apart from those in `createCompany`, which come from the same
      // numbers in the same collection.
      return [
        `registri_haccp/${idAt(number)}${name}`,
        { locale: STORE_NAME, timestamp, operatore: 'anna', ...make(number) },
      ];
    });
  const dishes = each(400, (number) => ({
    id_catalogo: `piatto${number}`,
    nome: sheet(number).nome,
    prezzo: 9,
  }));
  // Category 3 holds dishes 60 to 79. The 20 categories of 20 use up the 400 dishes exactly;
  // dishes beyond that would be on no menu.
  const menu = each(20, (number) => ({
    nome: `Categoria ${number}`,
    partita: 'cucina',
    prodotti: dishes.slice(number * 20, number * 20 + 20),
  }));
  // As many tables as there are open orders: order 0 sits at table 1, order 39 at table 40. More
  // orders than tables would leave `tavolo` undefined.
  const tables = each(40, (number) => String(number + 1));
  // Some values depend on each other. An order's `totale` of 49 is five dishes at 9 plus two
  // covers at 2, the `costo_coperto` set here. The codes in `scarti_log`, P0 to P1999, are those
  // of the 2000 shared products. A swab's `data_prelievo` is taken at noon because `toISOString`
  // converts to UTC: east of Greenwich, local midnight would give the day before.
  return [
    [`${STORE}/config/lavanderia`, { items: ['Asciugamani', 'Lenzuola'] }],
    [`${STORE}/config/comande_sale`, { sale: [{ nome: 'Veranda', tavoli: tables }] }],
    [`${STORE}/config/comande_menu`, { menu }],
    [`${STORE}/config/comande_prefs`, { self_order_attivo: true, costo_coperto: 2 }],
    [
      `${STORE}/config/pulizie`,
      {
        tasks: each(30, (number) => ({
          id: `T${number}`,
          nome: `Mansione ${number}`,
          zona: 'Cucina',
          frequenza: 'giornaliera',
        })),
      },
    ],
    [`${STORE}/gas_config/impianti`, { lista: ['Spina', 'Spina 2'] }],
    [`${STORE}/olio_config/ditte`, { lista: ['Recupero Oli'] }],
    ...log('registrazioni', 20_000, 365, (number, moment) => ({
      macchinario: `Frigo ${number % MACHINES}`,
      temperatura: 3,
      stato: '✅ CONFORME',
      email: 'anna@example.com',
      timestamp: new Date(moment),
    })),
    ...log('merci', 2000, 365, (number, moment) => ({
      type: 'merci',
      locale: STORE_NAME,
      fornitore: `Rossi ${number}`,
      ddt: '12',
      esito: 'CONFORME',
      esito_globale: 'CONFORME',
      operatore: 'anna',
      prodotti: [{ typeName: 'FRESCHI', temp: 3, compliant: true, lotto: 'A', limitRef: 4, isNoTemp: false }],
      timestamp: new Date(moment),
    })),
    ...log('legionella_log', 500, 365, (_, timestamp) => ({
      tipo: 'temperature',
      esito: 'CONFORME',
      boiler: 61,
      ritorno: 52,
      fredda: 15,
      operatore: 'anna',
      timestamp,
    })),
    ...log('scarti_log', 2000, 730, (number, timestamp) => ({
      product_code: `P${number}`,
      product_name: `Prodotto ${number}`,
      um: 'Kg',
      qty: 1,
      reason: 'Altro',
      cost: 2,
      notes: '',
      operatore: 'anna',
      timestamp,
      locale: STORE_NAME,
    })),
    ...log('gas_sostituzioni', 300, 730, (_, timestamp) => ({
      tipo_gas: 'CO2',
      impianto: 'Spina',
      lotto: 'A',
      operatore: 'anna',
      timestamp,
    })),
    ...log('olio_log', 500, 730, (_, timestamp) => ({
      tipo_movimento: 'TRAVASO',
      litri: 5,
      sorgente: 'Frigo 0',
      destinazione: 'Fusto',
      operatore: 'anna',
      timestamp,
    })),
    ...log('buffet', 30, 1, (number, moment) => ({
      locale: STORE_NAME,
      operatore_apertura: 'anna',
      prodotto: `Insalata ${number}`,
      temp_uscita: 4,
      timestamp_inizio: moment,
      stato: 'IN_CORSO',
    })),
    ...log('comande_attive', 40, 0, (number, moment) => ({
      sala: 'Veranda',
      tavolo: tables[number],
      tipo_ordine: 'tavolo',
      coperti: 2,
      carrello: dishes
        .slice(0, 5)
        .map((dish) => ({ ...dish, id: dish.id_catalogo, prezzo_base: 9, qty: 1, note: '' })),
      formula_ayce: {},
      totale: 49,
      stato: 'in_attesa',
      operatore: 'anna',
      stato_pagamento: 'da_pagare',
      timestamp_invio: moment,
      timestamp_modifica: moment,
    })),
    ...each(
      400,
      (number): Document => [
        `${STORE}/allergeni_attivi/piatto${number}`,
        { ...sheet(number), aggiunto_il: 2 },
      ],
    ),
    ...each(
      300,
      (number): Document => [`${STORE}/etichette_attive/E${number}`, { ...label(number), attiva: true }],
    ),
    ...each(
      200,
      (number): Document => [
        `haccp_print_log_global/${number}`,
        {
          report_id: `R${number}`,
          timestamp: new Date(midnight - number * DAY),
          operatore: 'anna',
          contesto: 'LOCALE',
          tipo_report: 'MACCHINARI',
          locale_riferimento: number % 2 ? STORE_NAME : storeAt(number),
        },
      ],
    ),
    ...inRegister('swab', 100, 730, (number) => ({
      type: 'tampone',
      esito: 'CONFORME',
      data_prelievo: new Date(midnight - number * 7 * DAY + DAY / 2).toISOString().slice(0, 10),
      tipo_analisi: 'Superficie',
      punto_prelievo: `Tagliere ${number}`,
      azione_correttiva: '',
      file_url: null,
    })),
  ];
}
