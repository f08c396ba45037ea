import {
  addDoc,
  type CollectionReference,
  collection,
  serverTimestamp,
  type Timestamp,
} from 'firebase/firestore';
import { auth } from '../ground/cloud';
import { db } from '../ground/database';
import { legalDateText } from '../shell/dates';
import { text } from '../shell/dictionary';

/** That a report was printed: with its number, the head office finds out by whom, when and about which store. */
export interface PrintLog {
  report_id: string;
  /** Missing while a device without a network has yet to send it. */
  timestamp: Timestamp | null;
  /** In the legal language. */
  data_stringa: string;
  /** The full e-mail address, as `email`. */
  operatore: string;
  email: string;
  /** Whether it was printed inside a store. */
  contesto: 'LOCALE' | 'SUPERADMIN';
  tipo_report: string;
  /** The store, or "GLOBALE". */
  locale_riferimento: string;
  /** The same text as `tipo_report`. */
  periodo: string;
}

export const printLogs = () => collection(db, 'haccp_print_log_global') as CollectionReference<PrintLog>;

/** Notes that a report is being printed. The print does not wait for it. */
export function saveGlobalPrintLog(
  report_id: string,
  contesto: PrintLog['contesto'],
  tipo_report: string,
  locale_riferimento: string,
) {
  const email = auth.currentUser?.email;
  if (!email) return;
  addDoc(printLogs(), {
    report_id,
    timestamp: serverTimestamp(),
    data_stringa: legalDateText(new Date()),
    operatore: email,
    email,
    contesto,
    tipo_report,
    locale_riferimento,
    periodo: tipo_report,
  }).catch((error) => window.alert(text('js_err_sa') + error.message));
}
