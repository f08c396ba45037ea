import { type CollectionReference, doc } from 'firebase/firestore';
import { companyClock, isInFuture } from '../../ground/clock';
import { follow } from '../../ground/listeners';
import { newBatch, setNew } from '../../ground/new-records';
import { onceAnswered, readSoon, withId } from '../../ground/reading';
import { select } from '../../ground/selection';
import { asName, asNumber, asStartTime, readAs } from '../../ground/stored';
import { type RegisterRecord, type RegisterRow, registerRecords } from '../../register/register-record';
import { calendarDay, dateText } from '../../shell/dates';
import { spoken } from '../../shell/dictionary';
import { storeCollection } from '../../stores/store-record';

/** What was done with a product after the buffet, as the record stores it. */
export type BuffetAction =
  'SMALTITO (Food Waste)' | 'ABBATTUTO E CONSERVATO' | 'RESO IN FRIGO (Entro limiti)';

/** A product that was put on the buffet. */
export interface Exposure {
  locale: string;
  operatore_apertura: string;
  prodotto: string;
  /** The temperature in °C when the product was put out; `null` if unknown. */
  temp_uscita: number | null;
  /** When the product was put on the buffet, in epoch ms; 0 if unknown. */
  timestamp_inizio: number;
  stato: 'IN_CORSO' | 'CHIUSO';
}

/** The fields that are added when a product is withdrawn from the buffet. */
interface Withdrawal {
  timestamp_fine: number;
  operatore_chiusura: string;
  azione_reso: BuffetAction;
  note_chiusura: string;
}

/** A withdrawn product in the company register. */
export interface BuffetRecord extends RegisterRecord {
  type: 'buffet';
  esito: BuffetAction;
  data_str: string;
  data_stringa: string;
  prodotto: string;
  dettagli: string;
  note: string;
  dati: RegisterRow[];
}

type StoredExposure = Exposure & Partial<Withdrawal>;
export type ListedExposure = StoredExposure & { id: string };

const exposuresOf = (store: string): CollectionReference<StoredExposure> =>
  storeCollection(store, 'buffet').withConverter(
    readAs<StoredExposure>((stored) => ({
      ...stored,
      locale: store,
      stato: stored.stato === 'IN_CORSO' ? 'IN_CORSO' : 'CHIUSO',
      operatore_apertura: asName(stored.operatore_apertura),
      prodotto: asName(stored.prodotto),
      temp_uscita: asNumber(stored.temp_uscita) ?? null,
      timestamp_inizio: asStartTime(stored.timestamp_inizio) ?? 0,
    })),
  );

/** Listens to the products on a store's buffet, sorted by the time when they were put out. */
export const followExposures = (store: string, show: (exposures: ListedExposure[]) => void) =>
  follow(
    'unsubBuffet',
    select({ from: exposuresOf(store), where: [['stato', '==', 'IN_CORSO']] }),
    onceAnswered(({ docs }) =>
      show(docs.map(withId).sort((one, other) => one.timestamp_inizio - other.timestamp_inizio)),
    ),
  );

export const readExposure = async (store: string, id: string) =>
  (await readSoon(doc(exposuresOf(store), id))).data();

export const addExposure = (exposure: Exposure) => setNew(doc(exposuresOf(exposure.locale)), exposure);

/**
 * Records that a product was taken off the buffet, in the store's records and in the company register, both or none.
 * Both have the same ID, so that a product never gets two register records.
 */
export function addWithdrawal(id: string, exposure: Exposure, withdrawal: Withdrawal) {
  const batch = newBatch();
  batch.set(doc(registerRecords<BuffetRecord>(), id), recordOf(exposure, withdrawal));
  batch.update(doc(exposuresOf(exposure.locale), id), { stato: 'CHIUSO', ...withdrawal });
  return batch.commit();
}

export function recordOf(exposure: Exposure, withdrawal: Withdrawal): BuffetRecord {
  const { timestamp_fine: end, azione_reso: action, note_chiusura: note } = withdrawal;
  const temperature = temperatureOut(exposure);
  return {
    type: 'buffet',
    locale: exposure.locale,
    timestamp: end,
    data_str: calendarDay(end),
    data_stringa: new Date(end).toLocaleString(),
    operatore: withdrawal.operatore_chiusura,
    esito: action,
    prodotto: exposure.prodotto,
    dettagli: `Temp. Uscita: ${temperature}`,
    note: note || '-',
    dati: [
      row('Prodotto Esposto', exposure.prodotto),
      row('Temperatura di Uscita', temperature),
      row('Orario Inizio Esposizione', `${startDate(exposure, end)}${startTime(exposure)}`),
      row('Orario Ritiro', shownTime(end)),
      row('Azione Eseguita', action, action.includes('SMALTITO') ? 0 : 1),
    ],
  };
}

export const temperatureOut = ({ temp_uscita }: Exposure) => `${temp_uscita ?? '--'}°C`;

export const startTime = (exposure: Exposure, style?: Intl.DateTimeFormatOptions) =>
  knownStart(exposure) ? shownTime(knownStart(exposure), style) : '--';

/** The date when a product was put on the buffet. Empty if that is unknown, or was the day of the withdrawal. */
function startDate(exposure: Exposure, end: number) {
  const beginning = knownStart(exposure);
  return beginning && calendarDay(beginning) !== calendarDay(end) ? `${dateText(beginning)}, ` : '';
}

/** When the product was put out; 0 if unknown, or if a wrong clock has recorded a time in the future. */
const knownStart = ({ timestamp_inizio }: Exposure) => (isInFuture(timestamp_inizio) ? 0 : timestamp_inizio);

/** A time of day in the company's time zone, in the usual format of the browser's language. */
const shownTime = (moment: number, style?: Intl.DateTimeFormatOptions) =>
  companyClock(moment).toLocaleTimeString([], { ...style, timeZone: 'UTC' });

const row = (task: string, valore: string, esito: 0 | 1 = 1): RegisterRow => ({
  task,
  valore,
  tipo: 'check',
  esito,
});

const HOUR = 3_600_000;
/** After this many hours, a product has been on the buffet for too long. */
const HOURS_ALLOWED = 2;

/** How long a product has been out. If the start is unknown, it counts as out for too long. */
export function timeOnBuffet(exposure: Exposure, now: number) {
  const beginning = knownStart(exposure);
  const hours = (now - beginning) / HOUR;
  return {
    words: `${beginning ? hours.toFixed(1) : '--'} ${spoken('ore', 'hours')}`,
    isTooLong: hours >= HOURS_ALLOWED,
  };
}
