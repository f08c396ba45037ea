import { companyDay } from './clock';

/** 2026-12-31, 2026/12/31 */
const BY_YEAR = /^(\d{4})([-/])(\d\d?)\2(\d\d?)(?!\d)/;
/** 31/12/2026, 31.12.2026 */
const BY_DAY = /^(\d\d?)([-/.])(\d\d?)\2(\d{4})(?!\d)/;
/** A time with its UTC offset. */
const WITH_ZONE = /^\d{4}-\d\d-\d\dT\d\d:\d\d.*(Z|[+-]\d\d:?\d\d)$/;
/** Smaller numbers are not epoch ms: 20261231 is a date, not a moment in 1970. */
export const MIN_EPOCH_MS = 1e11;

/**
 * Returns the day (`YYYY-MM-DD`) of a stored value: a date as text, epoch ms or a timestamp. `null` if it is none of
 * these.
 */
export function dayIn(stored: unknown): string | null {
  if (typeof stored === 'number') return stored >= MIN_EPOCH_MS ? dayAt(stored) : null;
  if (typeof stored === 'string') return dayOf(stored.trim());
  const time = stored as { toMillis?: () => number; seconds?: unknown } | null;
  if (typeof time?.toMillis === 'function') return dayAt(time.toMillis());
  return typeof time?.seconds === 'number' ? dayAt(time.seconds * 1000) : null;
}

function dayOf(text: string): string | null {
  if (WITH_ZONE.test(text)) return dayAt(Date.parse(text));
  const [, year, , month, day] = BY_YEAR.exec(text) ?? [];
  if (year) return existing(year, month!, day!);
  const [, first, , second, last] = BY_DAY.exec(text) ?? [];
  return last ? existing(last, second!, first!) : null;
}

/** Returns `null` for a day that does not exist, such as 31 June. */
function existing(year: string, month: string, day: string): string | null {
  const written = [year, month.padStart(2, '0'), day.padStart(2, '0')].join('-');
  const date = new Date(`${written}T12:00Z`);
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(written) ? written : null;
}

/**
 * The day of a moment in the company's time zone. From the year 10000 on it is `null`, since such dates have another
 * format.
 */
function dayAt(moment: number): string | null {
  if (Number.isNaN(new Date(moment).getTime())) return null;
  return /^\d{4}-\d\d-\d\d$/.exec(companyDay(moment))?.[0] ?? null;
}
