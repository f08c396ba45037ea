import { type CollectionReference, doc } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { readSoon } from '../ground/reading';
import { select } from '../ground/selection';
import { asCount, asName, asRecords, asWhen, settled } from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { addToRegister, operatorName } from '../register/register-record';
import { dateText } from '../shell/dates';
import { filledText } from '../shell/dictionary';
import { reportId } from '../shell/print';
import { storeCollection } from '../stores/store-record';
import { type Cylinder, type EmptyCylinder, withFull, withoutEmpties } from './stock';
import { changeOwnGas, requireEntry } from './stock-record';

/** The fields that a delivery of full cylinders and a return of empty ones have in common. */
interface Delivery {
  id_documento: string;
  tipo_gas: string;
  quantita: number;
  timestamp: number;
  operatore: string;
}

/** Identical full cylinders from one delivery. */
export interface Load extends Delivery, Omit<Cylinder, 'data_consegna'> {
  lotto: string;
  /** Noon of the delivery day. */
  data_consegna_reale: number;
}

/** Empty cylinders that went back to a supplier. */
export interface Return extends Delivery {
  fornitore: string;
  dettaglio_bombole: EmptyCylinder[];
}

const COMMON = {
  id_documento: asName,
  tipo_gas: asName,
  quantita: asCount,
  timestamp: asWhen,
  operatore: asName,
};

const loadsOf = (store: string): CollectionReference<Load> =>
  storeCollection(store, 'gas_carichi').withConverter(
    settled<Load>(
      { scadenza: asName, matricola: asName },
      { ...COMMON, lotto: asName, data_consegna_reale: asWhen },
    ),
  );

const returnsOf = (store: string): CollectionReference<Return> =>
  storeCollection(store, 'gas_resi').withConverter(
    settled<Return>({}, { ...COMMON, fornitore: asName, dettaglio_bombole: asRecords }),
  );

export type NewLoad = Omit<Load, 'id_documento' | 'timestamp' | 'operatore'>;

/** Adds full cylinders to the stock, and records their delivery. */
export function loadCylinders(store: string, load: NewLoad) {
  const { tipo_gas, quantita, lotto, scadenza = null, matricola = null, data_consegna_reale } = load;
  const cylinder = { lotto, scadenza, matricola, data_consegna: data_consegna_reale };
  return changeOnServer(
    async (transaction) => {
      const timestamp = +storeNow();
      const add = Array<Cylinder>(quantita).fill(cylinder);
      await changeOwnGas(transaction, store, tipo_gas, (entry) => withFull(entry, add));
      transaction.set(doc(loadsOf(store)), {
        ...load,
        id_documento: reportId('CAR-', timestamp),
        timestamp,
        operatore: operatorName(),
      });
      addToRegister(transaction, {
        type: 'gas',
        locale: store,
        timestamp,
        esito: 'CARICO MAGAZZINO',
        macchinario: tipo_gas,
        azione: filledText('js_gas_log_carico', {
          qty: quantita,
          lotto,
          matr: matricola || 'N/D',
          data: dateText(data_consegna_reale),
        }),
      });
    },
    ['load', store, load],
  );
}

/**
 * Records that empty cylinders go back to their supplier, and removes them from the stock. Returns the stored record.
 */
export const returnEmpties = (store: string, gas: string, fornitore: string, empties: EmptyCylinder[]) =>
  changeOnServer(
    async (transaction) => {
      const timestamp = +storeNow();
      const returned: Return = {
        id_documento: reportId('RES-', timestamp),
        tipo_gas: gas,
        fornitore,
        quantita: empties.length,
        dettaglio_bombole: empties,
        timestamp,
        operatore: operatorName(),
      };
      await changeOwnGas(transaction, store, gas, (entry) => requireEntry(withoutEmpties(entry, empties)));
      transaction.set(doc(returnsOf(store)), returned);
      return returned;
    },
    ['return', store, gas, fornitore, empties],
  );

const latestFirst = <T extends Delivery>(found: { docs: { data(): T }[] }) =>
  found.docs.map((record) => record.data()).sort((one, other) => other.timestamp - one.timestamp);

export const readLoads = async (store: string, gas: string) =>
  latestFirst(await readSoon(select({ from: loadsOf(store), where: [['tipo_gas', '==', gas]] })));

export const readReturns = async (store: string, gas: string) =>
  latestFirst(await readSoon(select({ from: returnsOf(store), where: [['tipo_gas', '==', gas]] })));
