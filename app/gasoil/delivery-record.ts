import type { CollectionReference } from 'firebase/firestore';
import { readSoon } from '../ground/reading';
import { select } from '../ground/selection';
import { settled } from '../ground/stored';
import { addToRegister, operatorName } from '../register/register-record';
import { dateText } from '../shell/dates';
import { filledText } from '../shell/dictionary';
import { reportId } from '../shell/print';
import { storeCollection } from '../stores/store-record';
import { asCount, asName, recordStep } from './recording';
import { type Cylinder, type EmptyCylinder, withFull, withoutEmpties } from './stock';
import { changeEntry, orChanged } from './stock-record';

/** What a load and a return of cylinders have in common. */
interface Delivery {
  id_documento: string;
  tipo_gas: string;
  quantita: number;
  timestamp: number;
  operatore: string;
}

/** Full cylinders that a supplier has brought, all of them alike. */
export interface Load extends Delivery, Omit<Cylinder, 'data_consegna'> {
  lotto: string;
  /** Noon of the day on which they came. */
  data_consegna_reale: number;
}

/** Empties that went back to a supplier. */
export interface Return extends Delivery {
  fornitore: string;
  dettaglio_bombole: EmptyCylinder[];
}

const COMMON = {
  id_documento: asName,
  quantita: asCount,
  timestamp: asCount,
  operatore: asName,
};

const loadsOf = (store: string): CollectionReference<Load> =>
  storeCollection(store, 'gas_carichi').withConverter(
    settled<Load>({
      ...COMMON,
      lotto: asName,
      scadenza: asName,
      matricola: asName,
      data_consegna_reale: asCount,
    }),
  );

const returnsOf = (store: string): CollectionReference<Return> =>
  storeCollection(store, 'gas_resi').withConverter(settled<Return>({ ...COMMON, fornitore: asName }));

/** Puts full cylinders into the stock, with the records that tell of it. */
export function loadCylinders(
  store: string,
  load: Pick<Load, 'tipo_gas' | 'quantita' | 'lotto' | 'scadenza' | 'matricola' | 'data_consegna_reale'>,
) {
  const { tipo_gas, quantita, lotto, scadenza = null, matricola = null, data_consegna_reale } = load;
  const timestamp = Date.now();
  const cylinder = { lotto, scadenza, matricola, data_consegna: data_consegna_reale };
  return recordStep(loadsOf(store), load, async (transaction, record) => {
    const add = Array<Cylinder>(quantita).fill(cylinder);
    await changeEntry(transaction, store, tipo_gas, (entry) => withFull(entry, add));
    const operatore = operatorName();
    transaction.set(record, { ...load, id_documento: reportId('CAR-', timestamp), timestamp, operatore });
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
  });
}

/** Takes empties that go back to their supplier out of the stock. Others that have come meanwhile stay. */
export async function returnEmpties(store: string, gas: string, fornitore: string, empties: EmptyCylinder[]) {
  const timestamp = Date.now();
  const returned: Return = {
    id_documento: reportId('RES-', timestamp),
    tipo_gas: gas,
    fornitore,
    quantita: empties.length,
    dettaglio_bombole: empties,
    timestamp,
    operatore: operatorName(),
  };
  await recordStep(returnsOf(store), [gas, fornitore, empties], async (transaction, record) => {
    await changeEntry(transaction, store, gas, (entry) => orChanged(withoutEmpties(entry, empties)));
    transaction.set(record, returned);
  });
  return returned;
}

const latestFirst = <T extends Delivery>(found: { docs: { data(): T }[] }) =>
  found.docs.map((record) => record.data()).sort((one, other) => other.timestamp - one.timestamp);

export const readLoads = async (store: string, gas: string) =>
  latestFirst(await readSoon(select({ from: loadsOf(store), where: [['tipo_gas', '==', gas]] })));

export const readReturns = async (store: string, gas: string) =>
  latestFirst(await readSoon(select({ from: returnsOf(store), where: [['tipo_gas', '==', gas]] })));
