/*
 * Builds the documents of an invented company as pairs of path and fields, in one language at a
 * time. The names, people and times at the top feed the groups of documents below, and `company`
 * joins these groups and lets `inLanguage` pick one half of each bilingual text. Times are counted
 * from `NOW`, and variation comes from positions in lists, not from chance. Many documents are
 * linked by such a position or by a shared constant, so reordering staff, machines or dishes
 * changes who signed, what was too warm and what was ordered.
 */
import type { Fields } from '../backstage';

// A believable company for pictures of the screens: a trattoria in the middle of lunch, two more restaurants, a food
// truck and five hotel rooms, with a month of records. It is the same at every run. Texts in two languages are written
// 'Italian | English'.

type Document = [path: string, fields: Fields];

/** The page's clock shows this time in most screenshots: `visit('manager', { at: NOW })`. */
export const NOW = new Date('2026-05-14T12:40:00+02:00');
/**
 * Without a ` | ` the name is the same in both languages. It serves both as part of paths and as a
 * field value.
 */
export const TRATTORIA = 'Trattoria del Porto';
export const FOOD_TRUCK = 'Food Truck Ape Rossa';
/**
 * The document's path is translated as well, so a caller needs `inLanguage(ROOM, language)` to get
 * the name under which the room is stored.
 */
export const ROOM = 'Camera 102 | Room 102';

type Language = 'it' | 'en';

/** All documents of the company, for `backstage.writeMany`. */
export const company = (language: Language) =>
  [
    ...group,
    ...stores,
    ...rooms,
    ...equipment,
    ...checks,
    ...cleaning,
    ...goods,
    ...gasAndOil,
    ...hotel,
    ...menu,
    ...orders,
    ...team,
    ...safety,
  ].map(([path, fields]): Document => {
    // Each part of the path is translated by itself. Splitting a whole path such as
    // `anagrafica_locali/Camera 102 | Room 102/config/checklist` at the bar would lose its
    // beginning or its end. For the same reason a name used in a path must not contain a slash.
    const names = path.split('/').map((name) => inLanguage(name, language));
    return [names.join('/'), inLanguage(fields, language)];
  });

/** Returns a value with its texts in one language. The sample data contains both, as in "Camera 102 | Room 102". */
export function inLanguage<T>(value: T, language: Language): T;
/**
 * Callers see only the generic signature above, so the result has the type of the argument. This
 * wider one belongs to the body.
 */
export function inLanguage(value: unknown, language: Language): unknown {
  // `Camera 102 | Room 102` gives `Room 102` in English. `Suite 301` has no second part, so the
  // whole text is returned.
  if (typeof value === 'string') return value.split(' | ')[language === 'it' ? 0 : 1] ?? value;
  if (Array.isArray(value)) return value.map((entry) => inLanguage(entry, language));
  // Numbers, booleans, null and dates pass through unchanged. Without the test of the prototype, a
  // `Date` would be rebuilt from its entries, of which it has none, and become an empty object.
  if (!value || Object.getPrototypeOf(value) !== Object.prototype) return value;
  // An entry is an array of key and value, so keys are translated too. The minibar's stock needs
  // this, as it is keyed by the bilingual name of the water. Two keys that become equal would
  // merge, and the later one would win.
  return Object.fromEntries(Object.entries(value).map((entry) => inLanguage(entry, language)));
}

/**
 * Counts from 0, so where the number stands for days ago, the first one is today.
 */
const each = <T>(many: number, make: (place: number) => T) => Array.from({ length: many }, (_, i) => make(i));

/** Returns the time in epoch ms at which it was `hour:minute`, `daysAgo` days ago. */
const at = (daysAgo: number, hour: number, minute = 0) =>
  +NOW + ((hour - 12 - 24 * daysAgo) * 60 + minute - 40) * 60_000;
/**
 * The minute may drop below 0, because `at` only adds up: 55 minutes ago is 12 hours and -15
 * minutes, which is 11:45.
 */
const minutesAgo = (minutes: number) => at(0, 12, 40 - minutes);
/**
 * Noon at the offset of `NOW` is 10:00 UTC, so cutting the ISO text gives the same calendar day. A
 * negative number lies ahead: `day(-3)` is 2026-05-17.
 */
const day = (daysAgo: number) => new Date(at(daysAgo, 12)).toISOString().slice(0, 10);

/**
 * The order counts: `someone` picks from the first three, and the list of roles in `team` follows
 * the same positions.
 */
const STAFF = ['giulia.moretti', 'marco.ferri', 'sofia.esposito', 'alexander.vonhohenberg'];
/**
 * The divisor is 3 for four people, so the last one, the `manutentore`, signs no record. The place
 * must be a whole number and not negative, or the result is undefined.
 */
const someone = (place: number) => STAFF[place % 3]!;
const emailOf = (name: string) => `${name}@example.com`;

const inTrattoria = (place: string, fields: Fields): Document => [
  `anagrafica_locali/${TRATTORIA}/${place}`,
  fields,
];

/**
 * The timestamps are whole minutes, so dividing by 60,000 gives a whole number for `someone`, and
 * the same time gives the same person. `fields` comes last and can replace the store or the
 * operator. The id must be unique within its type, since both form the path.
 */
const inRegister = (type: string, id: string | number, timestamp: number, fields: Fields): Document => [
  `registri_haccp/${type}-${id}`,
  { type, timestamp, locale: TRATTORIA, operatore: someone(timestamp / 60_000), ...fields },
];

// The company and its stores

const HOTEL = 'Hotel Miramare Restaurant';
/**
 * The position decides the history in `checks`: the first restaurant gets thirty days, and the
 * second one lacks today's opening.
 */
const RESTAURANTS = [TRATTORIA, 'Pizzeria Bella Napoli – Stazione Centrale', HOTEL];
const ROOMS = ['Camera 101 | Room 101', ROOM, 'Camera 103 | Room 103', 'Camera 201 | Room 201', 'Suite 301'];
/**
 * Runs parallel to `ROOMS`. The empty text at the third place stands for a room without a guest.
 */
const GUESTS = ['Eleanor Whitfield-Hughes', 'Castellani', '', 'Jean-Baptiste Lefèvre', 'Hanna Lindqvist'];
const LINEN = ['Tovaglie grandi | Large tablecloths', 'Tovaglioli | Napkins', 'Lenzuola | Sheets'];
/**
 * Links the stock, the consumption, the room's product list and the catalogue, so all of them must
 * use this same constant.
 */
const WATER = 'Acqua minerale 50 cl | Mineral water 50 cl';

/**
 * `store` splits this list at single spaces. The space at the end of the first line keeps
 * `tamponi` and `allergeni` apart.
 */
const MODULES =
  'merci macchinari prodotti buffet hotel_laundry legionella_control gas smaltimento scarti pulizie tamponi ' +
  'allergeni comande etichette sicurezza sds pest_control';

/**
 * `legal_lang` uses the same notation as the texts, so it becomes `it` or `en` together with the
 * language of the pictures. The print log has one entry a day for eight days, alternating between
 * the first two restaurants.
 */
const group: Document[] = [
  [
    'configurazione/azienda',
    {
      ragione_sociale: 'Miramare Ospitalità S.r.l.',
      piva: '01234567890',
      sede_legale: 'Lungomare Cristoforo Colombo 18, 16035 Rapallo (GE)',
    },
  ],
  ['system_control/company_settings', { legal_lang: 'it | en' }],
  [
    'system_control/config',
    {
      lavanderia_globale: {
        main_hub: HOTEL,
        destinations: ['Lavanderia Industriale Tigullio | Tigullio Industrial Laundry'],
        items: LINEN,
      },
    },
  ],
  ...each(
    8,
    (place): Document => [
      `haccp_print_log_global/${place}`,
      {
        report_id: `SA-L9K${place}7QX`,
        timestamp: new Date(at(place, 9, 15)),
        operatore: emailOf(someone(place)),
        contesto: place % 3 ? 'LOCALE' : 'SUPERADMIN',
        tipo_report: place % 2 ? 'Temperature | Temperatures' : 'Ricevimento merci | Goods receipt',
        locale_riferimento: RESTAURANTS[place % 2],
      },
    ],
  ),
];

/**
 * Turns the list of modules into switches: `merci gas` becomes `{ merci: true, gas: true }`.
 * `more` is spread last, so it could replace any of these fields.
 */
const store = (name: string, type: string, modules: string, more: Fields = {}): Document => [
  `anagrafica_locali/${name}`,
  {
    type,
    creato_il: new Date(at(400, 9)),
    features: Object.fromEntries(modules.split(' ').map((name) => [name, true])),
    ...more,
  },
];

/**
 * The rooms show different states by position. The third is free, because spreading its empty
 * guest name adds no fields. The second leaves today and has consumed two bottles, the fourth
 * arrives today and is not checked in yet, and the first and last stay for three more days.
 */
const stores: Document[] = [
  ...RESTAURANTS.map((name) =>
    store(name, 'fisso', MODULES, {
      indirizzo: 'Via della Marina 24, Rapallo',
      sds_config: { mode: 'MASTER' },
    }),
  ),
  store(FOOD_TRUCK, 'mobile', 'macchinari'),
  ...ROOMS.map((name, room) =>
    store(name, 'rooms', 'prodotti hotel_housekeeping', {
      minibar_inventory: { [WATER]: [{ lotto: 'L2605', scadenza: '2027-02-28' }] },
      ...(GUESTS[room] && {
        guest: GUESTS[room],
        checkIn: day(room === 3 ? 0 : 2),
        checkOut: day(room === 1 ? 0 : -3),
        isCheckedIn: room !== 3,
      }),
      ...(room === 1 && { minibar_consumo_attuale: { [WATER]: { code: 'BEV-01', qty: 2 } } }),
    }),
  ),
];

const DEPARTURE = ['Biancheria cambiata | Linen changed', 'Bagno sanificato | Bathroom sanitised'];

/**
 * Every room gets the same departure checks and a target of two bottles, while its stock in
 * `stores` holds a single one.
 */
const rooms = ROOMS.flatMap((name): Document[] => [
  [
    `anagrafica_locali/${name}/config/checklist`,
    { HK_PARTENZA: DEPARTURE.map((text) => ({ text, type: 'standard' })) },
  ],
  [
    `anagrafica_locali/${name}/config/prodotti`,
    { APERTURA: { items: [{ isCategory: false, name: WATER, code: 'BEV-01', qty: 2 }] } },
  ],
]);

// Machines with their readings: a cold room is too warm once a week

const MACHINES: [name: string, type: string, min: number, max: number, usual: number][] = [
  ['Frigo carni | Meat fridge', 'freddo', 0, 4, 2.1],
  ['Cella verdure e latticini | Vegetable and dairy cold room', 'freddo', 0, 6, 3.8],
  ['Congelatore pesce | Fish freezer', 'freddo', -25, -18, -20.5],
  ['Vetrina dolci | Dessert display', 'freddo', 0, 6, 4.4],
  ['Frigo bar | Bar fridge', 'freddo', 2, 8, 5],
  ['Friggitrice grande | Large fryer', 'olio', 0, 25, 12],
  ['Bagnomaria | Bain-marie', 'caldo', 65, 90, 71],
];

/**
 * A machine's position in `MACHINES` is also its document id and decides its story. Position 1 is
 * the cold room that gets too warm, and position 5 is the fryer that `gasAndOil` names as the
 * source of used oil.
 */
const equipment: Document[] = [
  [`anagrafica_locali/${FOOD_TRUCK}/macchinari/1`, { name: 'Vano Carico', type: 'freddo', min: 0, max: 4 }],
  ...MACHINES.flatMap(([name, type, min, max, usual], machine) => [
    inTrattoria(`macchinari/${machine}`, { name, type, min, max, photoRule: 'NONE' }),
    ...each(30, (daysAgo) => {
      // True for the second machine 0, 7, 14, 21 and 28 days ago, so today as well. Its 8.6 is
      // above the maximum of 6.
      const isWarm = machine === 1 && daysAgo % 7 === 0;
      // The sine moves the value by at most 1 around the usual one, which keeps each machine
      // within its limits. The first machine reads 2.1 today and 2.1 + 0.91, rounded to 3,
      // yesterday.
      const valore = isWarm ? 8.6 : Math.round(10 * (usual + Math.sin(2 * daysAgo + machine))) / 10;
      const esito = isWarm ? '⚠️ FUORI RANGE' : '✅ CONFORME';
      const azione = isWarm ? 'Regolato il termostato | Thermostat adjusted' : '';
      // The round starts at 8:10 and takes three minutes for each machine, so the seventh is
      // measured at 8:28.
      const moment = at(daysAgo, 8, 10 + 3 * machine);
      // One reading is stored twice, in the store's own log and in the register, with different
      // field names and a different form of time. The pair stays together as one day until `flat`,
      // so the `slice` before it removes both documents of today.
      return [
        inTrattoria(`registrazioni/${daysAgo}-${machine}`, {
          macchinario: name,
          temperatura: valore,
          stato: esito,
          azione_correttiva: azione,
          email: emailOf(someone(daysAgo)),
          timestamp: new Date(moment),
        }),
        inRegister('temperature', `${daysAgo}-${machine}`, moment, {
          macchinario: name,
          valore,
          esito,
          azione,
        }),
      ];
    })
      // Nobody has measured the last three machines yet today.
      .slice(machine < 4 ? 0 : 1)
      .flat(),
  ]),
];

// The checks of every day: one restaurant has forgotten this morning's

const PHASES = {
  APERTURA: {
    hours: { active: true, start: 7, end: 11 },
    checks: [
      'Piani di lavoro puliti e sanificati | Worktops clean and sanitised',
      'Sapone e carta ai lavamani | Soap and paper at the hand basins',
      'Scadenze controllate in cella | Use-by dates checked in the cold room',
      'Divise pulite, capelli raccolti | Clean uniforms, hair tied back',
    ],
  },
  TURNO: {
    hours: { active: true, start: 12, end: 16 },
    checks: ['Buffet coperto e rifornito | Buffet covered and topped up'],
  },
  CHIUSURA: {
    hours: { active: true, start: 21, end: 24 },
    checks: ['Gas e fuochi spenti | Gas and burners off', 'Pavimenti lavati | Floors washed'],
  },
};

/**
 * The hours and checks in the configuration come from the same `PHASES` as the signed records, so
 * the two cannot drift apart.
 */
const checks = RESTAURANTS.flatMap((locale, place): Document[] => [
  ...Object.entries(PHASES).flatMap(([fase, { hours, checks }]) =>
    each(place ? 3 : 30, (daysAgo): Document[] => {
      // Signing happens 80 minutes after the start of the phase: at 8:20, 13:20 and 22:20.
      const moment = at(daysAgo, hours.start + 1, 20);
      // Leaves out what would lie after `NOW`. At 12:40 only the opening can have been signed
      // today, and the second restaurant lacks even that. The empty array disappears in `flat`.
      if (moment > +NOW || (place === 1 && !daysAgo)) return [];
      const dati = checks.map((task) => ({ task, esito: 1, valore: '', tipo: 'check' }));
      // Worked out once and passed on, so that the store's record and the register name the same
      // person. The register would otherwise derive one from the time.
      const operatore = someone(daysAgo);
      return [
        [
          `anagrafica_locali/${locale}/checklist/${fase}-${daysAgo}`,
          { fase, firmato: true, timestamp: new Date(moment), email: emailOf(operatore) },
        ],
        inRegister('checklist', `${place}-${fase}-${daysAgo}`, moment, {
          locale,
          fase,
          esito: 'COMPLETED',
          dati,
          operatore,
        }),
      ];
    }).flat(),
  ),
  [
    `anagrafica_locali/${locale}/config/turni`,
    Object.fromEntries(Object.entries(PHASES).map(([fase, { hours }]) => [fase, hours])),
  ],
  [
    `anagrafica_locali/${locale}/config/checklist`,
    Object.fromEntries(
      Object.entries(PHASES).map(([fase, { checks }]) => [
        fase,
        checks.map((text) => ({ text, type: 'standard' })),
      ]),
    ),
  ],
]);

// Cleaning tasks, and surfaces from which samples are taken

const CLEANING: [task: string, zone: string, often: string][] = [
  ['Piani di lavoro e taglieri | Worktops and chopping boards', 'Cucina | Kitchen', 'giornaliera'],
  ['Macchina del caffè | Coffee machine', 'Bar', 'giornaliera'],
  ['Bagni ospiti | Guest toilets', 'Sala | Dining room', 'giornaliera'],
  ['Cappa e filtri | Hood and filters', 'Cucina | Kitchen', 'settimanale'],
  ['Cella frigorifera, scaffali compresi | Cold room, shelves included', 'Cucina | Kitchen', 'mensile'],
];

/**
 * One sample a week, going back from today. The third, from 14 days ago, is the one that fails and
 * gets a corrective action.
 */
const SWABS = [
  'Tagliere pesce | Fish chopping board',
  'Maniglia cella | Cold-room handle',
  'Affettatrice | Slicer',
  'Piano pasticceria | Pastry worktop',
];

/**
 * The ids T0 to T4 link the tasks to their records. Only the first three tasks are daily, so
 * `slice` relies on their place at the top of `CLEANING`. Today's third one, the guest toilets, is
 * still to be done.
 */
const cleaning: Document[] = [
  inTrattoria('config/pulizie', {
    tasks: CLEANING.map(([nome, zona, frequenza], task) => ({ id: `T${task}`, nome, zona, frequenza })),
  }),
  ...each(30, (daysAgo) =>
    CLEANING.slice(0, daysAgo ? 3 : 2).map(([taskNome, zona, frequenza], task) =>
      inRegister('pulizia', `${daysAgo}-${task}`, at(daysAgo, 10, 10 * task), {
        esito: 'COMPLETED',
        taskId: `T${task}`,
        taskNome,
        zona,
        frequenza,
      }),
    ),
  ).flat(),
  ...SWABS.map((punto_prelievo, week) =>
    inRegister('tampone', week, at(7 * week, 11), {
      esito: week === 2 ? 'NON CONFORME' : 'CONFORME',
      data_prelievo: day(7 * week),
      tipo_analisi: 'Superficie | Surface',
      punto_prelievo,
      azione_correttiva: week === 2 ? 'Sanificato e ripetuto | Sanitised and sampled again' : '',
    }),
  ),
];

// Products with their suppliers, deliveries, labels and waste

const PRODUCTS: [name: string, category: string, supplier: string, cost: number, hours: number][] = [
  ['Mozzarella di bufala campana | Buffalo mozzarella', 'Freschi', 'Caseificio Tigullio', 12.4, 48],
  ['Filetto di branzino | Sea bass fillet', 'Freschi', 'Ittica del Golfo', 24.9, 24],
  ['Petto di pollo | Chicken breast', 'Freschi', 'Macelleria Fratelli Ravera', 9.8, 48],
  ['Gamberi argentini | Argentine prawns', 'Congelati', 'Ittica del Golfo', 18.5, 24],
  ['Pesto genovese | Genoese pesto', 'Freschi', 'Gastronomia Ligure', 15.2, 72],
  ['Farina 00 | Plain flour', 'Secchi', 'Molino San Rocco', 1.1, 720],
  ['Pomodori San Marzano | San Marzano tomatoes', 'Secchi', 'Ortofrutta Pedemontana & Figli', 2.3, 72],
  ['Crema pasticcera | Custard cream', 'Freschi', 'Gastronomia Ligure', 8.7, 24],
];
/**
 * The set keeps the first mention of each name, which leaves six suppliers for eight products. The
 * position becomes the supplier's document id.
 */
const SUPPLIERS = [...new Set(PRODUCTS.map(([, , supplier]) => supplier))];
/**
 * Shared by the configured checks and the records of deliveries, so that both carry exactly the
 * same text.
 */
const CLEAN_VAN = 'Furgone pulito | Clean van';

/**
 * Ties the catalogue, labels, waste and deliveries together. Each product has one waste record,
 * and the deliveries take the suppliers in turn.
 */
const goods: Document[] = [
  ...SUPPLIERS.map(
    (name, place): Document => [
      `global_suppliers/${place}`,
      { name, piva: `0987654321${place}`, email: `ordini${place}@example.com`, phone: '0185 555 014' },
    ],
  ),
  [
    'global_products/water',
    {
      code: 'BEV-01',
      name: WATER,
      class: 'Beverage (Bevande)',
      category: 'Minibar',
      um1: 'Pz',
      unit_cost: 0.4,
    },
  ],
  ...PRODUCTS.flatMap(([name, category, supplier, unit_cost, hours], place): Document[] => {
    const product = { code: `P${place}`, name, class: 'Food (Alimentari)', um1: 'Kg', pos_mag: 'A3' };
    const label = { codice: `LAB-${place}`, nome: name, ore_apertura: hours };
    // The quantities go 1, 2, 3 and start again. Something is thrown away every third day at
    // 11:30, so the eighth product's record is 21 days old.
    const [qty, timestamp] = [1 + (place % 3), at(3 * place, 11, 30)];
    // For the sea bass, 2 kg at 24.9 cost 49.8. The waste log keeps this number, while the
    // register shows it as text with two decimals, `49.80`.
    const [reason, cost] = ['Scaduto / Data Superata', qty * unit_cost];
    // The product, its label and its waste record are tied by `product.code` and `label.codice`.
    // The store's active label has the same id as the one in the master catalogue.
    return [
      [`global_products/${place}`, { ...product, category, supplier, unit_cost }],
      [`catalogo_etichette_master/${label.codice}`, { ...label, categoria: category }],
      inTrattoria(`etichette_attive/${label.codice}`, { ...label, attiva: true }),
      inTrattoria(`scarti_log/${place}`, {
        product_code: product.code,
        product_name: name,
        um: 'Kg',
        qty,
        reason,
        cost,
        operatore: someone(place),
        timestamp,
      }),
      inRegister('scarti', place, timestamp, {
        esito: 'NON CONFORME',
        macchinario: name,
        azione: `SCARTO: ${qty} Kg - Danno: € ${cost.toFixed(2)} - Causale: ${reason} (Note: N/A)`,
      }),
    ];
  }),
  inTrattoria('config/merci', {
    suppliers: SUPPLIERS,
    types: [
      { name: 'CARNE | MEAT', max: 4, noTemp: false },
      { name: 'PESCE | FISH', max: 2, noTemp: false },
      { name: 'SECCHI | DRY GOODS', max: null, noTemp: true },
    ],
    checks: [CLEAN_VAN, 'Confezioni integre | Packaging intact'],
  }),
  ...each(30, (delivery) => {
    // Two deliveries a day over fifteen days, at 9:00, 9:20 or 9:40. Delivery 5 came two days ago
    // at 9:40.
    const moment = at(Math.floor(delivery / 2), 9, 20 * (delivery % 3));
    const isWarm = delivery === 5;
    // The limit of 2 repeats the maximum for fish in `config/merci`. The usual 1.5 is within it.
    // Delivery 5 arrives at 9 degrees, which makes it the only one refused.
    const line = { typeName: 'PESCE | FISH', temp: isWarm ? 9 : 1.5, compliant: !isWarm, limitRef: 2 };
    const record = {
      fornitore: SUPPLIERS[delivery % SUPPLIERS.length],
      ddt: `${4410 + delivery}/26`,
      operatore: someone(delivery),
      email: emailOf(someone(delivery)),
      esito: isWarm ? 'NON CONFORME' : 'CONFORME',
      esito_globale: isWarm ? 'MERCE NON ACCETTATA' : 'CONFORME',
      prodotti: [{ ...line, lotto: `L${2600 + delivery}` }],
      controlli_visivi: [{ name: CLEAN_VAN, checked: true }],
    };
    // Both copies share `record`. The store's copy needs its own store name and a `Date`, while
    // `inRegister` adds the name itself and keeps the time as a number.
    return [
      inTrattoria(`merci/${delivery}`, { ...record, locale: TRATTORIA, timestamp: new Date(moment) }),
      inRegister('merci', delivery, moment, record),
    ];
  }).flat(),
];

/**
 * Used as a list entry, as a key and as a field, so the tap in use and its past changes of
 * cylinder refer to the same installation.
 */
const BEER_TAP = 'Spina birra | Beer tap';
const DRUM = 'Fusto cortile | Yard drum';

/**
 * Common to all full cylinders in stock, which therefore arrived together 12 days ago and have the
 * same expiry date.
 */
const DELIVERED = { data_consegna: at(12, 9), scadenza: '2027-06-30' };

/**
 * The latest change of cylinder, six days ago at 18:00 with lot CO2-258, matches the entry in
 * `in_uso`. Older changes count down to CO2-254, one a week. The oil is moved at 22:00, so one day
 * is added to keep today's evening, which is still ahead, out of the log.
 */
const gasAndOil: Document[] = [
  inTrattoria('gas_config/impianti', { lista: [BEER_TAP, 'Acqua frizzante | Sparkling water'] }),
  inTrattoria('gas_config/giacenze', {
    CO2: {
      pieni: each(3, (place) => ({ ...DELIVERED, lotto: `CO2-26${place}`, matricola: `MT-88${place}` })),
      vuoti_list: [{ lotto: 'CO2-251', data_scarico: at(6, 18), locale_origine: TRATTORIA }],
    },
    'Azoto alimentare | Food-grade nitrogen': { pieni: [{ ...DELIVERED, lotto: 'N2-114' }], vuoti_list: [] },
    'Serbatoio GPL | LPG tank': { is_bulk: true, current_kg: 640, max_kg: 1000 },
  }),
  inTrattoria('gas_config/in_uso', {
    [BEER_TAP]: { tipo_gas: 'CO2', lotto: 'CO2-258', timestamp: at(6, 18), operatore: someone(1) },
  }),
  inTrattoria('olio_config/fusti', { [DRUM]: { max_litri: 200, litri_attuali: 135 } }),
  inTrattoria('olio_config/ditte', { lista: ['Recupero Oli Levante'] }),
  ...each(5, (week) => [
    inTrattoria(`gas_sostituzioni/${week}`, {
      tipo_gas: 'CO2',
      impianto: BEER_TAP,
      lotto: `CO2-25${8 - week}`,
      operatore: someone(1),
      timestamp: at(6 + 7 * week, 18),
    }),
    inTrattoria(`olio_log/${week}`, {
      tipo_movimento: 'TRAVASO',
      litri: 12,
      sorgente: MACHINES[5]![0],
      destinazione: DRUM,
      operatore: someone(2),
      timestamp: at(6 * week + 1, 22),
    }),
  ]).flat(),
];

// Records of linen, water temperatures, lost property and the buffet

const LOST = [
  ['Caricabatterie bianco | White phone charger', 'Reception, cassetto 2 | Front desk, drawer 2'],
  ['Foulard di seta azzurro | Blue silk scarf', 'Guardaroba | Cloakroom'],
];

/**
 * The two buffet dishes came out at 11:00 and 11:25 today and are still in progress at `NOW`. Both
 * lost objects are filed under `ROOM`, while `camera` names the first and second room.
 */
const hotel: Document[] = [
  inTrattoria('config/lavanderia', { items: LINEN }),
  ...each(10, (place) => {
    // Even places are clean linen coming back from the hotel and odd ones are dirty linen going
    // there, so sender and receiver swap. The total of 46 is the sum of the two items, 12 and 34.
    const isBack = place % 2 === 0;
    return inRegister('lavanderia', place, at(3 * place, 11), {
      esito: isBack ? 'PULITO RICEVUTO' : 'SPORCO INVIATO',
      mittente: isBack ? HOTEL : TRATTORIA,
      destinatario: isBack ? TRATTORIA : HOTEL,
      valore: 46,
      dettaglio_capi: [
        { nome: LINEN[0], quantita: 12 },
        { nome: LINEN[1], quantita: 34 },
      ],
    });
  }),
  ['configurazione/legionella_globale', { target_locale: TRATTORIA }],
  ...each(6, (week) =>
    inTrattoria(`legionella_log/${week}`, {
      tipo: 'temperature',
      esito: 'CONFORME',
      boiler: 61 + (week % 2),
      ritorno: 52,
      fredda: 15,
      operatore: someone(1),
      timestamp: at(5 * week, 9),
    }),
  ),
  ...LOST.map(
    ([descrizione, posizione_magazzino], place): Document => [
      `anagrafica_locali/${ROOM}/oggetti_smarriti/${place}`,
      {
        descrizione,
        posizione_magazzino,
        camera: ROOMS[place],
        stato: 'IN_GIACENZA',
        data_ritrovamento: day(place + 1),
        timestamp: at(place + 1, 10),
        operatore_ritrovamento: someone(2),
      },
    ],
  ),
  ...['Insalata di farro | Spelt salad', 'Vitello tonnato | Veal with tuna sauce'].map((prodotto, place) =>
    inTrattoria(`buffet/${place}`, {
      locale: TRATTORIA,
      operatore_apertura: someone(0),
      prodotto,
      temp_uscita: 4 + place,
      timestamp_inizio: at(0, 11, 25 * place),
      stato: 'IN_CORSO',
    }),
  ),
];

// The menu, with the allergens of each dish

const [GLUTEN, MILK, EGGS] = ['🌾 Glutine/Cereali', '🥛 Latte/Lattosio', '🥚 Uova'];
/**
 * These texts have no English half, so they stay Italian in both languages.
 */
const [FISH, SHELLS, NUTS] = ['🐟 Pesce', '🦑 Molluschi', '🌰 Frutta a guscio'];

/**
 * After name and price, a dish lists any number of allergens. Orders refer to dishes by their
 * position in the flattened list, 0 to 11, so a new dish in the middle would change the orders
 * that point behind it.
 */
const MENU: [category: string, station: string, dishes: [name: string, price: number, ...string[]][]][] = [
  [
    'Antipasti | Starters',
    'cucina',
    [
      ['Acciughe ripiene alla ligure | Ligurian stuffed anchovies', 11, FISH, GLUTEN, EGGS],
      ['Polpo tiepido con patate | Warm octopus with potatoes', 14.5, SHELLS],
      ['Focaccia di Recco | Recco cheese focaccia', 9, GLUTEN, MILK],
    ],
  ],
  [
    'Primi piatti | Pasta',
    'cucina',
    [
      ['Trofie al pesto con fagiolini | Trofie with pesto and green beans', 13, GLUTEN, MILK, NUTS],
      ['Spaghetti alle vongole veraci | Spaghetti with clams', 16, GLUTEN, SHELLS],
      ['Pansoti in salsa di noci | Pansoti with walnut sauce', 14, GLUTEN, EGGS, NUTS],
    ],
  ],
  [
    'Secondi | Main courses',
    'griglia',
    [
      ['Branzino al forno con olive taggiasche | Baked sea bass with Taggiasca olives', 24, FISH],
      ['Tagliata di manzo | Sliced beef steak', 22],
    ],
  ],
  [
    'Dolci | Desserts',
    'cucina',
    [
      ['Tiramisù della casa | Home-made tiramisù', 7, GLUTEN, EGGS, MILK],
      ['Semifreddo al pistacchio | Pistachio semifreddo', 7.5, EGGS, MILK, NUTS],
    ],
  ],
  [
    'Bevande | Drinks',
    'bar',
    [
      ['Acqua frizzante 75 cl | Sparkling water 75 cl', 3],
      ['Vermentino, calice | Vermentino, glass', 6],
    ],
  ],
];

/**
 * Flattens the menu but keeps the category's position as `course`. Spaghetti, the second dish of
 * the second category, becomes `dish-1-1` at position 4.
 */
const DISHES = MENU.flatMap(([, partita, dishes], course) =>
  dishes.map(([nome, prezzo, ...allergens], place) => ({
    id: `dish-${course}-${place}`,
    nome,
    prezzo,
    partita,
    course,
    allergens,
  })),
);

/**
 * The dish's id joins its allergen sheet to its menu entry through `id_catalogo`. The menu
 * collects each category's dishes by comparing `course` with the category's position.
 */
const menu: Document[] = [
  ...DISHES.flatMap(({ id, nome, allergens }): Document[] => {
    // Written to the general catalogue and to the store's own list, which adds the date of its
    // adoption, ten days after the last change.
    const sheet = {
      nome,
      categoria: 'Singolo Piatto',
      is_digital: true,
      allergeni_list: allergens,
      ingredienti: 'Olio extravergine, sale, erbe | Extra virgin olive oil, salt, herbs',
      timestamp_modifica: at(40, 10),
    };
    return [
      [`allergeni_catalogo/${id}`, sheet],
      inTrattoria(`allergeni_attivi/${id}`, { ...sheet, aggiunto_il: at(30, 10) }),
    ];
  }),
  inTrattoria('config/comande_menu', {
    menu: MENU.map(([nome, partita], place) => ({
      nome,
      partita,
      abilitato_asporto: true,
      abilitato_self_order: true,
      prodotti: DISHES.filter(({ course }) => course === place).map(({ id, nome, prezzo }) => ({
        id_catalogo: id,
        nome,
        prezzo,
      })),
    })),
  }),
];

// Open tables, takeaway orders, and today's reservations

const TERRACE = 'Terrazza sul mare | Sea terrace';

/** An order. The keys of `dishes` are positions in `DISHES`, and the values are numbers of portions. */
function order(id: string, sent: number, dishes: Record<number, number>, fields: Fields) {
  // A table that asks for the bill or has paid must have received its food, so all lines of such
  // an order are marked as delivered.
  const isServed = fields.richiesta_cliente === 'conto' || fields.stato_pagamento === 'pagato';
  // Object keys arrive as text and are turned back into positions. They must lie between 0 and 11,
  // as nothing checks for a dish that does not exist.
  const carrello = Object.entries(dishes).map(([place, qty]) => {
    const { id, nome, prezzo, partita, course } = DISHES[Number(place)]!;
    // Starters come out first, pasta second, main courses third and desserts fourth. Drinks have
    // `course` 4, and 4 % 4 is 0, so they come out with the starters.
    const line = { id, nome, prezzo, prezzo_base: prezzo, qty, partita, uscita: 1 + (course % 4) };
    return { ...line, ...(isServed && { stato_kds: 'consegnato' }) };
  });
  // The total covers the dishes only. Table 8 has three spaghetti at 16 and one water at 3, which
  // makes 51. `fields` comes last, so a paid order replaces the default `da_pagare`.
  return inTrattoria(`comande_attive/${id}`, {
    carrello,
    totale: carrello.reduce((sum, { prezzo, qty }) => sum + prezzo * qty, 0),
    stato: 'in_attesa',
    stato_pagamento: 'da_pagare',
    operatore: someone(0),
    timestamp_invio: minutesAgo(sent),
    timestamp_modifica: minutesAgo(sent),
    ...fields,
  });
}

/**
 * The table's number is also the id of the order, so a table can have only one open order. It must
 * be between 1 and 12, the tables of the terrace.
 */
const atTable = (
  tavolo: string,
  sent: number,
  coperti: number,
  dishes: Record<number, number>,
  more?: Fields,
) => order(tavolo, sent, dishes, { sala: TERRACE, tavolo, tipo_ordine: 'tavolo', coperti, ...more });

/**
 * The customer's name is the id of the order. Each was sent 25 minutes before `NOW`, and `more`
 * can turn the default pick-up into a delivery.
 */
const takeaway = (
  cliente_nome: string,
  orario_ritiro: string,
  dishes: Record<number, number>,
  more?: Fields,
) =>
  order(cliente_nome, 25, dishes, {
    sala: 'ASPORTO',
    tavolo: `${cliente_nome} - ${orario_ritiro}`,
    tipo_ordine: 'asporto',
    cliente_nome,
    cliente_telefono: '333 555 0199',
    data_ritiro: day(0),
    orario_ritiro,
    metodo_consegna: 'ritiro',
    ...more,
  });

/**
 * The open tables show different stages: table 8 has just ordered, table 5 wants the bill and
 * table 11 has paid. The reservations at 13:30, 16:30 and 19:30 take tables 9, 4 and 21, none of
 * which has an open order.
 */
const orders: Document[] = [
  inTrattoria('config/comande_sale', {
    sale: [
      { nome: TERRACE, tavoli: each(12, (table) => `${table + 1}`) },
      { nome: 'Sala interna | Dining room', tavoli: each(8, (table) => `${table + 21}`) },
    ],
  }),
  inTrattoria('config/comande_prefs', {
    costo_coperto: 2.5,
    menu_digitale_attivo: true,
    self_order_attivo: true,
    pay_cassa: true,
  }),
  inTrattoria('config/stampanti', {
    lista: [{ name: 'Cucina | Kitchen', ip: '192.168.1.50', partite: ['cucina', 'griglia'] }],
  }),
  atTable('2', 35, 4, { 0: 2, 3: 2, 4: 2, 10: 2 }, { ultima_chiamata: 'uscita_1' }),
  atTable('3', 12, 2, { 1: 1, 6: 2, 11: 2 }),
  atTable('5', 55, 6, { 2: 3, 5: 4, 7: 2, 8: 4 }, { richiesta_cliente: 'conto' }),
  atTable('8', 4, 3, { 4: 3, 10: 1 }),
  atTable('11', 70, 2, { 7: 2, 11: 2 }, { stato_pagamento: 'pagato' }),
  takeaway('Bianchi', '13:00', { 3: 2, 9: 2 }),
  takeaway(
    'Margherita Santacroce',
    '13:15',
    { 2: 2, 7: 1 },
    { metodo_consegna: 'consegna', indirizzo_via: 'Via Roma 12' },
  ),
  ...['Conti', 'Schneider', 'Van der Berg'].map((nome_cliente, place) =>
    inTrattoria(`prenotazioni_tavoli/${place}`, {
      nome_cliente,
      data_prenotazione: day(0),
      ora_prenotazione: `${13 + 3 * place}:30`,
      coperti: 2 + place,
      tavolo_assegnato: ['9', '4', '21'][place],
      telefono: '333 555 0117',
      note: place ? '' : 'Seggiolone | High chair',
    }),
  ),
];

// The team, its chat, and the repair tickets

const CHAT = [
  'Oggi niente polpo, il peschereccio non è uscito. | No octopus today, the boat stayed in port.',
  'Il tavolo 9 arriva con un bimbo: serve il seggiolone. | Table 9 comes with a toddler and needs a high chair.',
  'La cella verdure è a 8 gradi, non aprite la porta! | The vegetable cold room is at 8 degrees, keep it shut!',
  'Tecnico chiamato, arriva alle 15. | Technician called, he comes at three.',
];

/**
 * The first ticket concerns the same cold room, at the same 8.6 degrees, that `equipment` shows as
 * too warm today and that the chat mentions.
 */
const TICKETS = [
  [MACHINES[1]![0], '8,6 °C, guarnizione rotta | 8.6 °C, door seal torn', 'APERTO 🔴'],
  ['Lavastoviglie | Dishwasher', 'Non scarica | Does not drain', 'ASSEGNATO 🟠'],
  ['Cappa cucina | Kitchen hood', 'Motore rumoroso | Noisy motor', 'INTERVENTO ESEGUITO 🔵'],
];

/**
 * The roles follow the order of `STAFF`. The messages are twelve minutes apart from 11:00, and the
 * third, about the warm cold room, is the urgent one. Tickets alternate between the first two
 * restaurants.
 */
const team: Document[] = [
  ...STAFF.map(
    (name, place): Document => [
      `ruoli_utenti/${emailOf(name)}`,
      {
        email: emailOf(name),
        role: ['admin', 'utente', 'utente', 'manutentore'][place],
        locali_assegnati: RESTAURANTS,
      },
    ],
  ),
  ...CHAT.map((text, place) =>
    inTrattoria(`chat_messages/${place}`, {
      channel: 'sala',
      text,
      senderEmail: emailOf(someone(place)),
      senderRole: 'utente',
      isUrgent: place === 2,
      taggedUser: 'ALL',
      timestamp: at(0, 11, 12 * place),
      targetLocale: TRATTORIA,
    }),
  ),
  ...TICKETS.map(
    ([macchinario, stato_rilevamento, stato_ticket], place): Document => [
      `ticket_nc/${place}`,
      {
        locale: RESTAURANTS[place % 2],
        macchinario,
        stato_rilevamento,
        stato_ticket,
        azione_immediata: 'Merce spostata in cella 2 | Goods moved to cold room 2',
        operatore_apertura: emailOf(someone(1)),
        timestamp_apertura: at(place, 8),
        timestamp_ultimo_agg: at(place, 9),
      },
    ],
  ),
];

const CHEMICALS = ['Sgrassatore forno | Oven degreaser', 'Sanificante superfici | Surface sanitiser'];

/**
 * The extinguisher's date is 20 days ago, so it has expired, while 20 - 60 = -40 puts that of the
 * first-aid kit 40 days ahead. A chemical in `sds_scelti` has the same id as its sheet in
 * `sds_catalogo`.
 */
const safety: Document[] = [
  ...['Estintore a polvere 6 kg | Powder extinguisher 6 kg', 'Pronto soccorso | First-aid kit'].map(
    (nome, place) =>
      inTrattoria(`sicurezza_presidi/${place}`, {
        nome,
        ubicazione: 'Cucina, accanto alla porta | Kitchen, beside the door',
        scadenza: day(20 - 60 * place),
      }),
  ),
  inTrattoria('sicurezza_dpi/1', {
    dipendente: 'Marco Ferri',
    tipo_dpi: 'Guanti antitaglio | Cut-resistant gloves',
    data_consegna: day(12),
  }),
  ...each(3, (month) =>
    inTrattoria(`pest_control_interventi/${month}`, {
      data_intervento: day(30 * month),
      ditta: 'Disinfest Levante',
      infestante: 'Roditori | Rodents',
      esito: '✅ Negativo',
      timestamp: at(30 * month, 9),
    }),
  ),
  ...CHEMICALS.flatMap((nome, place) => [
    inTrattoria(`sds_catalogo/${place}`, {
      nome,
      cod_interno: `CH-0${place}`,
      ubicazione: 'Armadio chimici | Chemicals cabinet',
      formato_pezzo: '5 l',
      scorta_max: '6',
    }),
    inTrattoria(`sds_scelti/${place}`, { aggiunto_il: at(100, 9), scorta_locale: '2' }),
  ]),
];
