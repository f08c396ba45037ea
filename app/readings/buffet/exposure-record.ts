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

/** What was done with a product when it left the buffet, in the words that the records keep. */
export type BuffetAction =
  'SMALTITO (Food Waste)' | 'ABBATTUTO E CONSERVATO' | 'RESO IN FRIGO (Entro limiti)';

/** A perishable product on the buffet. */
export interface Exposure {
  locale: string;
  operatore_apertura: string;
  prodotto: string;
  /** °C at the moment when it went out; null where the record does not say it. */
  temp_uscita: number | null;
  /** Epoch milliseconds, like the end; 0 where nobody knows. */
  timestamp_inizio: number;
  stato: 'IN_CORSO' | 'CHIUSO';
}

/** What its withdrawal adds. */
interface Withdrawal {
  timestamp_fine: number;
  operatore_chiusura: string;
  azione_reso: BuffetAction;
  note_chiusura: string;
}

/** A withdrawn product in the group register. */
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

/** Follows what stands on a store's buffet, the longest first. */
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
 * Closes an exposure and enters it in the group register: both, or neither. There it has its own identifier: a tablet without a
 * network may take off what a colleague has taken off before, and the server then keeps what it has.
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
      row('Orario Inizio Esposizione', `${dayBefore(exposure, end)}${startTime(exposure)}`),
      row('Orario Ritiro', shownTime(end)),
      row('Azione Eseguita', action, action.includes('SMALTITO') ? 0 : 1),
    ],
  };
}

export const temperatureOut = ({ temp_uscita }: Exposure) => `${temp_uscita ?? '--'}°C`;

export const startTime = (exposure: Exposure, style?: Intl.DateTimeFormatOptions) =>
  beginningOf(exposure) ? shownTime(beginningOf(exposure), style) : '--';

/** The day on which a product went out, where that is not the one of its end: 25 hours would read as one. */
function dayBefore(exposure: Exposure, end: number) {
  const beginning = beginningOf(exposure);
  return beginning && calendarDay(beginning) !== calendarDay(end) ? `${dateText(beginning)}, ` : '';
}

/** 0 where nobody knows when a product went out. */
const beginningOf = ({ timestamp_inizio }: Exposure) => (isInFuture(timestamp_inizio) ? 0 : timestamp_inizio);

/** What the company's clock shows, in the way of this device. */
const shownTime = (moment: number, style?: Intl.DateTimeFormatOptions) =>
  companyClock(moment).toLocaleTimeString([], { ...style, timeZone: 'UTC' });

const row = (task: string, valore: string, esito: 0 | 1 = 1): RegisterRow => ({
  task,
  valore,
  tipo: 'check',
  esito,
});

const HOUR = 3_600_000;
/** How long a perishable product may stand at room temperature. */
const HOURS_ALLOWED = 2;

/** What has stood there since nobody knows when, has stood there for too long. */
export function timeOnBuffet(exposure: Exposure, now: number) {
  const beginning = beginningOf(exposure);
  const hours = (now - beginning) / HOUR;
  return {
    words: `${beginning ? hours.toFixed(1) : '--'} ${spoken('ore', 'hours')}`,
    isTooLong: hours >= HOURS_ALLOWED,
  };
}
