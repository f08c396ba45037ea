import { companyPeriod, dayAfter } from '../../ground/clock';
import { calendarDay, twoDigits } from '../../shell/dates';

/** A month whose registers the head office has to archive. */
export interface Month {
  /** Year and month: `2026_05` is May 2026. */
  key: string;
  year: number;
  /** 0 is January. */
  month: number;
}

/** The archived months: `true` for the key of each. */
export type ArchivedMonths = Record<string, unknown>;

const FIRST_YEAR = 2026;

const NAMES = [
  'Gennaio',
  'Febbraio',
  'Marzo',
  'Aprile',
  'Maggio',
  'Giugno',
  'Luglio',
  'Agosto',
  'Settembre',
  'Ottobre',
  'Novembre',
  'Dicembre',
];

export type Named = Pick<Month, 'year' | 'month'>;

/** E.g. Maggio 2026 */
export const monthName = ({ year, month }: Named) => `${NAMES[month]} ${year}`;

/** Returns the month before the one that contains `now`. */
export function monthBefore(now: Date): Month {
  const [year, month] = dayAfter(`${calendarDay(now).slice(0, 7)}-01`, -1).split('-') as [string, string];
  return { key: `${year}_${month}`, year: Number(year), month: Number(month) - 1 };
}

/** The first and the last millisecond of a month. */
const periodOf = ({ year, month }: Named) => companyPeriod(`${year}-${twoDigits(month + 1)}`);

/**
 * Returns the months that have to be archived, oldest first. Leaves out the latest month until `closed`, when no store
 * can sign its phases any more. Times are in epoch ms.
 */
export function monthsDue(archived: ArchivedMonths, began: number, now: Date, closed = 0): Month[] {
  const due: Month[] = [];
  const latest = monthBefore(now);
  for (let month = latest; month.year >= FIRST_YEAR; month = monthBefore(periodOf(month)[0]))
    if (archived[month.key] !== true && wasAtWork(month, began) && (month !== latest || +now >= closed))
      due.unshift(month);
  return due;
}

/** Whether the company already had a store or a record when this month ended. */
export const wasAtWork = (month: Named, began: number) => began <= periodOf(month)[1].getTime();

export const daysOfMonth = (month: Named) =>
  periodOf(month).map((moment) => calendarDay(moment)) as [first: string, last: string];
