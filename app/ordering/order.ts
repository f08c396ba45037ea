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

/** The room of orders that are fetched or delivered. */
export const TAKEAWAY = 'ASPORTO';

/** A supplement that was chosen for a dish. */
export interface Extra {
  id_catalogo: string;
  nome: string;
  /** What one portion costs more. */
  prezzo: number;
  /** Of the choices of a dish that the guest composes: their own supplement, and the group that they were chosen in. */
  supplemento_base?: number;
  gruppo?: string;
  is_componibile_opt?: boolean;
}

/** What the till alone knows of a line: which one it is, and by which presses of "+" it has grown. Symbols are never stored. */
export const ITSELF = Symbol('itself');
export const ADDED = Symbol('added');

/** A dish of an order, in the number in which it was ordered just so. */
export interface OrderLine {
  /** The dish in the menu (`id_catalogo`): stock, station and allergens go by it. */
  id: string;
  nome: string;
  prezzo_base: number;
  /** With extras and choices. */
  prezzo: number;
  qty: number;
  note: string;
  noteLibere?: string;
  variazioniMap?: Record<string, 'senza'>;
  extra_aggiunti?: Extra[];
  uscita?: number;
  /** The station that it was sent to. Older lines have none: theirs is that of the menu. */
  partita?: string;
  is_ayce_item?: boolean;
  is_ayce_drink_inclusa?: boolean;
  ayce_partita?: string | null;
  ayce_formula?: string | null;
  /** Seats of the formula that a guest has taken with this line. */
  posti_formula?: number;
  /** The course that was called for this dish alone: the staff hold back earlier ones. */
  chiamata_sola?: number;
  stato_kds?: 'pronto' | 'consegnato' | null;
  pagato_online?: boolean;
  [ITSELF]?: object;
  [ADDED]?: object[];
}

/** What a table takes of an all-you-can-eat formula, under the formula's name. */
export interface FormulaEntry {
  posti: number;
  prezzo_unitario: number;
  bevande_usate: number;
  giri_inviati: number;
  partita: string;
  pagato_online?: boolean;
}

/** What was paid for one thing, in euros. */
export interface Money {
  online: number;
  cassa: number;
}

/** The same, with whether the payment service had marked it by then. */
export type Received = Money & { segnato?: boolean };

/** What has been paid, as it was when the staff wrote the order last. Nobody else writes it. */
export interface Takings {
  /** For each line, in its place. */
  righe: Received[];
  formule: Record<string, Received>;
  coperti: Money;
  /** For what was taken away since. */
  credito: Money;
  /** What a cover cost, where covers are paid. */
  costo_coperto?: number;
  /** The checkouts whose money is among it. */
  contati?: string[];
}

/** What the payment service says that it has received, and for which checkout. Nobody else writes it, and nobody takes it away. */
export interface Receipt {
  pagamento: string;
  importo: number;
}

/**
 * What a guest has asked the payment service for. It is paid once the service says so: by a receipt, or by a mark on one of its
 * lines or on a formula that was not marked before.
 */
export interface Checkout {
  /** By its moment it is known. */
  quando: number;
  importo: number;
  /** Places of the lines. */
  righe: number[];
  formule: Record<string, { importo: number; segnata: boolean }>;
  coperti: number;
  /** What one of them costs, where they are paid for the first time: the price that the store has set by then, and no other. */
  costo_coperto?: number;
  /** What was left of an earlier payment, and was taken off. */
  credito: number;
}

/** Courses of the stations, in the order in which they were recorded. */
export type CourseMap = Record<string, number[]>;

/** An open order: of a table that is served, or of a customer who fetches it or has it delivered. */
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
  /** Epoch milliseconds, as all moments of an order. */
  timestamp_invio: number;
  timestamp_modifica: number;
  /** When the kitchen had something ready last. Older orders do not say. */
  timestamp_pronto?: number;
  ultima_chiamata: string;
  chiamate_uscite: Record<string, number>;
  uscite_smarcate: CourseMap;
  uscite_consegnate: CourseMap;
  uscite_ripristinate: CourseMap;
  richiesta_cliente?: 'servizio' | 'conto' | null;

  // Of takeaway alone.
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

/** An open order with the identifier of its document. */
export type OpenOrder = Order & { id: string };

/** Under this key the screens find the open order of a table. */
export const tableKey = ({ sala, tavolo }: Pick<Order, 'sala' | 'tavolo'>) => `${sala}|${tavolo}`;

/** The document that names the open order of a table is called like this. A table's name may hold a slash. */
export const tableRecordName = (table: Pick<Order, 'sala' | 'tavolo'>) => encodeURIComponent(tableKey(table));

/** A stored order as the screens use it. Guests write orders too, so any field may hold anything. */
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
  // Where nobody has paid yet, others leave them empty.
  for (const payments of ['pagamenti', 'pagamenti_ricevuti'] as const)
    if (!order[payments]) delete order[payments];
  return {
    // An order is written back: what it lacks of these stays missing. All others are settled here.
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

/** The lines keep their places: two writers may mean the same one by its position. */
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
  // Where nothing was added, others leave them empty.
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

/** What a portion of an older line costs that says its whole price alone: with the extras in it, they would be paid twice. */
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

/** A name by which something is looked up. Every object has a `constructor`, which is no station and no formula. */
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

const paidCharge = (stored: unknown) => {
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
      ...paidCharge(costo_coperto),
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
  ...paidCharge(costo_coperto),
  ...(contati && { contati: asEntries(contati, (id) => String(id)) }),
});

const coursesFrom = (stored: unknown): CourseMap =>
  asMapOf(stored, (courses) => (typeof courses === 'object' ? asEntries(courses, asPieces) : undefined));

/** A line that names no course belongs to the first. */
export const courseOf = (line: Pick<OrderLine, 'uscita'>) => line.uscita || 1;

/** The course that was called last; 0 while none was. */
export const lastCall = ({ ultima_chiamata }: Pick<Order, 'ultima_chiamata'>) =>
  Number(/^uscita_(\d+)/.exec(ultima_chiamata ?? '')?.[1] ?? 0);

/** Whether a guest has ordered it between courses that the staff hold back. In another course it waits like all others. */
const isCalledAlone = (line: OrderLine) => line.chiamata_sola === courseOf(line);

/**
 * The highest course that was called, with all before it. A call of an earlier one takes none back: a guest who orders water
 * from the phone would stop the steaks.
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
 * Other lines of an order, with its calls. That of a dish alone goes with it, or it would call all that the staff hold back. What has
 * come into its course since was called with it, and stays so.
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

/** The course for what is ordered now: after the last one that a station has finished or that was picked up. */
export const nextFreeCourse = (order?: Pick<Order, 'uscite_smarcate' | 'uscite_consegnate'>) =>
  1 +
  Math.max(
    0,
    ...Object.values(order?.uscite_smarcate ?? {}).flat(),
    ...Object.values(order?.uscite_consegnate ?? {}).flat(),
  );

/** How far a station is with a dish: ready by itself, finished with its whole course, or picked up. */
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

/** The courses that stations have finished and nobody has picked up yet. */
export const coursesToCollect = (order: Pick<Order, 'uscite_smarcate' | 'uscite_consegnate'>): CourseMap =>
  Object.fromEntries(
    Object.entries(order.uscite_smarcate).flatMap(([station, finished]) => {
      const waiting = finished.filter((course) => !order.uscite_consegnate[station]?.includes(course));
      return waiting.length ? [[station, waiting]] : [];
    }),
  );

/** The courses that are picked up once a waiter has taken all that waits. */
function withAllCollected(order: Pick<Order, 'uscite_smarcate' | 'uscite_consegnate'>): CourseMap {
  const collected = { ...order.uscite_consegnate };
  for (const [station, waiting] of Object.entries(coursesToCollect(order)))
    collected[station] = [...(collected[station] ?? []), ...waiting];
  return collected;
}

/** The same with the dishes that are ready by themselves. */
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

/** So long after the last change of its order nobody sits at a table any more: the staff have forgotten to free it. */
const LONGEST_SILENCE = 8 * 3_600_000;

/** Whether those who have ordered are gone, though their table was never freed. One without dishes was opened for whoever comes. */
export const isForgotten = (
  { carrello, timestamp_modifica: changed }: Pick<Order, 'carrello' | 'timestamp_modifica'>,
  now: number,
) => changed > 0 && carrello.length > 0 && now - changed >= LONGEST_SILENCE;

/** Whether a guest has ordered from the phone. */
export const isGuestOrder = ({ operatore }: Pick<Order, 'operatore'>) => operatore.includes('QR');
