import { type CollectionReference, collection, serverTimestamp, type Timestamp } from 'firebase/firestore';
import { storeNow } from '../ground/clock';
import { auth } from '../ground/cloud';
import { db } from '../ground/database';
import { addNew } from '../ground/new-records';
import { readOnServer, readSoon } from '../ground/reading';
import { select } from '../ground/selection';
import { asMoment, asName, asTime, readAs } from '../ground/stored';
import { legalDateText } from '../shell/dates';
import { text } from '../shell/dictionary';

/**
 * The log entry of a printed report. By the number on the printout, users find who printed it, when, and for which
 * store.
 */
export interface PrintLog {
  report_id: string;
  /** The server sets this time: it is `null` until the entry has arrived there. */
  timestamp: Timestamp | number | null;
  /** The time of printing, as a text in the company's legal language, which inspectors read. */
  data_stringa: string;
  /** The e-mail address of the user who printed the report, the same as `email`. */
  operatore: string;
  email: string;
  /** Where the report was printed: `LOCALE` means inside a store. */
  contesto: 'LOCALE' | 'SUPERADMIN';
  tipo_report: string;
  /** The store that the report covers, or "GLOBALE" for all stores. */
  locale_riferimento: string;
  /** The same text as `tipo_report`. */
  periodo: string;
}

const TEXTS = ['report_id', 'data_stringa', 'operatore', 'email', 'tipo_report', 'periodo'] as const;

const printLogs = (): CollectionReference<PrintLog> =>
  collection(db, 'haccp_print_log_global').withConverter(
    readAs<PrintLog>((stored) => ({
      ...stored,
      contesto: stored.contesto === 'LOCALE' ? 'LOCALE' : 'SUPERADMIN',
      ...(Object.fromEntries(TEXTS.map((field) => [field, asName(stored[field])])) as Pick<
        PrintLog,
        (typeof TEXTS)[number]
      >),
      timestamp: asTime(stored.timestamp) ?? asMoment(stored.timestamp) ?? null,
      // Older entries name the store in another field.
      locale_riferimento: asName(stored.locale_riferimento ?? stored.locale),
    })),
  );

/** Reads the log entries of the company's latest printed reports. */
export const readPrintLogs = (most: number) =>
  readSoon(select({ from: printLogs(), orderBy: [['timestamp', 'desc']], limit: most }));

/** Finds reports by number on the server, as the cache may lack them. */
export const findPrintLogs = (number: string) =>
  readOnServer(select({ from: printLogs(), where: [['report_id', '==', number]] }));

/** Logs a report just before it is printed. Printing does not wait for the log. */
export function saveGlobalPrintLog(
  report_id: string,
  contesto: PrintLog['contesto'],
  tipo_report: string,
  locale_riferimento: string,
) {
  const email = auth.currentUser?.email;
  if (!email) return;
  addNew(printLogs(), {
    report_id,
    timestamp: serverTimestamp(),
    data_stringa: legalDateText(storeNow()),
    operatore: email,
    email,
    contesto,
    tipo_report,
    locale_riferimento,
    periodo: tipo_report,
  }).catch((error) => window.alert(text('js_err_sa') + error.message));
}
