import { readSoon } from '../ground/reading';
import { pause } from '../ground/timeouts';
import { companyData } from './company-record';

/** How long a printout for guests waits for the company's name, in ms. */
const NAME_TIMEOUT = 2000;

/** Returns the company's name for guests' papers, or the store's name if there is none or it can't be read in time. */
export async function nameOnPaper(store: string): Promise<string> {
  const read = readSoon(companyData()).then(
    (company) => company.data()?.ragione_sociale,
    () => undefined,
  );
  const name = await Promise.race([read, pause(NAME_TIMEOUT)]);
  return (name?.trim() || store).toUpperCase();
}
