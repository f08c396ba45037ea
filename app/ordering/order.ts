import {
  asBoolean,
  asDay,
  asEntries,
  asEntry,
  asLine,
  asList,
  asMap,
  asMapOf,
  asMoment,
  asName,
  asNumber,
  asPieces,
  asPrice,
  asStory,
  asWhen,
  asWords,
  settle,
} from '../ground/stored';

/** Takeaway and delivery orders have this value in `sala`, the field for the dining room. */
export const TAKEAWAY = 'ASPORTO';

/** An extra or a choice for a dish, as the menu offers it or as a guest has ordered it. */
export interface Extra {
  id_catalogo: string;
  nome: string;
  /** Surcharge per portion. */
  prezzo: number;
  /** Only for a choice in a composed dish: the choice's own surcharge, and its group. */
  supplemento_base?: number;
  gruppo?: string;
  is_componibile_opt?: boolean;
}

/**
 * Marks that only the staff's order dialog sets on an order line. As symbols, they are never stored. `LINE_IDENTITY`
 * identifies the line, and `ADDING_PRESSES` lists the presses of "+" that added its portions.
 */
export const LINE_IDENTITY = Symbol('itself');
export const ADDING_PRESSES = Symbol('added');

/** Equal portions of a dish in an order. */
export interface OrderLine {
  /** The dish's `id_catalogo`, by which its stock, station and allergens are found. */
  id: string;
  nome: string;
  prezzo_base: number;
  /** Price of a portion with all extras. */
  prezzo: number;
  qty: number;
  note: string;
  noteLibere?: string;
  variazioniMap?: Record<string, 'senza'>;
  extra_aggiunti?: Extra[];
  uscita?: number;
  /** The station to which this order line was sent. Older lines lack it: for them, the menu decides. */
  partita?: string;
  is_ayce_item?: boolean;
  is_ayce_drink_inclusa?: boolean;
  ayce_partita?: string | null;
  ayce_formula?: string | null;
  /** Seats of a formula that a guest has ordered together with this order line. */
  posti_formula?: number;
  /** Set to the number of the line's course if the kitchen makes the line before earlier courses. */
  chiamata_sola?: number;
  stato_kds?: 'pronto' | 'consegnato' | null;
  pagato_online?: boolean;
  [LINE_IDENTITY]?: object;
  [ADDING_PRESSES]?: object[];
}

/** An all-you-can-eat formula (a set menu per person) at a table, stored under its name. */
export interface FormulaEntry {
  posti: number;
  prezzo_unitario: number;
  bevande_usate: number;
  giri_inviati: number;
  partita: string;
  pagato_online?: boolean;
}

/** Amounts that were paid online and at the till (`cassa`), in euros. */
export interface Money {
  online: number;
  cassa: number;
}

/** Payments for an item. `segnato`: whether the item was marked as paid online when the staff saved the order. */
export type Received = Money & { segnato?: boolean };

/** All payments up to the moment when the staff last saved the order. Only the staff's devices write this. */
export interface Takings {
  /** What was paid for each order line, in the same order as the lines in `carrello`. */
  righe: Received[];
  formule: Record<string, Received>;
  coperti: Money;
  /** Money left over from items that were removed, became cheaper or were paid twice. */
  credito: Money;
  /** The cover charge per guest that was paid. Missing if nobody has paid one. */
  costo_coperto?: number;
  /** IDs of the guests' online payments (`Checkout`) that these sums include. */
  contati?: string[];
}

/** An amount that the payment service received for a checkout. Only the service adds receipts, nobody removes them. */
export interface Receipt {
  pagamento: string;
  importo: number;
}

/**
 * A guest's request to pay online. It counts as paid once the service adds a receipt, or newly marks one of its lines
 * or formulas as paid.
 */
export interface Checkout {
  /** When the guest asked to pay, in ms. Also serves as the ID. */
  quando: number;
  importo: number;
  /** Positions, in `carrello`, of the order lines that the guest wants to pay. */
  righe: number[];
  formule: Record<string, { importo: number; segnata: boolean }>;
  coperti: number;
  /**
   * The cover charge per guest when the guest asked to pay. Only set if the guest pays cover charges, and nobody at the
   * table had paid any before.
   */
  costo_coperto?: number;
  /**
   * Credit from earlier payments, which lowers the amount to pay. It can become negative if items of the checkout are
   * removed before the guest pays.
   */
  credito: number;
}

/**
 * Lists of course numbers by station, for example of the finished courses. A newly added course comes last in its list.
 */
export type CourseMap = Record<string, number[]>;

/** An order of a table, or for takeaway or delivery. */
export interface Order {
  sala: string;
  tavolo: string;
  tipo_ordine: 'tavolo' | 'asporto';
  coperti: number;
  carrello: OrderLine[];
  formula_ayce: Record<string, FormulaEntry>;
  totale: number;
  stato: 'in_attesa' | 'in_preparazione' | 'pronto' | 'chiuso';
  operatore: string;
  stato_pagamento: 'da_pagare' | 'pagato';
  metodo_pagamento_qr?: 'cassa' | 'stripe';
  pagamenti?: Checkout[];
  pagamenti_ricevuti?: Receipt[];
  incassato?: Takings | null;
  /** In epoch ms, like the order's other fields that begin with `timestamp_`. */
  timestamp_invio: number;
  timestamp_modifica: number;
  /** When the kitchen last had a dish ready. Missing until then, and in older orders. */
  timestamp_pronto?: number;
  ultima_chiamata: string;
  chiamate_uscite: Record<string, number>;
  uscite_smarcate: CourseMap;
  uscite_consegnate: CourseMap;
  uscite_ripristinate: CourseMap;
  richiesta_cliente?: 'servizio' | 'conto' | null;

  // Only orders for takeaway or delivery have the following fields.
  cliente_nome?: string;
  data_ritiro?: string;
  orario_ritiro?: string;
  cliente_telefono?: string;
  metodo_consegna?: 'ritiro' | 'consegna';
  indirizzo_via?: string;
  indirizzo_citofono?: string;
  indirizzo_piano?: string;
  indirizzo_note?: string;
  forza_chiamata_asporto?: boolean;
  cestinato?: boolean;
  timestamp_eliminazione?: number | null;
}

/** An open order with its document ID. */
export type OpenOrder = Order & { id: string };

/** The key under which screens find a table's open order. */
export const tableKey = ({ sala, tavolo }: Pick<Order, 'sala' | 'tavolo'>) => `${sala}|${tavolo}`;

/** ID of the document that points to a table's open order. Encoded, because names may contain a slash. */
export const tableRecordName = (table: Pick<Order, 'sala' | 'tavolo'>) => encodeURIComponent(tableKey(table));

/** Reads a stored order. Guests' phones write orders too, so fields may contain unexpected values. */
export function orderFrom(stored: object): Order {
  const order = settle<Partial<Order>>(stored, {
    timestamp_pronto: asMoment,
    ultima_chiamata: asLine,
    cliente_nome: asLine,
    data_ritiro: asDay,
    orario_ritiro: asLine,
    cliente_telefono: asLine,
    indirizzo_via: asLine,
    indirizzo_citofono: asLine,
    indirizzo_piano: asLine,
    indirizzo_note: asStory,
    timestamp_eliminazione: asMoment,
    forza_chiamata_asporto: asBoolean,
    cestinato: asBoolean,
    incassato: (takings) => asMap(takings) && takingsFrom(takings as Takings),
  });
  // Programs other than ours may store these payment fields as `null` until something is paid. Treat them as missing.
  for (const payments of ['pagamenti', 'pagamenti_ricevuti'] as const)
    if (!order[payments]) delete order[payments];
  return {
    // A field that the stored order lacks stays missing, unless it is listed below with a default.
    ...(order as Partial<Order> &
      Pick<Order, 'tipo_ordine' | 'stato' | 'stato_pagamento' | 'ultima_chiamata'>),
    coperti: asPieces(order.coperti) ?? 1,
    sala: asName(order.sala),
    tavolo: asName(order.tavolo),
    operatore: asName(order.operatore),
    totale: asPrice(order.totale) ?? 0,
    timestamp_invio: asWhen(order.timestamp_invio),
    timestamp_modifica: asWhen(order.timestamp_modifica),
    carrello: linesFrom(order.carrello),
    formula_ayce: asMapOf(order.formula_ayce, formulaFrom),
    ...(order.pagamenti && { pagamenti: checkoutsFrom(order.pagamenti) }),
    ...(order.pagamenti_ricevuti && { pagamenti_ricevuti: receiptsFrom(order.pagamenti_ricevuti) }),
    chiamate_uscite: asMapOf(order.chiamate_uscite, asPieces),
    uscite_smarcate: coursesFrom(order.uscite_smarcate),
    uscite_consegnate: coursesFrom(order.uscite_consegnate),
    uscite_ripristinate: coursesFrom(order.uscite_ripristinate),
  };
}

/** Reads an order's lines. Unreadable ones keep their place, since other devices refer to lines by position. */
export const linesFrom = (stored: unknown): OrderLine[] =>
  asList(stored).map((line) => lineFrom(asMap(line) ?? {}));

function lineFrom(stored: object): OrderLine {
  const line = settle<Partial<OrderLine>>(stored, {
    prezzo_base: asPrice,
    prezzo: asPrice,
    noteLibere: asStory,
    variazioniMap: asMap,
    extra_aggiunti: extrasFrom,
    uscita: asPieces,
    partita: asKey,
    ayce_partita: asKey,
    ayce_formula: asKey,
    posti_formula: asPieces,
    chiamata_sola: asPieces,
    is_ayce_item: asBoolean,
    is_ayce_drink_inclusa: asBoolean,
    pagato_online: asBoolean,
  });
  // Other programs store this field empty if a dish has no extras.
  if (!line.extra_aggiunti) delete line.extra_aggiunti;
  return {
    ...line,
    id: asName(line.id),
    nome: asName(line.nome),
    prezzo: line.prezzo ?? 0,
    prezzo_base: line.prezzo_base ?? withoutExtras(line),
    qty: asPieces(line.qty) ?? 1,
    note: asWords(line.note),
  };
}

/** The base price of an older line, which only stores the price including extras. */
function withoutExtras({ prezzo = 0, extra_aggiunti = [] }: Partial<OrderLine>) {
  const cents = extra_aggiunti.reduce((left, extra) => left - Math.round(extra.prezzo * 100), prezzo * 100);
  return Math.max(0, Math.round(cents) / 100);
}

export const extrasFrom = (stored: unknown): Extra[] => asEntries(stored, extraFrom);

export function extraFrom(stored: unknown): Extra | undefined {
  const extra = asMap<Partial<Extra>>(stored);
  return (
    extra && {
      ...extra,
      id_catalogo: asName(extra.id_catalogo),
      nome: asName(extra.nome),
      prezzo: asPrice(extra.prezzo) ?? 0,
    }
  );
}

/** Reads a name that is used as a key. Rejects names such as `constructor`: every object has such a property. */
const asKey = (stored: unknown) => {
  const name = asLine(stored);
  return name === undefined || name in {} ? undefined : name;
};

const formulaFrom = (stored: unknown): FormulaEntry | undefined => {
  const entry = asEntry<FormulaEntry>(stored, { pagato_online: asBoolean });
  return (
    entry && {
      ...entry,
      posti: asPieces(entry.posti) ?? 0,
      prezzo_unitario: asPrice(entry.prezzo_unitario) ?? 0,
      bevande_usate: asPieces(entry.bevande_usate) ?? 0,
      giri_inviati: asPieces(entry.giri_inviati) ?? 0,
      partita: asKey(entry.partita) ?? '',
    }
  );
};

const asCoverPrice = (stored: unknown) => {
  const costo_coperto = asPrice(stored);
  return costo_coperto !== undefined && costo_coperto >= 0 ? { costo_coperto } : undefined;
};

const amountIn = (stored: unknown) => Math.max(0, asNumber(stored) ?? 0);

const checkoutsFrom = (stored: unknown): Checkout[] =>
  asList(stored).map((checkout) => {
    const { quando, importo, righe, formule, coperti, costo_coperto, credito } =
      asMap<Checkout>(checkout) ?? {};
    return {
      quando: asMoment(quando) ?? 0,
      importo: amountIn(importo),
      righe: asEntries(righe, asPieces),
      formule: asMapOf(formule, (entry) => {
        const formula = asMap<Checkout['formule'][string]>(entry);
        return (
          formula && { importo: amountIn(formula.importo), segnata: asBoolean(formula.segnata) === true }
        );
      }),
      coperti: amountIn(coperti),
      ...asCoverPrice(costo_coperto),
      credito: asNumber(credito) ?? 0,
    };
  });

const receiptsFrom = (stored: unknown): Receipt[] =>
  asEntries(stored, (entry) => {
    const { pagamento, importo } = asMap<Receipt>(entry) ?? {};
    return pagamento === undefined ? undefined : { pagamento: String(pagamento), importo: amountIn(importo) };
  });

const receivedFrom = (stored: unknown): Received => {
  const { online, cassa, segnato } = asMap<Received>(stored) ?? {};
  return {
    online: asNumber(online) ?? 0,
    cassa: asNumber(cassa) ?? 0,
    ...(asBoolean(segnato) && { segnato: true }),
  };
};

const takingsFrom = ({ righe, formule, coperti, credito, costo_coperto, contati }: Takings): Takings => ({
  righe: asList(righe).map(receivedFrom),
  formule: asMapOf(formule, receivedFrom),
  coperti: receivedFrom(coperti),
  credito: receivedFrom(credito),
  ...asCoverPrice(costo_coperto),
  ...(contati && { contati: asEntries(contati, (id) => String(id)) }),
});

const coursesFrom = (stored: unknown): CourseMap =>
  asMapOf(stored, (courses) => (typeof courses === 'object' ? asEntries(courses, asPieces) : undefined));

/** A line without a course number belongs to the first course. */
export const courseOf = (line: Pick<OrderLine, 'uscita'>) => line.uscita || 1;

/** The course that the kitchen was last told to start, or 0. */
export const lastCall = ({ ultima_chiamata }: Pick<Order, 'ultima_chiamata'>) =>
  Number(/^uscita_(\d+)/.exec(ultima_chiamata ?? '')?.[1] ?? 0);

/**
 * Whether the kitchen makes an order line before earlier courses. This no longer applies once the line is moved to
 * another course.
 */
const isCalledAlone = (line: OrderLine) => line.chiamata_sola === courseOf(line);

/**
 * Returns the last course that the kitchen should make now, together with all earlier ones. A course that was called
 * ahead of earlier ones does not count.
 */
export function calledCourse({
  chiamate_uscite = {},
  carrello = [],
  ...order
}: Pick<Order, 'ultima_chiamata'> & Partial<Pick<Order, 'chiamate_uscite' | 'carrello'>>) {
  const alone = new Set(carrello.filter(isCalledAlone).map(courseOf));
  const called = Object.entries(chiamate_uscite).map(
    ([course, portions]) => (portions > 0 && Number(course)) || 0,
  );
  return Math.max(0, ...[lastCall(order), ...called].filter((course) => !alone.has(course)));
}

/** Whether the kitchen is to make a course now. */
export const isCourseCalled = (
  order: Pick<Order, 'ultima_chiamata' | 'chiamate_uscite' | 'carrello'>,
  course: number,
) =>
  course <= calledCourse(order) ||
  order.carrello.some((line) => isCalledAlone(line) && courseOf(line) === course);

/**
 * Updates the called courses after lines have changed. If a course that was called early has no dish left, its call is
 * removed: otherwise, the kitchen would also start all earlier courses.
 */
export function callsWith(
  lines: OrderLine[],
  order: Order,
): Partial<Pick<Order, 'carrello' | 'ultima_chiamata' | 'chiamate_uscite'>> {
  const alone = [...new Set(order.carrello.filter(isCalledAlone).map(courseOf))];
  if (!alone.length) return {};
  const carrello = lines.map((line) =>
    alone.includes(courseOf(line)) ? { ...line, chiamata_sola: courseOf(line) } : line,
  );
  const over = alone.filter((course) => !carrello.some((line) => courseOf(line) === course));
  const calls = Object.entries(order.chiamate_uscite).filter(([course]) => !over.includes(Number(course)));
  return {
    carrello,
    chiamate_uscite: Object.fromEntries(calls),
    ...(over.includes(lastCall(order)) && { ultima_chiamata: `uscita_${calledCourse(order)}` }),
  };
}

/** Returns the course for new dishes. It follows all courses that a station has finished or a waiter has picked up. */
export const nextFreeCourse = (order?: Pick<Order, 'uscite_smarcate' | 'uscite_consegnate'>) =>
  1 +
  Math.max(
    0,
    ...Object.values(order?.uscite_smarcate ?? {}).flat(),
    ...Object.values(order?.uscite_consegnate ?? {}).flat(),
  );

/** `ready`: this dish is done, `finished`: its whole course is done, `collected`: a waiter has picked it up. */
export type Progress = 'waiting' | 'ready' | 'finished' | 'collected';

export function progressOf(
  line: OrderLine,
  station: string,
  { uscite_smarcate, uscite_consegnate }: Pick<Order, 'uscite_smarcate' | 'uscite_consegnate'>,
): Progress {
  const isIn = (courses: CourseMap) => courses[station]?.includes(courseOf(line));
  if (line.stato_kds === 'consegnato' || isIn(uscite_consegnate)) return 'collected';
  if (line.stato_kds === 'pronto') return 'ready';
  return isIn(uscite_smarcate) ? 'finished' : 'waiting';
}

/** Courses that are finished but not picked up yet. */
export const coursesToCollect = (order: Pick<Order, 'uscite_smarcate' | 'uscite_consegnate'>): CourseMap =>
  Object.fromEntries(
    Object.entries(order.uscite_smarcate).flatMap(([station, finished]) => {
      const waiting = finished.filter((course) => !order.uscite_consegnate[station]?.includes(course));
      return waiting.length ? [[station, waiting]] : [];
    }),
  );

/** Marks all finished courses as picked up. */
function withAllCollected(order: Pick<Order, 'uscite_smarcate' | 'uscite_consegnate'>): CourseMap {
  const collected = { ...order.uscite_consegnate };
  for (const [station, waiting] of Object.entries(coursesToCollect(order)))
    collected[station] = [...(collected[station] ?? []), ...waiting];
  return collected;
}

/** Marks all finished courses, and single dishes that are ready, as picked up. */
export const asCollected = (order: Order): Pick<Order, 'uscite_consegnate' | 'carrello'> => ({
  uscite_consegnate: withAllCollected(order),
  carrello: order.carrello.map((line) =>
    line.stato_kds === 'pronto' ? { ...line, stato_kds: 'consegnato' } : line,
  ),
});

export const isReadyForPickUp = (order: Order) =>
  Object.keys(coursesToCollect(order)).length > 0 ||
  order.carrello.some(({ stato_kds }) => stato_kds === 'pronto');

export const isTakeaway = ({ sala }: Pick<Order, 'sala'>) => sala === TAKEAWAY;

/** After this time without a change, in ms, the guests have probably left, and the staff forgot to free the table. */
const FORGOTTEN_AFTER = 8 * 3_600_000;

/** Whether the staff forgot to free a table. A table without dishes may still be waiting for its guests. */
export const isForgotten = (
  { carrello, timestamp_modifica: changed }: Pick<Order, 'carrello' | 'timestamp_modifica'>,
  now: number,
) => changed > 0 && carrello.length > 0 && now - changed >= FORGOTTEN_AFTER;

/** Whether a guest has ordered from the phone. */
export const isGuestOrder = ({ operatore }: Pick<Order, 'operatore'>) => operatore.includes('QR');
