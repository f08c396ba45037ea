import type { CollectionReference, Timestamp } from 'firebase/firestore';
import { companyDay, companyPeriod, dayAfter, storeNow } from '../ground/clock';
import { during, select } from '../ground/selection';
import { asMap, asText, readAs, settle } from '../ground/stored';
import type { RegisterRecord, RegisterRow } from '../register/register-record';
import { storeCollection } from '../stores/store-record';

/** The store's own record of a phase, either signed or missed. */
export interface StoredChecklist {
  uid: string;
  email: string;
  /** Which phase it is: a key such as `APERTURA`. */
  fase: string;
  is_daily_mode: boolean;
  /** The answers by question text. The note says why the answer is no. */
  checklist: Record<string, { status: boolean; note: string }>;
  /** What was checked and with which result, as texts such as "✅ Luci". */
  controlli_eseguiti: string[];
  note: string;
  timestamp: Timestamp;
  /** The real time of signing, in epoch ms, if the phase's day was already over. */
  firmato_il?: number;
  data_stringa: string;
  firmato: boolean;
  is_late: boolean;
  /** The phase was missed. */
  is_lost?: boolean;
  /** The missed phase has been justified with a reason. */
  giustificata?: boolean;
  giustificata_da?: string;
  giustificazione_note?: string;
  /** When the missed phase was justified, in epoch milliseconds. */
  timestamp_giustificazione?: number;
}

/** The company register's copy of a signed or missed phase. */
export interface ChecklistRecord extends RegisterRecord {
  type: 'checklist';
  tipo_registro: 'checklist';
  /** The store's name, the same as in `locale`. */
  locale_id: string;
  /** The UTC date, YYYY-MM-DD. */
  data_str: string;
  esito: 'COMPLETED' | 'RITARDO' | 'PERSA' | 'GIUSTIFICATA';
  fase: string;
  is_daily_mode: boolean;
  /** The operator's name, the same as in `operatore`. */
  esecutore: string;
  dati: RegisterRow[];
  note: string;
  is_lost?: boolean;
  giustificata?: boolean;
  giustificata_da?: string;
}

export const checklistsOf = (store: string): CollectionReference<StoredChecklist> =>
  storeCollection(store, 'checklist').withConverter(
    readAs((stored) => ({
      ...settle<StoredChecklist>(stored, {
        data_stringa: asText as () => string,
        giustificata_da: asText,
        giustificazione_note: asText,
      }),
      email: asText(stored.email) ?? '',
      fase: asText(stored.fase) ?? '',
      checklist: asMap<StoredChecklist['checklist']>(stored.checklist) ?? {},
      note: asText(stored.note) ?? '',
    })),
  );

/** A query for a store's phase records of today and the `days` before. */
export function recentChecklists(store: string, days: number) {
  const today = companyDay(storeNow());
  const [from, to] = companyPeriod(dayAfter(today, -days), today);
  return select({ from: checklistsOf(store), where: during(from, to) });
}

/** The fields of a register record that say where, when and by whom a phase was recorded. */
export const originOf = (store: string, moment: Date, operator: string) => ({
  tipo_registro: 'checklist' as const,
  type: 'checklist' as const,
  locale_id: store,
  locale: store,
  timestamp: moment.getTime(),
  data_str: utcDay(moment),
  operatore: operator,
  esecutore: operator,
});

/** Returns the UTC date of a moment. The register's copy of a phase stores its date in this form. */
export const utcDay = (moment: Date) => moment.toISOString().slice(0, 10);
