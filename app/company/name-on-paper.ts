import { readSoon } from '../ground/reading';
import { pause } from '../ground/timeouts';
import { companyData } from './company-record';

/** In ms. Short, since guests are waiting for the printout. */
const NAME_TIMEOUT = 2000;

/** Returns the company's name for guests' papers, or the store's name if it can't be read in time. */
export async function nameOnPaper(store: string): Promise<string> {
  const read = readSoon(companyData()).then(
    (company) => company.data()?.ragione_sociale,
    () => undefined,
  );
  const name = await Promise.race([read, pause(NAME_TIMEOUT)]);
  return (name?.trim() || store).toUpperCase();
}
