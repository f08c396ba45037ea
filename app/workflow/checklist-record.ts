import type { CollectionReference, Timestamp } from 'firebase/firestore';
import { companyDay, companyPeriod, dayAfter, storeNow } from '../ground/clock';
import { during, select } from '../ground/selection';
import { asMap, asText, readAs, settle } from '../ground/stored';
import type { RegisterRecord, RegisterRow } from '../register/register-record';
import { storeCollection } from '../stores/store-record';

/** The store's copy of a phase that somebody has signed, or that nobody has done. */
export interface StoredChecklist {
  uid: string;
  email: string;
  /** The phase key. */
  fase: string;
  is_daily_mode: boolean;
  /** The answers, by the text of the question. The note says why not. */
  checklist: Record<string, { status: boolean; note: string }>;
  /** All that was checked, as lines to read. */
  controlli_eseguiti: string[];
  note: string;
  timestamp: Timestamp;
  /** When it was really signed, in epoch milliseconds, where that was after midnight. */
  firmato_il?: number;
  data_stringa: string;
  firmato: boolean;
  is_late: boolean;
  /** Nobody has done the phase in time. */
  is_lost?: boolean;
  /** The head office has accepted why. */
  giustificata?: boolean;
  giustificata_da?: string;
  giustificazione_note?: string;
  /** Epoch milliseconds. */
  timestamp_giustificazione?: number;
}

/** The same in the register of the group. */
export interface ChecklistRecord extends RegisterRecord {
  type: 'checklist';
  tipo_registro: 'checklist';
  /** The store, as `locale` has it. */
  locale_id: string;
  /** The day in Greenwich, YYYY-MM-DD. */
  data_str: string;
  esito: 'COMPLETED' | 'RITARDO' | 'PERSA' | 'GIUSTIFICATA';
  fase: string;
  is_daily_mode: boolean;
  /** As `operatore`. */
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

/** Those of today and of some days before. */
export function recentChecklists(store: string, days: number) {
  const today = companyDay(storeNow());
  const [from, to] = companyPeriod(dayAfter(today, -days), today);
  return select({ from: checklistsOf(store), where: during(from, to) });
}

/** What every record of a checklist says of its origin. */
export const originOf = (store: string, moment: Date, operator: string) => ({
  tipo_registro: 'checklist' as const,
  type: 'checklist' as const,
  locale_id: store,
  locale: store,
  timestamp: moment.getTime(),
  data_str: dayInGreenwich(moment),
  operatore: operator,
  esecutore: operator,
});

/** The day of a moment as the register writes it, YYYY-MM-DD. */
export const dayInGreenwich = (moment: Date) => moment.toISOString().slice(0, 10);
