import { doc, Timestamp } from 'firebase/firestore';
import { countOnServer, type Row, readManyOnServer } from '../../ground/bulk';
import { storeNow } from '../../ground/clock';
import { auth } from '../../ground/cloud';
import { follow } from '../../ground/listeners';
import { newBatch } from '../../ground/new-records';
import { isAnswer, readKnown, withId } from '../../ground/reading';
import { type Selection, select } from '../../ground/selection';
import { asLine, asMap, asName, asPieces } from '../../ground/stored';
import { readWatched } from '../../ground/watched';
import {
  addToRegister,
  operatorName,
  type RegisterRecord,
  registerRecords,
} from '../../register/register-record';
import { legalDateText } from '../../shell/dates';
import { storeCollection } from '../../stores/store-record';

export interface LinenItem {
  nome: string;
  quantita: number;
}

/** The kinds of linen movements, each with the text that the group register stores for it (`esito`). */
const OUTCOMES = {
  RIENTRO_PULITO: 'PULITO RICEVUTO',
  USCITA_SPORCO: 'SPORCO INVIATO',
  SCARTO_DANNI: 'SCARTO/DANNI',
} as const;

export type MovementKind = keyof typeof OUTCOMES;

/** The stock from which linen is discarded: clean or dirty. */
export type Pile = 'PULITO' | 'SPORCO';

/** A linen movement in the store's own records. */
interface StoredMovement {
  uid: string;
  email: string;
  operatore: string;
  tipo_movimento: MovementKind;
  /** The place to which the linen went, or from which it came. */
  fornitore: string;
  totale_capi: number;
  dettaglio_capi: LinenItem[];
  note: string;
  timestamp: Timestamp;
  data_stringa: string;
  origine_scarto: Pile | null;
}

/** A linen movement in the group register. Old ones lack some fields. */
export interface LinenRecord extends RegisterRecord {
  type: 'lavanderia';
  mittente?: string;
  destinatario?: string;
  /** Total pieces. */
  valore?: number;
  totale_capi?: number;
  dettaglio_capi?: LinenItem[];
  origine_scarto?: Pile | null;
}

export type ListedMovement = LinenRecord & { id: string };

const asCount = (stored: unknown) => asPieces(stored) ?? 0;

const linenRecords = () =>
  registerRecords<LinenRecord>({
    mittente: asLine,
    destinatario: asLine,
    valore: asCount,
    totale_capi: asCount,
    dettaglio_capi: (stored) =>
      [stored]
        .flat()
        .flatMap((item) => asMap<Partial<LinenItem>>(item) ?? [])
        .map((item) => ({ nome: asName(item.nome), quantita: asCount(item.quantita) })),
  });

interface EnteredMovement {
  store: string;
  kind: MovementKind;
  /** Where the linen goes, or comes from. */
  place: string;
  items: LinenItem[];
  notes: string;
  /** Only used for discarded linen: the stock from which it was taken. */
  pile: Pile;
}

/** Writes a linen movement into the store's records and into the group register: both, or neither. */
export function addMovement({ store, kind, place, items, notes, pile }: EnteredMovement) {
  const moment = storeNow();
  const isDiscard = kind === 'SCARTO_DANNI';
  const [mittente, destinatario] = kind === 'RIENTRO_PULITO' ? [place, store] : [store, place];
  const pieces = items.reduce((sum, { quantita }) => sum + quantita, 0);
  const note = isDiscard ? `[Dal ${pile}] ${notes}` : notes;
  const common = {
    operatore: operatorName(),
    dettaglio_capi: items,
    origine_scarto: isDiscard ? pile : null,
  };
  const batch = newBatch();
  batch.set(doc(storeCollection<StoredMovement>(store, 'lavanderia')), {
    ...common,
    uid: auth.currentUser!.uid,
    email: auth.currentUser!.email ?? '',
    tipo_movimento: kind,
    fornitore: place,
    totale_capi: pieces,
    note,
    timestamp: Timestamp.fromDate(moment),
    data_stringa: legalDateText(moment),
  });
  addToRegister<LinenRecord>(batch, {
    ...common,
    type: 'lavanderia',
    locale: store,
    timestamp: moment.getTime(),
    esito: OUTCOMES[kind],
    mittente,
    destinatario,
    valore: pieces,
    azione: note,
  });
  return batch.commit();
}

/** Listens to the linen movements of all stores since a moment. */
export const followMovements = (since: Date, show: (found: ListedMovement[]) => void) =>
  follow(
    'unsubLaundryRegistry',
    select({
      from: linenRecords(),
      where: [
        ['type', '==', 'lavanderia'],
        ['timestamp', '>=', since.getTime()],
      ],
    }),
    (found) => isAnswer(found) && show(found.docs.map(withId)),
  );

const LINEN_ONLY: NonNullable<Selection<LinenRecord>['where']> = [['type', '==', 'lavanderia']];

const between = (from: Date, to: Date): Selection<LinenRecord> => ({
  from: linenRecords(),
  where: [...LINEN_ONLY, ['timestamp', '>=', from.getTime()], ['timestamp', '<', to.getTime()]],
});

/** Reads the linen movements of all stores in a period, often thousands. Fails without a network. */
export async function readMovements(from: Date, to: Date): Promise<ListedMovement[]> {
  const rows = await readManyOnServer(between(from, to));
  return rows.map(({ id, data }) => ({ ...data, id }));
}

/** Reads the linen movements of a period, from this device's cache if the server is silent. */
export async function readKnownMovements(from: Date, to: Date): Promise<ListedMovement[]> {
  const found = await readKnown(select(between(from, to)));
  return found.docs.map(withId);
}

/** Reads all linen movements ever made, the oldest first. The stock is their sum, so none may be missing. */
export async function readAllMovements(): Promise<LinenRecord[]> {
  const rows = await readManyOnServer({ from: linenRecords(), where: LINEN_ONLY });
  return oldestFirst(rows);
}

const since = (moment: number): Selection<LinenRecord> => ({
  from: linenRecords(),
  where: [...LINEN_ONLY, ['timestamp', '>=', moment]],
});

export const readMovementsSince = async (moment: number) =>
  oldestFirst(await readManyOnServer(since(moment)));

/** Reads the linen movements since a moment. Later calls usually read only the changes. */
export const readMovementsRepeatedly = async (moment: number) =>
  oldestFirst(await readWatched('linen', since(moment)));

export const countMovementsBefore = (moment: number) =>
  countOnServer({ from: linenRecords(), where: [...LINEN_ONLY, ['timestamp', '<', moment]] });

const oldestFirst = (rows: Row<LinenRecord>[]) =>
  rows.map(({ data }) => data).sort((one, other) => one.timestamp - other.timestamp);
