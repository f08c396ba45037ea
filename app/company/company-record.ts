import { type DocumentReference, doc, setDoc } from 'firebase/firestore';
import { db } from '../ground/database';
import type { Language } from '../ground/state';
import { asText, settled } from '../ground/stored';

/** The company's legal data, which printed documents and the privacy notice show. */
export interface CompanyData {
  ragione_sociale?: string;
  piva?: string;
  sede_legale?: string;
}

export const companyData = (): DocumentReference<CompanyData> =>
  doc(db, 'configurazione', 'azienda').withConverter(
    settled<CompanyData>({ ragione_sociale: asText, piva: asText, sede_legale: asText }),
  );

export const changeCompanyData = (change: CompanyData) => setDoc(companyData(), change, { merge: true });

/** Settings that the staff's application reads when it starts, even before the sign-in. */
interface CompanySettings {
  /** A PNG or JPEG picture as a data URL. */
  logo_base64?: string;
  /** The language of documents for the authorities. */
  legal_lang?: Language;
}

export const companySettings = () =>
  doc(db, 'system_control', 'company_settings') as DocumentReference<CompanySettings>;

export const changeCompanySettings = (change: CompanySettings) =>
  setDoc(companySettings(), change, { merge: true });
