import { followAlways } from '../ground/listeners';
import { hide, write } from '../ground/page';
import { state } from '../ground/state';
import { nameDataController } from '../shell/privacy-text';
import { companyData } from './company-record';

/** Shows the company's name in the top bar, and names it in the privacy notice. */
export function followCompanyName() {
  followAlways(companyData(), (company) => {
    const data = company.data();
    nameDataController(data ?? {});
    const name = data?.ragione_sociale;
    if (!name) return;
    write('topbar-company-title', name);
    if (!state.CURRENT_LOCALE && !state.currentDocLocale) hide('topbar-locale-title');
  });
}
