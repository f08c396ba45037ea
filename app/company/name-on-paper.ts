import { readSoon } from '../ground/reading';
import { pause } from '../ground/timeouts';
import { companyData } from './company-record';

/** Nobody waits at the table for a name. */
const PATIENCE = 2000;

/** The company's name as it heads what guests get, or that of the store where it cannot be read. */
export async function nameOnPaper(store: string): Promise<string> {
  const read = readSoon(companyData()).then(
    (company) => company.data()?.ragione_sociale,
    () => undefined,
  );
  const name = await Promise.race([read, pause(PATIENCE)]);
  return (name?.trim() || store).toUpperCase();
}
