const MONTHS_KEPT = 13;

/** Returns the time before which photos can be deleted. */
export function photoCutOff(now: Date): Date {
  const cutOff = new Date(now);
  cutOff.setUTCMonth(cutOff.getUTCMonth() - MONTHS_KEPT);
  return cutOff;
}

/** Whether a photo is older than `cutOff`, by its name: `haccp_<ms>_<account>.jpg`. Other files are kept. */
export const isOldPhoto = (name: string, cutOff: Date) =>
  name.startsWith('haccp_') && Number.parseInt(name.split('_')[1]!, 10) < cutOff.getTime();

/** Returns the file names in these URLs as a set. To search the URLs for each of 100,000 files would take minutes. */
export const filesNamedIn = (addresses: string[]) =>
  new Set(addresses.flatMap((address) => address.split(/\/|%2F|\?/i)));
