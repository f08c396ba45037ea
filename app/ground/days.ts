import { companyDay } from './clock';

/** 2026-12-31, 2026/12/31 */
const BY_YEAR = /^(\d{4})([-/])(\d\d?)\2(\d\d?)(?!\d)/;
/** 31/12/2026, 31.12.2026 */
const BY_DAY = /^(\d\d?)([-/.])(\d\d?)\2(\d{4})(?!\d)/;
/** A point in time that says by itself how far from Greenwich it was meant. */
const EXACT = /^\d{4}-\d\d-\d\dT\d\d:\d\d.*(Z|[+-]\d\d:?\d\d)$/;
/** No calendar day was ever noted as such a number: 20261231 is none of the year 1970. */
export const FIRST_MILLISECOND = 1e11;

/**
 * The calendar day, YYYY-MM-DD, that somebody has typed or another program has stored: with an hour behind it, as people
 * write it, or as a point in time. `null` where it is none.
 */
export function dayIn(stored: unknown): string | null {
  if (typeof stored === 'number') return stored >= FIRST_MILLISECOND ? dayAt(stored) : null;
  if (typeof stored === 'string') return dayOf(stored.trim());
  const time = stored as { toMillis?: () => number; seconds?: unknown } | null;
  if (typeof time?.toMillis === 'function') return dayAt(time.toMillis());
  return typeof time?.seconds === 'number' ? dayAt(time.seconds * 1000) : null;
}

function dayOf(text: string): string | null {
  if (EXACT.test(text)) return dayAt(Date.parse(text));
  const [, year, , month, day] = BY_YEAR.exec(text) ?? [];
  if (year) return existing(year, month!, day!);
  const [, first, , second, last] = BY_DAY.exec(text) ?? [];
  return last ? existing(last, second!, first!) : null;
}

/** There is no 31st of June. */
function existing(year: string, month: string, day: string): string | null {
  const written = [year, month.padStart(2, '0'), day.padStart(2, '0')].join('-');
  const date = new Date(`${written}T12:00Z`);
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(written) ? written : null;
}

/** The company's day of a moment. Records of the year 10000 are none. */
function dayAt(moment: number): string | null {
  if (Number.isNaN(new Date(moment).getTime())) return null;
  return /^\d{4}-\d\d-\d\d$/.exec(companyDay(moment))?.[0] ?? null;
}
