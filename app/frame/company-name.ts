import { type DocumentReference, doc } from 'firebase/firestore';
import { db } from '../ground/cloud';
import { followAlways } from '../ground/listeners';
import { hide, write } from '../ground/page';
import { state } from '../ground/state';
import { nameDataController } from '../shell/privacy-text';

/** The company's legal data, as printed headers and the privacy notice show them. */
export interface CompanyData {
  ragione_sociale?: string;
  piva?: string;
  sede_legale?: string;
}

export const companyData = () => doc(db, 'configurazione', 'azienda') as DocumentReference<CompanyData>;

/** Shows the company's name in the top bar, and names it in the privacy notice. */
export function followCompanyName() {
  followAlways(companyData(), (company) => {
    const data = company.data();
    nameDataController(data ?? {});
    const name = data?.ragione_sociale;
    if (!name) return;
    write('topbar-company-title', name);
    if (!state.CURRENT_LOCALE) hide('topbar-locale-title');
  });
}
