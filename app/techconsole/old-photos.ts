const MONTHS_KEPT = 13;

/** Photos from before this moment are no longer needed. */
export function photoCutOff(now: Date): Date {
  const cutOff = new Date(now);
  cutOff.setUTCMonth(cutOff.getUTCMonth() - MONTHS_KEPT);
  return cutOff;
}

/** Whether a photo is older than that, by its name: `haccp_<milliseconds>_<account>.jpg`. Others stay. */
export const isOldPhoto = (name: string, cutOff: Date) =>
  name.startsWith('haccp_') && Number.parseInt(name.split('_')[1]!, 10) < cutOff.getTime();

/** The files that addresses name. To look for each of 100,000 files in all addresses would hold the page for minutes. */
export const filesNamedIn = (addresses: string[]) =>
  new Set(addresses.flatMap((address) => address.split(/\/|%2F|\?/i)));
