import { readSoon } from '../ground/reading';
import { pause } from '../ground/timeouts';
import { companyData } from './company-record';

/** How long a printout for guests waits for the company's name, in ms. */
const NAME_TIMEOUT = 2000;

/**
 * Returns the company's name for printouts for guests. If it is missing or takes too long to load, returns the store's
 * name.
 */
export async function nameOnPaper(store: string): Promise<string> {
  const read = readSoon(companyData()).then(
    (company) => company.data()?.ragione_sociale,
    () => undefined,
  );
  const name = await Promise.race([read, pause(NAME_TIMEOUT)]);
  return (name?.trim() || store).toUpperCase();
}
