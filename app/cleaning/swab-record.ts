import { storeNow } from '../ground/clock';
import { type Progress, storeFile } from '../ground/files';
import { follow } from '../ground/listeners';
import { addNew } from '../ground/new-records';
import { onceAnswered, withId } from '../ground/reading';
import { select } from '../ground/selection';
import { asWords } from '../ground/stored';
import { operatorName, type RegisterRecord, registerRecords } from '../register/register-record';

/** A laboratory result, stored only in the group register. */
export interface SwabRecord extends RegisterRecord {
  type: 'tampone';
  esito: 'CONFORME' | 'NON CONFORME';
  /** The calendar day of the sampling. */
  data_prelievo: string;
  tipo_analisi: string;
  /** The place from which the sample was taken, or the product that was tested. */
  punto_prelievo: string;
  /** What was done about a bad result; empty if the result is compliant. */
  azione_correttiva: string;
  file_url: string | null;
}

export type ListedSwab = SwabRecord & { id: string };

const swabs = () =>
  registerRecords<SwabRecord>({
    data_prelievo: asWords,
    tipo_analisi: asWords,
    punto_prelievo: asWords,
    azione_correttiva: asWords,
  });

export const followSwabs = (
  store: string,
  show: (found: ListedSwab[]) => void,
  failed: (error: Error) => void,
) =>
  follow(
    'unsubTamponiHistory',
    select({
      from: swabs(),
      where: [
        ['locale', '==', store],
        ['type', '==', 'tampone'],
      ],
    }),
    onceAnswered(({ docs }) => show(docs.map(withId))),
    failed,
  );

const CALENDAR_DAY = /^\d{4}-\d\d-\d\d$/;

/** The results of samples taken in a period, latest first. An empty day sets no limit. */
export const takenDuring = <Swab extends Pick<SwabRecord, 'data_prelievo'>>(
  found: Swab[],
  first: string,
  last: string,
) =>
  found
    .filter(({ data_prelievo: day }) => CALENDAR_DAY.test(day) && day >= first && (!last || day <= last))
    .sort((one, other) => other.data_prelievo.localeCompare(one.data_prelievo));

/** Uploads a laboratory report unchanged, and returns its address. */
export const storeReport = async (store: string, report: File, progress?: Progress) =>
  (await storeFile(`tamponi/${store}/${Date.now()}_${report.name}`, report, progress)).file_url;

export const addSwab = (swab: Omit<SwabRecord, 'type' | 'timestamp' | 'operatore'>) =>
  addNew(swabs(), { type: 'tampone', timestamp: storeNow().getTime(), operatore: operatorName(), ...swab });
