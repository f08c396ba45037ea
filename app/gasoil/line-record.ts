import { type CollectionReference, deleteField, doc, FieldPath } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { follow } from '../ground/listeners';
import { onceAnswered, withId } from '../ground/reading';
import { select } from '../ground/selection';
import {
  asLine,
  asMoment,
  asName,
  asNumber,
  asStory,
  asWhen,
  isUnknown,
  settled,
  Unreadable,
} from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { addToRegister, operatorName } from '../register/register-record';
import { dateText } from '../shell/dates';
import { spoken, text } from '../shell/dictionary';
import { storeCollection } from '../stores/store-record';
import type { GasStore } from './gas-store';
import {
  type Cylinder,
  capacityOf,
  emptied,
  levelOf,
  roomIn,
  type StockEntry,
  UNKNOWN_LOT,
  withEmpty,
  withFull,
  withoutEmptyOf,
  withoutFull,
} from './stock';
import {
  type ConnectedCylinder,
  changeOwnGas,
  changeStock,
  connectedOf,
  currentStore,
  requireEntry,
  warehouseChangedError,
} from './stock-record';

/** An operation on a store's gases: a cylinder replacement, a tank refill or a gauge reading. */
export interface LineOperation extends Cylinder {
  tipo_gas: string;
  /** The dispensing point at which a cylinder was replaced, or the tank that was refilled or read. */
  impianto: string;
  operatore: string;
  timestamp: number;
  is_bulk: boolean;
  is_lettura?: boolean;
  quantita_kg?: number;
  consumo_rilevato?: number;
  ha_generato_vuoto?: boolean;
  /** The store from whose stock the cylinder came. */
  gas_hub_sorgente?: string;
  stato?: 'COMPLETED' | 'ANNULLATO';
  nota_cancellazione?: string;
  cancellato_da?: string;
  cancellato_il?: number;
}

export type ListedOperation = LineOperation & { id: string };

const operationsOf = (store: string): CollectionReference<LineOperation> =>
  storeCollection(store, 'gas_sostituzioni').withConverter(
    settled<LineOperation>(
      {
        lotto: asLine,
        scadenza: asLine,
        matricola: asLine,
        data_consegna: asMoment,
        quantita_kg: asNumber,
        consumo_rilevato: asNumber,
        nota_cancellazione: asStory,
        cancellato_da: asLine,
        cancellato_il: asMoment,
      },
      {
        timestamp: asWhen,
        tipo_gas: asName,
        impianto: asName,
        operatore: asName,
        is_bulk: (stored) => stored === true,
      },
    ),
  );

const MAX_SHOWN = 150;

/** Listens to the latest operations on a store's gases, newest first. */
export const followOperations = (store: string, show: (operations: ListedOperation[]) => void) =>
  follow(
    'unsubGasHistory',
    select({ from: operationsOf(store), orderBy: [['timestamp', 'desc']], limit: MAX_SHOWN }),
    onceAnswered(({ docs }) => show(docs.map(withId))),
  );

/** A full cylinder, and the dispensing point to which it goes. */
interface Replacement {
  gas: string;
  cylinder: Cylinder;
  point: string;
  /** Whether the replaced cylinder goes into the stock as an empty one. */
  leavesEmpty: boolean;
}

/**
 * Connects a cylinder to a dispensing point. Throws if the cylinder is no longer in stock, or if the store no longer
 * uses the stock that the screen shows.
 */
export const replaceCylinder = (store: GasStore, replacement: Replacement) =>
  changeOnServer(
    async (transaction) => {
      const { gas, cylinder, point, leavesEmpty } = replacement;
      const { lotto = '', scadenza = null, matricola = null, data_consegna = null } = cylinder;
      const timestamp = +storeNow();
      const operatore = operatorName();
      if ((await currentStore(transaction, store.name)).source !== store.source)
        throw warehouseChangedError();
      const connected = (await transaction.get(connectedOf(store.name))).data() ?? {};
      const before = Object.hasOwn(connected, point) ? connected[point] : undefined;
      await changeStock(transaction, store.source, (stock) => {
        const rest = { ...stock, [gas]: requireEntry(withoutFull(stock[gas], cylinder)) };
        if (!leavesEmpty) return rest;
        const gone = before && rest[before.tipo_gas] ? before : { tipo_gas: gas, lotto: UNKNOWN_LOT };
        const empty = emptied(gone, store.name, timestamp);
        return { ...rest, [gone.tipo_gas]: withEmpty(rest[gone.tipo_gas]!, empty, store.source) };
      });
      transaction.set(doc(operationsOf(store.name)), {
        tipo_gas: gas,
        lotto,
        scadenza,
        matricola,
        data_consegna,
        is_bulk: false,
        impianto: point,
        operatore,
        timestamp,
        ha_generato_vuoto: leavesEmpty,
        gas_hub_sorgente: store.source,
      });
      transaction.set(
        connectedOf(store.name),
        { [point]: connectedBy({ ...cylinder, tipo_gas: gas, timestamp, operatore }) },
        // Replace all data of the dispensing point: the old cylinder's expiry date must not remain.
        { mergeFields: [new FieldPath(point)] },
      );
      const serial = matricola ? ` | Mat: ${matricola}` : '';
      addToRegister(transaction, {
        type: 'gas',
        locale: store.name,
        timestamp,
        esito: 'COMPLETED',
        macchinario: point,
        azione: `Uso Gas: ${gas} | Lotto: ${lotto}${serial} (Prelevata da Hub: ${store.sourceName})`,
      });
    },
    ['replace', store.name, replacement],
  );

/** The cylinder that a replacement has connected. */
const connectedBy = ({
  tipo_gas,
  lotto = '',
  scadenza,
  matricola = null,
  timestamp,
  data_consegna = null,
  operatore,
}: Omit<LineOperation, 'impianto' | 'is_bulk'>): ConnectedCylinder => ({
  tipo_gas,
  lotto,
  ...(scadenza && { scadenza }),
  matricola,
  timestamp,
  data_consegna,
  operatore,
});

/**
 * Returns the ID of the previous replacement at the same dispensing point. Skips cancelled replacements. `operations`
 * must be sorted, newest first.
 */
export const replacementBefore = (operations: readonly ListedOperation[], id: string) => {
  const own = operations.find((operation) => operation.id === id);
  return operations.find(
    ({ impianto, timestamp, stato, is_bulk }) =>
      own && impianto === own.impianto && timestamp < own.timestamp && stato !== 'ANNULLATO' && !is_bulk,
  )?.id;
};

/**
 * Cancels the replacement of a gas cylinder or the refill of a tank, and corrects the stock. If the new cylinder is
 * still connected, the previous one counts as connected again. `before` is the ID of the previous replacement.
 */
export const cancelOperation = (store: GasStore, id: string, reason: string, before?: string) =>
  changeOnServer(
    async (transaction) => {
      const record = doc(operationsOf(store.name), id);
      const connected = connectedOf(store.name);
      const [found, points] = [await transaction.get(record), await transaction.get(connected)];
      const earlier = before && (await transaction.get(doc(operationsOf(store.name), before))).data();
      const operation = found.data();
      if (!operation || operation.is_lettura)
        throw new Error(
          spoken(
            'questa registrazione non si può più annullare.',
            'this record cannot be cancelled any more.',
          ),
        );
      if (operation.stato === 'ANNULLATO')
        throw new Error(
          spoken('questa registrazione è già stata annullata.', 'this record has been cancelled already.'),
        );
      const { tipo_gas, gas_hub_sorgente, impianto } = operation;
      // A cylinder returns to the stock it came from, even if another store serves this one now.
      await changeStock(transaction, gas_hub_sorgente || store.name, (stock) => {
        const entry = stock[tipo_gas];
        const rest = entry ? { ...stock, [tipo_gas]: withoutOperation(entry, operation) } : stock;
        return operation.ha_generato_vuoto ? withoutEmptyOf(rest, tipo_gas, operation.timestamp) : rest;
      });
      const timestamp = +storeNow();
      transaction.update(record, {
        stato: 'ANNULLATO',
        nota_cancellazione: reason,
        cancellato_da: operatorName(),
        cancellato_il: timestamp,
      });
      if (isStillConnected(operation, points.data() ?? {}))
        transaction.update(
          connected,
          new FieldPath(impianto),
          earlier && earlier.stato !== 'ANNULLATO' ? connectedBy(earlier) : deleteField(),
        );
      addToRegister(transaction, {
        type: 'gas_storno',
        locale: store.name,
        timestamp,
        esito: 'ANNULLED',
        macchinario: impianto,
        azione: `${text('js_gas_log_annullato')} ${dateText(operation.timestamp)}. ${text('js_gas_motivo_storno')} ${reason}`,
      });
    },
    ['cancel', store.name, id],
  );

/**
 * Whether the cylinder of a replacement is still connected. Compares the times, since two cylinders can have the same
 * data.
 */
const isStillConnected = (
  { impianto, timestamp }: LineOperation,
  points: Record<string, ConnectedCylinder>,
) => Object.hasOwn(points, impianto) && points[impianto]!.timestamp === timestamp;

/** Takes an operation back: the full cylinder returns to the stock, or the refilled amount leaves the tank. */
function withoutOperation(entry: StockEntry, operation: LineOperation): StockEntry {
  const {
    is_bulk,
    quantita_kg = 0,
    lotto = 'N/D',
    scadenza = null,
    matricola = null,
    data_consegna = null,
  } = operation;
  if (is_bulk) return { ...entry, current_kg: Math.max(0, levelOf(entry) - Math.trunc(quantita_kg)) };
  return withFull(entry, [{ lotto, scadenza, matricola, data_consegna }]);
}

/** Records a tank refill, limited to the free space. Returns the amount in kg. */
export const refillTank = (store: string, tank: string, lotto: string, kilograms: number) =>
  recordTankStep(store, tank, ['refill', lotto], (entry) => {
    if (isUnknown(roomIn(entry))) throw new Unreadable();
    const filled = Math.min(kilograms, roomIn(entry));
    return {
      level: levelOf(entry) + filled,
      record: { lotto, quantita_kg: filled },
      action: `Rifornimento Impianto Fisso: ${tank} | Caricati: ${filled} Kg | Lotto: ${lotto}`,
    };
  });

/** Records a gauge reading, and the consumption since the last one. */
export const readGauge = (store: string, tank: string, shown: number) =>
  recordTankStep(store, tank, ['gauge', shown], (entry) => {
    const level = isUnknown(capacityOf(entry)) ? shown : Math.min(shown, capacityOf(entry));
    const before = levelOf(entry);
    const used = isUnknown(before) ? 0 : before - level;
    return {
      level,
      record: { is_lettura: true, quantita_kg: level, consumo_rilevato: used },
      action: `Lettura Livello Cisterna: ${tank} | Rilevati: ${level} Kg (Consumo dal test prec.: ${used} Kg)`,
    };
  });

interface TankStep {
  level: number;
  record: Partial<LineOperation> & { quantita_kg: number };
  action: string;
}

const recordTankStep = (
  store: string,
  tank: string,
  asked: unknown[],
  stepFrom: (entry: StockEntry) => TankStep,
) =>
  changeOnServer(
    async (transaction) => {
      const timestamp = +storeNow();
      let step!: TankStep;
      await changeOwnGas(transaction, store, tank, (entry) => {
        step = stepFrom(requireEntry(entry ?? null));
        return { ...entry, current_kg: step.level };
      });
      transaction.set(doc(operationsOf(store)), {
        tipo_gas: tank,
        impianto: `${tank} (Cisterna)`,
        operatore: operatorName(),
        timestamp,
        is_bulk: true,
        stato: 'COMPLETED',
        ...step.record,
      });
      addToRegister(transaction, {
        type: 'gas',
        locale: store,
        timestamp,
        esito: 'COMPLETED',
        macchinario: tank,
        azione: step.action,
      });
      return step.record.quantita_kg;
    },
    [store, tank, ...asked],
  );
