import {
  type CollectionReference,
  type DocumentData,
  type DocumentReference,
  deleteField,
  doc,
  FieldPath,
  type Transaction,
} from 'firebase/firestore';
import { readEach } from '../ground/all-stores';
import { storeNow } from '../ground/clock';
import { storeFile } from '../ground/files';
import { follow } from '../ground/listeners';
import { readOnServer } from '../ground/reading';
import { storeLog } from '../ground/store-log';
import {
  asCount,
  asLine,
  asMap,
  asMapOf,
  asMeasure,
  asName,
  asText,
  asWhen,
  isUnknown,
  readAs,
  settled,
  Unreadable,
} from '../ground/stored';
import { changeOnServer } from '../ground/writing';
import { inUse, readEquipment } from '../readings/equipment-record';
import { addToRegister, operatorName, type RegisterRecord } from '../register/register-record';
import { filledText, spoken } from '../shell/dictionary';
import { compressImageFile } from '../shell/pictures';
import { storeCollection } from '../stores/store-record';
import { type Drum, type Drums, drawnFrom, filledUp, inTenths } from './oil';

function drumFrom(stored: unknown): Drum | undefined {
  const drum = asMap<Drum>(stored);
  return (
    drum && {
      ...drum,
      max_litri: asCount(drum.max_litri),
      litri_attuali: inTenths(asMeasure(drum.litri_attuali) ?? 0),
    }
  );
}

const drumsFrom = (stored: DocumentData): Drums => asMapOf(stored, drumFrom);

const drumsOf = (store: string): DocumentReference<Drums> =>
  doc(storeCollection(store, 'olio_config'), 'fusti').withConverter(readAs(drumsFrom));

/** Reads the drums of all stores. Only for users who may see the whole company. */
export const readAllDrums = async (stores: string[]): Promise<Drums[]> =>
  (await readEach(stores.map(drumsOf))).map((drums = {}) => drums);

export const followDrums = (slot: string, store: string, show: (drums: Drums) => void) =>
  follow(slot, drumsOf(store), (found) => show(found.data() ?? {}));

/** Adds a drum without changing the others' levels. Returns `false` if the name exists. */
export const addDrum = (store: string, name: string, max_litri: number) =>
  changeOnServer(
    async (transaction) => {
      const drums = (await transaction.get(drumsOf(store))).data() ?? {};
      if (Object.hasOwn(drums, name)) return false;
      const drum = { max_litri, litri_attuali: 0, timestamp_creazione: +storeNow() };
      transaction.set(drumsOf(store), { [name]: drum }, { merge: true });
      return true;
    },
    ['new drum', store, name, max_litri],
  );

export const removeDrum = (store: string, name: string) =>
  changeOnServer(async (transaction) => {
    const found = await transaction.get(drumsOf(store));
    if (found.exists()) transaction.update(found.ref, new FieldPath(name), deleteField());
  });

/** Oil that was poured from a fryer into a drum, or that a firm has collected from one. */
interface OilMovement {
  tipo_movimento: 'TRAVASO' | 'RITIRO';
  litri: number;
  timestamp: number;
  operatore: string;
  sorgente?: string;
  destinazione?: string;
  fusto?: string;
  ditta?: string;
  /** Number of the transport document (FIR) that accompanies the collected oil. */
  fir?: string;
  file_url?: string | null;
  file_path?: string | null;
}

export type ListedMovement = OilMovement & { id: string };

const movementsOf = (store: string): CollectionReference<OilMovement> =>
  storeCollection(store, 'olio_log').withConverter(
    settled<OilMovement>(
      {
        sorgente: asLine,
        destinazione: asLine,
        fusto: asLine,
        ditta: asLine,
        fir: asLine,
        file_url: asText,
      },
      {
        tipo_movimento: (stored) => (stored === 'RITIRO' ? 'RITIRO' : 'TRAVASO'),
        litri: asCount,
        timestamp: asWhen,
        operatore: asName,
      },
    ),
  );

/** The open store's log of used oil: transfers into drums, and collections by firms. */
export const movements = storeLog<OilMovement>('unsubOlioLogsOp');

export const followMovements = (store: string, since: Date) =>
  movements.followSince(movementsOf(store), since.getTime());

interface Transfer {
  fryer: string;
  drum: string;
  litres: number;
}

/** Records a transfer of used oil into a drum. Throws if the drum has too little room, or its level is unreadable. */
export const transferOil = (store: string, transfer: Transfer) => {
  const { fryer, drum, litres } = transfer;
  return recordMovement(store, transfer, {
    drum,
    level: (present) =>
      filledUp(requireLevel(present), litres) ??
      refuse('nel fusto non c’è più spazio.', 'the drum has no room left.'),
    movement: { tipo_movimento: 'TRAVASO', sorgente: fryer, destinazione: drum, litri: litres },
    inRegister: {
      esito: 'TRAVASO INTERNO',
      macchinario: fryer,
      azione: filledText('js_olio_log_svuotati', { qty: litres, dest: drum }),
    },
  });
};

interface PickUp {
  drum: string;
  firm: string;
  litres: number;
  /** The number of the official form that accompanies the collected oil. */
  form: string;
}

/** Records that a firm has collected used oil, with the copy of the waste form if there is one. */
export const collectOil = (
  store: string,
  pickUp: PickUp,
  copy: Pick<OilMovement, 'file_url' | 'file_path'>,
) => {
  const { drum, firm, litres, form } = pickUp;
  return recordMovement(store, pickUp, {
    drum,
    level: (present) => drawnFrom(present, litres),
    movement: { tipo_movimento: 'RITIRO', fusto: drum, ditta: firm, fir: form, ...copy, litri: litres },
    inRegister: {
      esito: 'RITIRO ESTERNO (FIR)',
      macchinario: drum,
      azione: filledText('js_olio_log_spurgati', { qty: litres, ditta: firm, fir: form }),
    },
  });
};

interface Movement {
  drum: string;
  /** Returns the drum's new level in litres. */
  level(drum: Drum): number;
  movement: Omit<OilMovement, 'timestamp' | 'operatore'>;
  inRegister: Pick<RegisterRecord, 'esito' | 'macchinario' | 'azione'>;
}

const recordMovement = (
  store: string,
  asked: Transfer | PickUp,
  { drum, level, movement, inRegister }: Movement,
) =>
  changeOnServer(
    async (transaction) => {
      const timestamp = +storeNow();
      await changeLevel(transaction, store, drum, level);
      transaction.set(doc(movementsOf(store)), { ...movement, timestamp, operatore: operatorName() });
      addToRegister(transaction, { type: 'smaltimento_olio', locale: store, timestamp, ...inRegister });
    },
    [store, asked],
  );

/** Changes a drum's level. Uses a `FieldPath`, because the drum's name may contain dots. */
async function changeLevel(
  transaction: Transaction,
  store: string,
  name: string,
  change: (drum: Drum) => number,
) {
  const found = await transaction.get(drumsOf(store));
  const drum = found.data()?.[name] ?? refuse('il fusto non esiste più.', 'the drum is no longer there.');
  transaction.update(found.ref, new FieldPath(name, 'litri_attuali'), change(drum));
}

/**
 * Throws if a drum's level is unreadable, since its free space is unknown then. The next collection by a firm resets
 * the level.
 */
function requireLevel(drum: Drum): Drum {
  if (isUnknown(drum.litri_attuali)) throw new Unreadable();
  return drum;
}

function refuse(italian: string, english: string): never {
  throw new Error(spoken(italian, english));
}

/** Uploads the copy of a waste form. Reads from the server first: without a network, this fails quickly. */
export async function storeFormCopy(store: string, file: File | undefined) {
  if (!file) return { file_url: null, file_path: null };
  const copy = await compressImageFile(file);
  await readOnServer(drumsOf(store));
  return storeFile(`locali/${store}/olio_fir/FIR_${Date.now()}_${copy.name}`, copy);
}

/** Names of a store's fryers that are in use. */
export const readFryers = async (store: string): Promise<string[]> =>
  inUse(await readEquipment(store)).flatMap(([name, { type }]) => (type === 'olio' ? [name] : []));
